/**
 * NAME     app-table: the apps a task may name, as Windows has them
 * PURPOSE  "put it in Pages" means Word here, and Finder is File Explorer.
 * SCOPE    APP_TABLE, BROWSER_IDS, SETTINGS_IDS, and the look-ups of a name or an id
 * NOTES    Names and ids are the ones their makers publish. An app that a computer lacks is simply
 *          not found.
 */
import type { AppRow } from "../types.ts";

/** Settings as the reader names its window's app. */
export const SETTINGS_IDS: readonly string[] = Object.freeze([
  "windows.immersivecontrolpanel_cw5n1h2txyewy!microsoft.windows.immersivecontrolpanel",
  "systemsettings.exe",
]);

/** Browsers as the reader names the app in front: by program, by their own id, or by package. */
export const BROWSER_IDS: readonly string[] = Object.freeze([
  "msedge.exe",
  "msedge",
  "chrome.exe",
  "chrome",
  "firefox.exe",
  "308046b0af4a39cb",
  "brave.exe",
  "brave",
  "opera.exe",
  "vivaldi.exe",
  "arc.exe",
]);

const DEFAULT_BROWSER = "your default browser";

interface OwnRow {
  name: string;
  /** The names that the Start menu lists it by. */
  start: string;
  /**
   * The id that opens it, its other ids, then its program names. A "+" starts another edition: a
   * separate app with the same name.
   */
  ids: string;
  said?: string;
}

/**
 * Keyed by the app's macOS name. A string is an alias of another row; null is an app that Windows
 * lacks.
 */
const ROWS: Record<string, OwnRow | string | null> = {
  "Google Chrome": { name: "Google Chrome", start: "Google Chrome", ids: "Chrome, chrome.exe" },
  Firefox: { name: "Firefox", start: "Firefox", ids: "308046B0AF4A39CB, firefox.exe" },
  "Microsoft Edge": { name: "Microsoft Edge", start: "Microsoft Edge", ids: "MSEdge, msedge.exe" },
  "Brave Browser": { name: "Brave", start: "Brave", ids: "Brave, brave.exe" },
  Arc: { name: "Arc", start: "Arc", ids: "TheBrowserCompany.Arc_ttt1ap7aakyb4!Arc, arc.exe" },
  Notes: {
    name: "OneNote",
    start: "OneNote",
    ids: "Microsoft.Office.ONENOTE.EXE.15, onenote.exe",
    said: "onenote, one note",
  },
  Reminders: {
    name: "Microsoft To Do",
    start: "Microsoft To Do, To Do",
    ids: "Microsoft.Todos_8wekyb3d8bbwe!App",
    said: "microsoft to do",
  },
  Calendar: "Microsoft Outlook",
  Mail: "Microsoft Outlook",
  Messages: null,
  FaceTime: null,
  Music: {
    name: "Apple Music",
    start: "Apple Music",
    ids: "AppleInc.AppleMusicWin_nzyj5cx40ttqa!App",
  },
  Spotify: {
    name: "Spotify",
    start: "Spotify",
    ids: "SpotifyAB.SpotifyMusic_zpdnekdrzrea0!Spotify, Spotify, spotify.exe",
  },
  Photos: { name: "Photos", start: "Photos", ids: "Microsoft.Windows.Photos_8wekyb3d8bbwe!App" },
  Preview: null,
  TextEdit: {
    name: "Notepad",
    start: "Notepad",
    ids: "Microsoft.WindowsNotepad_8wekyb3d8bbwe!App, notepad.exe",
    said: "notepad",
  },
  Pages: "Microsoft Word",
  Numbers: "Microsoft Excel",
  Keynote: "Microsoft PowerPoint",
  Finder: {
    name: "File Explorer",
    start: "File Explorer",
    ids: "Microsoft.Windows.Explorer, explorer.exe",
    said: "file explorer, windows explorer",
  },
  "System Settings": {
    name: "Settings",
    start: "Settings",
    ids: SETTINGS_IDS.join(", "),
    said: "windows settings",
  },
  "App Store": {
    name: "Microsoft Store",
    start: "Microsoft Store",
    ids: "Microsoft.WindowsStore_8wekyb3d8bbwe!App",
    said: "microsoft store, windows store",
  },
  Maps: {
    name: "Maps",
    start: "Maps, Windows Maps",
    ids: "Microsoft.WindowsMaps_8wekyb3d8bbwe!App",
  },
  Calculator: {
    name: "Calculator",
    start: "Calculator",
    ids: "Microsoft.WindowsCalculator_8wekyb3d8bbwe!App",
  },
  Clock: {
    name: "Clock",
    start: "Clock, Alarms & Clock",
    ids: "Microsoft.WindowsAlarms_8wekyb3d8bbwe!App",
  },
  Contacts: "Microsoft Outlook",
  Freeform: null,
  Books: null,
  Podcasts: null,
  TV: { name: "Apple TV", start: "Apple TV", ids: "AppleInc.AppleTVWin_nzyj5cx40ttqa!App" },
  Shortcuts: null,
  Weather: {
    name: "Weather",
    start: "Weather, MSN Weather",
    ids: "Microsoft.BingWeather_8wekyb3d8bbwe!App",
  },
  Slack: {
    name: "Slack",
    start: "Slack",
    ids: "com.squirrel.slack.slack, 91750D7E.Slack_8she8kybcnzg4!Slack, slack.exe",
  },
  "zoom.us": {
    name: "Zoom",
    start: "Zoom Workplace, Zoom",
    ids: "zoom.us.Zoom Video Meetings, zoom.exe",
  },
  "Microsoft Teams": {
    name: "Microsoft Teams",
    start: "Microsoft Teams, Teams",
    ids: "MSTeams_8wekyb3d8bbwe!MSTeams, ms-teams.exe",
  },
  WhatsApp: {
    name: "WhatsApp",
    start: "WhatsApp",
    ids: "5319275A.WhatsAppDesktop_cv1g1gvanyjgm!App",
  },
  Telegram: {
    name: "Telegram",
    start: "Telegram Desktop, Telegram",
    ids: "Telegram.TelegramDesktop, telegram.exe",
  },
  Discord: { name: "Discord", start: "Discord", ids: "com.squirrel.Discord.Discord, discord.exe" },
  "Microsoft Word": {
    name: "Word",
    start: "Word",
    ids: "Microsoft.Office.WINWORD.EXE.15, winword.exe",
  },
  "Microsoft Excel": {
    name: "Excel",
    start: "Excel",
    ids: "Microsoft.Office.EXCEL.EXE.15, excel.exe",
  },
  "Microsoft PowerPoint": {
    name: "PowerPoint",
    start: "PowerPoint",
    ids: "Microsoft.Office.POWERPNT.EXE.15, powerpnt.exe",
  },
  "Microsoft Outlook": {
    name: "Outlook",
    start: "Outlook, Outlook (new), Outlook (classic)",
    ids:
      "Microsoft.OutlookForWindows_8wekyb3d8bbwe!Microsoft.OutlookforWindows, olk.exe + " +
      "Microsoft.Office.OUTLOOK.EXE.15, outlook.exe",
  },
  "Visual Studio Code": {
    name: "Visual Studio Code",
    start: "Visual Studio Code",
    ids: "Microsoft.VisualStudioCode, code.exe",
  },
  Xcode: null,
  "Final Cut Pro": null,
  iMovie: null,
  GarageBand: null,
  "QuickTime Player": {
    name: "Media Player",
    start: "Media Player",
    ids: "Microsoft.ZuneMusic_8wekyb3d8bbwe!Microsoft.ZuneMusic",
    said: "media player",
  },
  Notion: { name: "Notion", start: "Notion", ids: "notion.id, notion.exe" },
  "Photo Booth": {
    name: "Camera",
    start: "Camera",
    ids: "Microsoft.WindowsCamera_8wekyb3d8bbwe!App",
    said: "camera app",
  },
  "Find My": null,
  "Voice Memos": {
    name: "Sound Recorder",
    start: "Sound Recorder, Voice Recorder",
    ids: "Microsoft.WindowsSoundRecorder_8wekyb3d8bbwe!App",
    said: "sound recorder, voice recorder",
  },
  Figma: { name: "Figma", start: "Figma", ids: "com.squirrel.Figma.Figma, figma.exe" },
  Obsidian: { name: "Obsidian", start: "Obsidian", ids: "md.obsidian, obsidian.exe" },
  Stocks: null,
  News: null,
  Dictionary: null,
  Journal: null,
  Stickies: {
    name: "Sticky Notes",
    start: "Sticky Notes",
    ids: "Microsoft.MicrosoftStickyNotes_8wekyb3d8bbwe!App",
    said: "sticky notes",
  },
  Chess: null,
  "Font Book": null,
  "Image Capture": {
    name: "Windows Scan",
    start: "Scan, Windows Scan",
    ids: "Microsoft.WindowsScan_8wekyb3d8bbwe!App",
    said: "windows scan",
  },
};

/** The ids of each edition, for every id of it. */
const EDITIONS = new Map<string, readonly string[]>();

export const APP_TABLE: Readonly<Record<string, AppRow | null>> = buildTable();

function buildTable(): Record<string, AppRow | null> {
  const own = new Map(
    Object.entries(ROWS).flatMap(([mac, row]) =>
      typeof row === "object" && row ? [[mac, rowOf(row)] as const] : [],
    ),
  );
  const defaultBrowser: AppRow = Object.freeze({
    name: DEFAULT_BROWSER,
    start: Object.freeze([]),
    ids: Object.freeze([]),
    said: Object.freeze([]),
    defaultBrowser: true,
  });
  const shared = Object.entries(ROWS).map(([mac, row]) => {
    const source = typeof row === "string" ? row : mac;
    return [mac, own.get(source) ?? null] as const;
  });
  return Object.freeze({ Safari: defaultBrowser, ...Object.fromEntries(shared) });
}

function rowOf({ name, start, ids, said = "" }: OwnRow): AppRow {
  const editions = ids.split(" + ").map((edition) => listOf(edition.toLowerCase()));
  for (const edition of editions) for (const id of edition) EDITIONS.set(id, edition);
  const all = Object.freeze(editions.flat());
  return Object.freeze({ name, start: listOf(start), ids: all, said: listOf(said) });
}

function listOf(words: string): readonly string[] {
  return Object.freeze(words ? words.split(", ") : []);
}

/** The Start menu names of an app; empty for an unknown name. */
export const START_NAMES_OF = (name: string): readonly string[] => rowNamed(name)?.start ?? [];
/** The app's ids, which find it on a localized Windows. */
export const IDS_OF = (name: string): readonly string[] => rowNamed(name)?.ids ?? [];

/** Looks up a row by its Windows or macOS name. */
function rowNamed(name: string): AppRow | null {
  const wanted = plain(name);
  if (!wanted) return null;
  const found = Object.entries(APP_TABLE).find(
    ([mac, row]) => row && [mac, row.name].some((one) => plain(one) === wanted),
  );
  return found?.[1] ?? null;
}

/** Returns all window ids of that edition, the launch id first; empty for an unlisted app. */
export function editionOf(id: string): readonly string[] {
  return EDITIONS.get(id.toLowerCase()) ?? [];
}

export function isDefaultBrowser(name: string): boolean {
  return plain(name) === DEFAULT_BROWSER;
}

export function isSettings(app: string): boolean {
  return SETTINGS_IDS.includes(plain(app));
}

function plain(name: string): string {
  return name.trim().toLowerCase();
}

/**
 * NAME     apps: the apps that tell whether an edit could be meant
 * NOTES    By macOS bundle id, and by the ids and programs that Windows names. Compared without case.
 */
const EDITOR_APP_RE =
  /^(?:com\.apple\.FinalCut(?:App|Trial)?|com\.blackmagic-design\.DaVinciResolve(?:Lite)?|com\.adobe\.PremierePro(?:\..+)?|adobe premiere pro\.exe|resolve\.exe)$/i;

/** True for an editor that a project is written for. */
export function isVideoEditorApp(app: unknown): boolean {
  // The type check turns null, undefined and other non-strings into false before the pattern runs.
  // The pattern is anchored at both ends, so the whole id has to fit: "com.adobe.PremierePro.24"
  // passes through the optional suffix, while a longer name that merely contains an editor's id
  // does not.
  return typeof app === "string" && EDITOR_APP_RE.test(app);
}

/**
 * Editors are no kind of their own here: their ids are tested by isVideoEditorApp, and kindOfApp
 * gives null for them.
 */
export type AppKind = "browser" | "call" | "document" | "photos" | "player";

/**
 * Cut apart at single spaces below, so an id must not contain one. Each piece that is continued
 * has to end in a space, or its last id fuses with the first of the next piece.
 */
const IDS: Record<AppKind, string> = {
  browser:
    "com.apple.Safari com.google.Chrome org.mozilla.firefox com.microsoft.edgemac company.thebrowser.Browser " +
    "com.brave.Browser com.operasoftware.Opera com.vivaldi.Vivaldi " +
    "msedge.exe MSEdge chrome.exe Chrome firefox.exe 308046B0AF4A39CB brave.exe Brave opera.exe vivaldi.exe " +
    "arc.exe TheBrowserCompany.Arc_ttt1ap7aakyb4!Arc",
  call:
    "com.apple.FaceTime us.zoom.xos com.microsoft.teams com.microsoft.teams2 com.cisco.webexmeetingsapp " +
    "zoom.exe ms-teams.exe MSTeams_8wekyb3d8bbwe!MSTeams",
  document:
    "com.apple.TextEdit com.apple.Notes com.apple.iWork.Pages com.apple.iWork.Keynote com.apple.iWork.Numbers " +
    "com.microsoft.Word com.microsoft.Powerpoint com.microsoft.Excel com.apple.Preview com.apple.mail " +
    "Microsoft.Office.WINWORD.EXE.15 winword.exe Microsoft.Office.POWERPNT.EXE.15 powerpnt.exe " +
    "Microsoft.Office.EXCEL.EXE.15 excel.exe Microsoft.Office.ONENOTE.EXE.15 onenote.exe " +
    "Microsoft.WindowsNotepad_8wekyb3d8bbwe!App notepad.exe Microsoft.Office.OUTLOOK.EXE.15 outlook.exe " +
    "Microsoft.OutlookForWindows_8wekyb3d8bbwe!Microsoft.OutlookforWindows olk.exe",
  photos: "com.apple.Photos Microsoft.Windows.Photos_8wekyb3d8bbwe!App",
  player:
    "com.apple.QuickTimePlayerX org.videolan.vlc com.apple.TV com.colliderli.iina " +
    "vlc.exe Microsoft.ZuneMusic_8wekyb3d8bbwe!Microsoft.ZuneMusic AppleInc.AppleTVWin_nzyj5cx40ttqa!App",
};
/**
 * Turned round to look up by id, with lower-case keys. Were an id listed under two kinds, the
 * later kind in this array would win.
 */
const KINDS: ReadonlyMap<string, AppKind> = new Map(
  (["browser", "call", "document", "photos", "player"] as const).flatMap((kind) =>
    IDS[kind].split(" ").map((id) => [id.toLowerCase(), kind] as const),
  ),
);

/**
 * Matches whole ids only: "Chrome" becomes "chrome" and gives "browser". An id that is not listed
 * gives null.
 */
export function kindOfApp(app: string): AppKind | null {
  return KINDS.get(app.toLowerCase()) ?? null;
}

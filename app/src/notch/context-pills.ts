/**
 * NAME     context-pills: suggests opening words for the typing box, based on the frontmost app
 * PURPOSE  The first words of a request are one tap away. Nothing is offered when nothing fits.
 * SCOPE    Exports pillsForContext and DRAFT_FOR_PILL for the home surface, and destinationName for dictation.
 * NOTES    A pill only fills the box: a single tap never sends the screen or starts anything.
 */
import type { Pill } from "./notch-helper/protocol.ts";

/** The frontmost app, as reported by a screen read. */
export interface FrontContext {
  /** Its bundle id, or its process name. */
  bundle?: string | null;
  /** From the browser's address bar, often without a scheme. */
  url?: string | null;
  appName?: string | null;
}

const CODE_SYMBOL = "chevron.left.forwardslash.chevron.right";
const REPLY_SYMBOL = "arrowshape.turn.up.left";
const IDEA_SYMBOL = "lightbulb";

const PILLS = {
  walkthrough: ["Walk me through", "list.bullet.indent", "Walk me through this: "],
  "ctx-reply": ["Draft a reply", REPLY_SYMBOL, "Draft a reply to this: "],
  "ctx-summarise": ["Summarise this", IDEA_SYMBOL, "Summarise this: "],
  "ctx-catch-up": ["Catch me up", IDEA_SYMBOL, "Catch me up on this: "],
  "ctx-explain-code": ["Explain this code", CODE_SYMBOL, "Explain this code: "],
  "ctx-why-failing": ["Why is this failing?", "function", "Why is this failing? "],
  "ctx-explain-error": ["Explain this error", "exclamationmark.triangle", "Explain this error: "],
  "ctx-fix-command": ["Fix this command", "function", "Fix this command: "],
  "ctx-explain-page": ["Explain this page", IDEA_SYMBOL, "Explain what’s on this page: "],
  "ctx-explain-diff": ["Explain this diff", CODE_SYMBOL, "Explain this diff: "],
  "ctx-explain-formula": ["Explain this formula", "function", "Explain this formula: "],
  "ctx-tidy": ["Tidy this up", IDEA_SYMBOL, "Tidy this up: "],
  "ctx-critique": ["Critique this", IDEA_SYMBOL, "Critique this: "],
  "ctx-tighten": ["Tighten this", IDEA_SYMBOL, "Tighten this: "],
  "ctx-comment": ["Draft a comment", REPLY_SYMBOL, "Draft a comment on this: "],
} as const;
type PillId = keyof typeof PILLS;

/** The text that tapping each pill puts into the box. */
export const DRAFT_FOR_PILL: ReadonlyMap<string, string> = new Map(
  Object.entries(PILLS).map(([id, [, , draft]]) => [id, draft]),
);
export const ALLOWED_IDS: readonly string[] = [...DRAFT_FOR_PILL.keys()];
export const DEFAULT_PILLS: readonly Pill[] = [];

/** Matched by prefix, because one app can ship under several ids. */
const BY_BUNDLE: readonly [prefix: string, pills: readonly PillId[], label?: string][] = [
  ["com.apple.mail", ["ctx-reply", "ctx-summarise"]],
  ["com.tinyspeck.slackmacgap", ["ctx-reply", "ctx-catch-up"]],
  ["com.microsoft.Outlook", ["ctx-reply", "ctx-summarise"]],
  ["com.microsoft.VSCode", ["ctx-explain-code", "ctx-why-failing"]],
  ["com.todesktop", ["ctx-explain-code", "ctx-why-failing"]],
  ["com.apple.Terminal", ["ctx-explain-error", "ctx-fix-command"]],
  ["com.googlecode.iterm2", ["ctx-explain-error", "ctx-fix-command"]],
  ["com.apple.Preview", ["ctx-explain-page"]],
  ["com.adobe.Reader", ["ctx-explain-page"]],
  ["com.apple.Notes", ["ctx-tidy", "walkthrough"]],
  ["com.figma", ["ctx-critique"]],
  ["com.apple.iWork.Keynote", ["ctx-tighten"], "Tighten this slide"],
  ["com.apple.Keynote", ["ctx-tighten"], "Tighten this slide"],
  ["com.microsoft.Excel", ["ctx-explain-formula"]],
];

/** Maps Windows app ids and program names to the equivalent Mac app. */
const ON_WINDOWS: readonly [prefix: string, mac: string][] = [
  ["microsoft.windowscommunicationsapps", "com.apple.mail"],
  ["Microsoft.OutlookForWindows", "com.microsoft.Outlook"],
  ["Microsoft.Office.OUTLOOK", "com.microsoft.Outlook"],
  ["outlook.exe", "com.microsoft.Outlook"],
  ["olk.exe", "com.microsoft.Outlook"],
  ["com.squirrel.slack", "com.tinyspeck.slackmacgap"],
  ["slack.exe", "com.tinyspeck.slackmacgap"],
  ["Microsoft.VisualStudioCode", "com.microsoft.VSCode"],
  ["code.exe", "com.microsoft.VSCode"],
  ["cursor.exe", "com.todesktop"],
  ["Microsoft.WindowsTerminal", "com.apple.Terminal"],
  ["windowsterminal.exe", "com.apple.Terminal"],
  ["acrobat.exe", "com.adobe.Reader"],
  ["figma.exe", "com.figma"],
  ["Microsoft.Office.POWERPNT", "com.apple.Keynote"],
  ["powerpnt.exe", "com.apple.Keynote"],
  ["Microsoft.Office.EXCEL", "com.microsoft.Excel"],
  ["excel.exe", "com.microsoft.Excel"],
];

const SITES = {
  mail: "mail.google.com",
  code: "github.com",
  documents: "docs.google.com",
  people: "linkedin.com",
  wiki: "notion.",
  sealedMail: "mail.proton.",
} as const;

const BY_HOST: readonly [domain: string, pills: readonly PillId[]][] = [
  [SITES.mail, ["ctx-reply", "ctx-summarise"]],
  [SITES.code, ["ctx-explain-diff", "ctx-comment"]],
  [SITES.documents, ["ctx-tighten"]],
  [SITES.people, ["ctx-reply", "ctx-summarise"]],
  [SITES.wiki, ["ctx-tidy", "walkthrough"]],
];

const APP_NAMES: readonly [prefix: string, name: string][] = [
  ["com.apple.Notes", "Notes"],
  ["com.apple.mail", "Mail"],
  ["com.microsoft.Outlook", "Outlook"],
  ["com.tinyspeck.slackmacgap", "Slack"],
  ["com.microsoft.VSCode", "VS Code"],
  ["com.todesktop", "Cursor"],
  ["com.apple.Terminal", "Terminal"],
  ["com.googlecode.iterm2", "iTerm"],
  ["com.apple.TextEdit", "TextEdit"],
  ["com.apple.iWork.Pages", "Pages"],
  ["com.apple.Pages", "Pages"],
  ["com.microsoft.Word", "Word"],
  ["notion.id", "Notion"],
  ["com.figma", "Figma"],
  ["com.hnc.Discord", "Discord"],
  ["com.apple.MobileSMS", "Messages"],
];
const HOST_NAMES: readonly [domain: string, name: string][] = [
  [SITES.mail, "Gmail"],
  [SITES.documents, "Google Docs"],
  [SITES.code, "GitHub"],
  [SITES.people, "LinkedIn"],
  [SITES.wiki, "Notion"],
  [SITES.sealedMail, "Proton Mail"],
];

/** Returns at most two pills, often none. In a browser the site decides, not the app. */
export function pillsForContext({ url, bundle }: FrontContext): Pill[] {
  const app = appOf(ON_WINDOWS, bundle)?.[1] ?? bundle;
  const row = siteOf(BY_HOST, url) ?? appOf(BY_BUNDLE, app);
  if (!row) return [...DEFAULT_PILLS];
  const [, ids, label] = row;
  return ids.map((id) => ({ id, label: label ?? PILLS[id][0], symbol: PILLS[id][1] }));
}

/** Returns the name of the app or site that dictation types into, or "" if it is unknown. */
export function destinationName({ url, bundle, appName }: FrontContext): string {
  const known = siteOf(HOST_NAMES, url) ?? appOf(APP_NAMES, bundle);
  if (known) return known[1];
  const name = appName?.trim() ?? "";
  return name.includes(".") ? "" : name; // an id, not a name
}

function siteOf<Row extends readonly [string, ...unknown[]]>(
  rows: readonly Row[],
  url: string | null | undefined,
): Row | undefined {
  const host = hostOf(url);
  return host ? rows.find(([domain]) => `.${host}`.includes(`.${domain}`)) : undefined;
}

function appOf<Row extends readonly [string, ...unknown[]]>(
  rows: readonly Row[],
  bundle: string | null | undefined,
): Row | undefined {
  const id = bundle?.toLowerCase();
  return id ? rows.find(([prefix]) => id.startsWith(prefix.toLowerCase())) : undefined;
}

function hostOf(url: string | null | undefined): string {
  const address = url?.trim() ?? "";
  if (!address) return "";
  const whole = /^[a-z]+:\/\//i.test(address) ? address : `https://${address}`;
  return URL.canParse(whole) ? new URL(whole).hostname.toLowerCase() : "";
}

/**
 * NAME     dictation-styles: writing styles for dictation, chosen by the user or by the front app
 * PURPOSE  Dictated text should match the app's register and use only markup that it renders.
 * SCOPE    pickStyle, styleForApp, STYLES and STYLE_CHOICES (copied in the settings schema).
 * NOTES    Apps are keyed by their id in lower case. A Windows app has an AppUserModelID, its program's name, or both.
 */
export interface DictationStyle {
  label: string;
  /** Sent to the cleanup model. */
  instruction: string;
  /** The markup that the app in front renders. */
  formatting?: string;
}

/** What a user may choose; with "auto" the app decides. */
export const STYLE_CHOICES = ["auto", "formal", "professional", "casual", "technical"] as const;

export const STYLES: ReadonlyMap<string, DictationStyle> = new Map([
  [
    "formal",
    {
      label: "Formal",
      instruction:
        "Write in a formal register: complete sentences, no contractions, no slang, full punctuation.",
    },
  ],
  [
    "professional",
    {
      label: "Professional",
      instruction:
        "Write as in good business mail: clear, polite and direct. Contractions are fine, slang is not.",
    },
  ],
  [
    "casual",
    {
      label: "Casual",
      instruction:
        "Keep it as relaxed as it was said: contractions and short sentences are fine. Don't make it stiffer.",
    },
  ],
  [
    "technical",
    {
      label: "Technical",
      instruction:
        "Keep technical terms, names of code, commands, paths and figures exactly, in their usual spelling and case.",
    },
  ],
]);

const APPS_BY_STYLE: Readonly<Record<string, string>> = {
  professional:
    "com.apple.mail com.microsoft.outlook com.readdle.smartemail-mac com.superhuman.electron com.microsoft.word " +
    "com.apple.iwork.pages com.linkedin.linkedin " +
    "microsoft.outlookforwindows_8wekyb3d8bbwe!microsoft.outlookforwindows microsoft.office.outlook.exe.15 " +
    "microsoft.office.winword.exe.15 outlook.exe olk.exe winword.exe thunderbird.exe",
  casual:
    "com.apple.mobilesms net.whatsapp.whatsapp ru.keepcoder.telegram org.telegram.desktop com.hnc.discord " +
    "org.whispersystems.signal-desktop com.facebook.archon com.tinyspeck.slackmacgap " +
    "com.squirrel.slack.slack 91750d7e.slack_8she8kybcnzg4!slack com.squirrel.discord.discord " +
    "telegram.telegramdesktop 5319275a.whatsappdesktop_cv1g1gvanyjgm!app " +
    "whatsapp.exe whatsapp.root.exe telegram.exe discord.exe signal.exe messenger.exe slack.exe",
  technical:
    "com.microsoft.vscode com.todesktop.230313mzl4w4u92 com.apple.dt.xcode com.apple.terminal com.googlecode.iterm2 " +
    "com.jetbrains.intellij com.jetbrains.pycharm com.jetbrains.webstorm dev.zed.zed com.sublimetext.4 " +
    "microsoft.visualstudiocode microsoft.windowsterminal_8wekyb3d8bbwe!app " +
    "code.exe cursor.exe devenv.exe windowsterminal.exe idea64.exe pycharm64.exe webstorm64.exe sublime_text.exe",
};

/** Maps an app id to its style. */
const BUNDLE_MAP = new Map(
  Object.entries(APPS_BY_STYLE).flatMap(([style, ids]) =>
    ids.split(" ").map((id): [string, string] => [id, style]),
  ),
);

const SLACK =
  "The app renders *bold*, _italic_, ~struck~ and `code`, “- ” lists and “> ” quotes. It has no headings, no tables and no **double** stars.";
const MARKDOWN =
  "The app renders Markdown: **bold**, *italic*, `code`, “- ” and “1. ” lists, “> ” quotes and # headings.";
const CHAT =
  "The app renders *bold*, _italic_, ~struck~ and ```monospace```. It has no headings and no tables.";

/** Only apps that render markup. Elsewhere it would show as literal characters. */
const APP_FORMATTING = new Map([
  ["com.tinyspeck.slackmacgap", SLACK],
  ["com.squirrel.slack.slack", SLACK],
  ["91750d7e.slack_8she8kybcnzg4!slack", SLACK],
  ["slack.exe", SLACK],
  ["com.hnc.discord", MARKDOWN],
  ["com.squirrel.discord.discord", MARKDOWN],
  ["discord.exe", MARKDOWN],
  ["notion.id", MARKDOWN],
  ["notion.exe", MARKDOWN],
  ["md.obsidian", MARKDOWN],
  ["obsidian.exe", MARKDOWN],
  ["net.whatsapp.whatsapp", CHAT],
  ["5319275a.whatsappdesktop_cv1g1gvanyjgm!app", CHAT],
  ["whatsapp.exe", CHAT],
  ["whatsapp.root.exe", CHAT],
]);

export function styleForApp(bundleId: string | null | undefined): DictationStyle | null {
  const style = STYLES.get(BUNDLE_MAP.get(keyOf(bundleId)) ?? "");
  return style ? withFormatting(style, bundleId) : null;
}

/** The user's choice wins. The app's formatting rules apply either way. */
export function pickStyle(
  bundleId: string | null | undefined,
  choice: unknown,
): DictationStyle | null {
  const chosen = typeof choice === "string" ? STYLES.get(choice) : undefined;
  return chosen ? withFormatting(chosen, bundleId) : styleForApp(bundleId);
}

function withFormatting(
  style: DictationStyle,
  bundleId: string | null | undefined,
): DictationStyle {
  const formatting = APP_FORMATTING.get(keyOf(bundleId));
  return formatting ? { ...style, formatting } : style;
}

function keyOf(bundleId: unknown): string {
  return typeof bundleId === "string" ? bundleId.toLowerCase() : "";
}

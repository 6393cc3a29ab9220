/**
 * NAME     apps: the apps that tell whether a video could be meant
 * NOTES    By macOS bundle id, and by the ids and programs that Windows names.
 */
const KINDS = [
  [
    "editor",
    /finalcut|imovie|premiere|davinci|\bresolve\.exe|capcut|lvoverseas|descript|screenflow|camtasia|clipchamp|filmora|quicktimeplayer/i,
  ],
  ["call", /facetime|zoom\.(?:us|exe)|us\.zoom|teams|webex/i],
  [
    "browser",
    /safari|chrome|firefox|308046b0af4a39cb|edge|brave|opera|vivaldi|thebrowser|^arc\.exe/i,
  ],
  ["photos", /\.photos/i],
  ["player", /vlc|iina|netflix|\.tv$|zunemusic|appletv/i],
  [
    "document",
    /\.mail$|outlook|^olk\.exe|mobilesms|slack|whatsapp|\.ical$|\.notes$|textedit|notepad|onenote|notion|obsidian|iwork|\.word$|winword|powerpoint|powerpnt|excel|\.preview$|reader|acrord32|ibooks|scalc|swriter|terminal|iterm|vscode|visualstudiocode|xcode|^code\.exe|spotify|\.music$/i,
  ],
] as const;
/** The editors that a project is written for. */
const EDITOR_APP_RE =
  /^(?:com\.apple\.FinalCut(?:App|Trial)?|com\.blackmagic-design\.DaVinciResolve(?:Lite)?|com\.adobe\.PremierePro(?:\..+)?|adobe premiere pro\.exe|resolve\.exe)$/i;

export type AppKind = (typeof KINDS)[number][0] | "other";

export function kindOfApp(app: string): AppKind {
  return KINDS.find(([, id]) => id.test(app))?.[0] ?? "other";
}

export function isVideoEditorApp(app: string): boolean {
  return EDITOR_APP_RE.test(app);
}

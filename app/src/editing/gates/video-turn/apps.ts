/**
 * NAME     apps: the apps that tell whether an edit could be meant, by bundle id
 */
const EDITOR_APP_RE =
  /^(?:com\.apple\.FinalCut(?:App|Trial)?|com\.blackmagic-design\.DaVinciResolve(?:Lite)?|com\.adobe\.PremierePro(?:\..+)?)$/;

/** True for an editor that a project is written for. */
export function isVideoEditorApp(app: unknown): boolean {
  return typeof app === "string" && EDITOR_APP_RE.test(app);
}

const ids = (list: string): ReadonlySet<string> => new Set(list.split(" "));

export const CALL_APPS = ids(
  "com.apple.FaceTime us.zoom.xos com.microsoft.teams com.microsoft.teams2 com.cisco.webexmeetingsapp",
);
export const DOCUMENT_APPS = ids(
  "com.apple.TextEdit com.apple.Notes com.apple.iWork.Pages com.apple.iWork.Keynote com.apple.iWork.Numbers " +
    "com.microsoft.Word com.microsoft.Powerpoint com.microsoft.Excel com.apple.Preview com.apple.mail",
);
export const PHOTOS_APP = "com.apple.Photos";
export const BROWSER_APPS = ids(
  "com.apple.Safari com.google.Chrome org.mozilla.firefox com.microsoft.edgemac company.thebrowser.Browser " +
    "com.brave.Browser com.operasoftware.Opera com.vivaldi.Vivaldi",
);
export const PLAYER_APPS = ids(
  "com.apple.QuickTimePlayerX org.videolan.vlc com.apple.TV com.colliderli.iina",
);

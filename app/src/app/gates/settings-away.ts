/**
 * NAME     settings-away: whether a Settings window that was left behind goes home
 * PURPOSE  while Settings is up the small surface rests, so a forgotten window would leave the user without either
 * SCOPE    settingsAwayVerdict, settingsGoesHome; SETTINGS_AWAY_MS for whoever asks
 */
/** How long the app may be away from Settings before the first look. */
export const SETTINGS_AWAY_MS = 20_000;
/** How long it may be away in all when nobody knows which app is in front. */
export const SETTINGS_AWAY_UNKNOWN_MS = 90_000;
/** Where the user gives the app a grant that Settings asked for. As macOS writes them. */
export const PERMISSION_APPS: readonly string[] = [
  "com.apple.systempreferences",
  "com.apple.SecurityAgent",
  "com.apple.UserNotificationCenter",
  "com.apple.accessibility.universalAccessAuthWarn",
  "com.apple.LocalAuthentication.UIAgent",
  "com.apple.coreservices.uiagent",
];

export interface SettingsAway {
  reason: "hidden" | "away";
  settingsOnly: boolean;
  quitting: boolean;
  destroyed: boolean;
  nativeOnly: boolean;
  firstRun: boolean;
  /** False: there is no small surface, Settings is home. */
  notchAvailable: boolean;
  /** It failed once too often to be started again. */
  notchGaveUp: boolean;
  visible: boolean;
  /** The main window has the keyboard. */
  focused: boolean;
  /** Any window of the app has it. */
  appActive: boolean;
  front: string | null;
  /** This system's own list, in lower case; null for the Mac's. */
  permissionApps: readonly string[] | null;
  awayMs: number;
}

export function settingsAwayVerdict(now: Partial<SettingsAway>): "home" | "wait" | "stay" {
  if (now.settingsOnly !== true) return "stay";
  if (now.quitting === true || now.destroyed === true || now.nativeOnly === true) return "stay";
  if (now.firstRun === true || now.notchAvailable === false || now.notchGaveUp === true)
    return "stay";
  if (now.reason === "hidden") return now.visible === true ? "stay" : "home";
  if (now.reason !== "away" || now.focused === true || now.appActive === true) return "stay";
  if (now.front) return isPermissionApp(now.front, now.permissionApps) ? "wait" : "home";
  return Number(now.awayMs) >= SETTINGS_AWAY_UNKNOWN_MS ? "home" : "wait";
}

export function settingsGoesHome(now: Partial<SettingsAway>): boolean {
  return settingsAwayVerdict(now) === "home";
}

function isPermissionApp(id: string, own: readonly string[] | null | undefined): boolean {
  return own ? own.includes(id.toLowerCase()) : PERMISSION_APPS.includes(id);
}

/**
 * NAME     settings-away: decides whether an unattended Settings window returns to the home surface
 * PURPOSE  The home surface is suspended while Settings is open, so a forgotten window would leave
 *          the user with neither.
 * SCOPE    settingsAwayVerdict, settingsGoesHome, SETTINGS_AWAY_MS
 */
/** How long Settings may be unfocused before the first check. */
export const SETTINGS_AWAY_MS = 20_000;
/** The total limit when the frontmost app is unknown. */
const SETTINGS_AWAY_UNKNOWN_MS = 90_000;
/** The macOS apps in which the user grants permissions that Settings asked for. */
const PERMISSION_APPS: readonly string[] = [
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
  /** False when there is no notch surface, so that Settings is the home surface. */
  notchAvailable: boolean;
  /** The notch surface failed too often to be restarted. */
  notchGaveUp: boolean;
  visible: boolean;
  /** The main window has keyboard focus. */
  focused: boolean;
  /** Any window of the app has keyboard focus. */
  appActive: boolean;
  front: string | null;
  /** This platform's list, in lower case; null to use the macOS list. */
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

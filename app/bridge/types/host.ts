/**
 * NAME     host: the computer and this build of the app, as a page sees them
 * PURPOSE  Settings and setup show what is really granted, offered and missing here.
 * SCOPE    Types only, with no imports, since both pages and the main process use them.
 */
export interface HostInfo {
  platform: "darwin" | "win32";
  osRelease: string;
  appVersion: string;
  /** True in a packaged build, where developer settings are hidden. */
  packaged: boolean;
  videoEditing: boolean;
  modules: readonly ModuleVersion[];
  capabilities: Record<string, Capability>;
  /** One plain sentence on what is missing here; empty when nothing is. */
  degraded: string;
  addonStatus: { hwOverlay: boolean; macOverlay: boolean };
}
export interface ModuleVersion {
  readonly id: string;
  readonly kind: string | null;
  readonly version: string;
}
export interface Capability {
  supported: boolean;
  note: string;
}

export interface LoginItem {
  /** The switch is offered. */
  available: boolean;
  on: boolean;
  status: "enabled" | "requires-approval" | "not-registered" | "dev";
}

export type Grant = "granted" | "denied" | "restricted" | "not-determined";
export interface Grants {
  screen: Grant;
  microphone: Grant;
  accessibility: Grant;
}

export type ArmedKeys =
  | {
      ok: true;
      tapAlive: boolean;
      accessibilityTrusted: boolean;
      /** This copy lacks the helper that hears the keys, so nothing that the user does can help. */
      isHelperMissing: boolean;
      /** False where an icon opens the typing box in place of the notch. */
      hasNotch: boolean;
    }
  | { ok: false; reason: string };
/** `settings`: neither the notch nor the panel could take over, and `reason` says why. */
export type SetupFinished =
  | { ok: true; home: "notch" }
  | { ok: true; home: "settings"; reason: string }
  | { ok: false; reason: string };

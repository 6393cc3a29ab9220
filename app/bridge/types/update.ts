/**
 * NAME     update: the state of the app's update, shared by all processes
 * PURPOSE  The update row shows one state and one plain sentence.
 * SCOPE    Types only, with no imports, since both pages and the main process use them.
 */

/**
 * inert: this build has no release feed. current: nothing newer. available: found, not fetched. ready: checked and staged;
 * it installs at the next quit or at Restart now.
 */
export type UpdateStatus =
  | "inert"
  | "disabled"
  | "idle"
  | "checking"
  | "available"
  | "downloading"
  | "ready"
  | "current"
  | "error";

export interface UpdateState {
  status: UpdateStatus;
  /** The user's own switch. */
  enabled: boolean;
  /** Offered or staged, as "x.y.z". */
  version: string | null;
  /** While downloading. */
  percent: number;
  /** One fixed text, never the framework's own: the window may be on a shared screen. */
  error: string | null;
  /** One plain sentence on why a checked build could not be installed. */
  detail?: string;
  /**
   * Set when the gateway refused this build as too old, with the minimum version if it gave one.
   */
  required?: { minClient: string | null };
  /** A signature check failed. Nothing is installed until the app restarts. */
  poisoned: boolean;
}

/** `why`: the work that a restart would interrupt. `line`: the message for the user. */
export interface RestartAnswer {
  ok: boolean;
  why?: string;
  line?: string;
}
export interface RequiredUpdateAnswer {
  ok: boolean;
  step?: "check" | "download" | "busy" | "install" | "wait" | "open-page";
  line?: string;
}

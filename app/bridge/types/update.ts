/**
 * NAME     update: how the app's own update stands, as every process sees it
 * PURPOSE  the update row shows one state and one plain sentence
 * SCOPE    types only and nothing imported, since pages and the main process both read them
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
  /** The gateway refused this build as too old; the oldest one it serves, when it named one. */
  required?: { minClient: string | null };
  /** A signature was refused: nothing is installed before the app was started anew. */
  poisoned: boolean;
}

/** `why`: the work that a restart would cut. `line` says it. */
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

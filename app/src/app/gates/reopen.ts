/**
 * NAME     reopen: what a Dock click, a second launch or the menu's Settings… does to the running app
 * PURPOSE  Brings forward the one surface that matches the app's current state.
 * SCOPE    reopenAction
 */
export interface ReopenState {
  quitting: boolean;
  /** Number of open windows of any kind. */
  windows: number;
  nativeOnly: boolean;
  /** Start-up has finished presenting, or the user asked explicitly. */
  settled: boolean;
  firstRunPending: boolean;
  /** The main window is on screen. */
  visible: boolean;
}

export function reopenAction(state: Partial<ReopenState>): "none" | "create" | "focus" | "present" {
  if (state.quitting) return "none";
  if (!state.windows) return "create";
  if (state.nativeOnly || !state.settled) return "none";
  if (state.visible) return "focus";
  return state.firstRunPending ? "none" : "present"; // setup shows itself once it has painted
}

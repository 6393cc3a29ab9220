/**
 * NAME     reopen: what a Dock click, a second launch or the menu's Settings… does to the running app
 * PURPOSE  the app always comes forward as what it is right now, and never as two things at once
 * SCOPE    reopenAction
 */
export interface ReopenState {
  quitting: boolean;
  /** Of every kind. */
  windows: number;
  nativeOnly: boolean;
  /** Start-up has shown the user what it should, or the user asked in so many words. */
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

/**
 * NAME     window-posture: selects one of the main window's three postures
 * PURPOSE  Setup owns the window until it has finished, whatever the user presses meanwhile.
 * SCOPE    windowPosture, firstRunGesture
 */
export type WindowPosture = "first-run" | "settings" | "overlay";

export function windowPosture(
  state: { firstRunPending?: unknown; settingsOnly?: unknown } = {},
): WindowPosture {
  if (state.firstRunPending === true) return "first-run";
  return state.settingsOnly === true ? "settings" : "overlay";
}

/** Show the window, hide it, or return to the home surface. */
export type WindowGesture = "present" | "dismiss" | "home";

/**
 * "own": handle the gesture normally. During setup, "focus" brings setup forward, "wait" lets it
 * appear once painted, and "keep" does nothing.
 */
export function firstRunGesture(
  gesture: WindowGesture,
  { pending, shown }: { pending?: unknown; shown?: unknown } = {},
): "own" | "focus" | "wait" | "keep" {
  if (pending !== true) return "own";
  if (gesture !== "present") return "keep";
  return shown === true ? "focus" : "wait";
}

/**
 * NAME     window-posture: which of its three ways of standing the main window takes
 * PURPOSE  setup owns the window until it has finished, whatever the user presses meanwhile
 * SCOPE    windowPosture, firstRunGesture
 */
export type WindowPosture = "first-run" | "settings" | "overlay";

export function windowPosture(
  state: { firstRunPending?: unknown; settingsOnly?: unknown } = {},
): WindowPosture {
  if (state.firstRunPending === true) return "first-run";
  return state.settingsOnly === true ? "settings" : "overlay";
}

/** To show the window, to hide it, or to hand it to the small surface. */
export type WindowGesture = "present" | "dismiss" | "home";

/**
 * "own": the gesture goes its own way. During setup it does not: "focus" brings setup forward, "wait" leaves it to show
 * itself once it has painted, "keep" leaves it as it is.
 */
export function firstRunGesture(
  gesture: WindowGesture,
  { pending, shown }: { pending?: unknown; shown?: unknown } = {},
): "own" | "focus" | "wait" | "keep" {
  if (pending !== true) return "own";
  if (gesture !== "present") return "keep";
  return shown === true ? "focus" : "wait";
}

/**
 * NAME     talk-tap: distinguishes a tap of the talk chord from a hold
 * PURPOSE  Where a tap opens the typing box, the microphone stays closed until the press is known
 *          to be a hold.
 * SCOPE    talkHoldPlan, talkReleaseKind, isTalkTap
 */
/** A release sooner than this is a tap. */
export const TALK_TAP_MAX_MS = 250;

/**
 * `surface`: the home surface. On the taskbar surface the typing box is hidden, so a tap opens it.
 */
export function talkHoldPlan(surface: unknown): { wait: boolean; waitMs: number } {
  return surface === "panel" ? { wait: true, waitMs: TALK_TAP_MAX_MS } : { wait: false, waitMs: 0 };
}

/**
 * Classifies a release that came before the hold was confirmed. "none" needs no action: the
 * microphone never opened.
 */
export function talkReleaseKind(heldMs: unknown): "tap" | "none" {
  return isTalkTap(heldMs) ? "tap" : "none";
}

export function isTalkTap(heldMs: unknown): boolean {
  return typeof heldMs === "number" && heldMs >= 0 && heldMs < TALK_TAP_MAX_MS;
}

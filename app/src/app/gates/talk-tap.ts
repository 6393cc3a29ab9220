/**
 * NAME     talk-tap: tells a tap of the talk chord from a hold
 * PURPOSE  where a tap opens the typing box, the microphone stays closed until it surely is a hold
 * SCOPE    talkHoldPlan, talkReleaseKind, isTalkTap
 */
/** Let go sooner than this, the chord was tapped. */
export const TALK_TAP_MAX_MS = 250;

/** `surface`: where he is at home. By the taskbar's clock the typing box is hidden, so a tap opens it. */
export function talkHoldPlan(surface: unknown): { wait: boolean; waitMs: number } {
  return surface === "panel" ? { wait: true, waitMs: TALK_TAP_MAX_MS } : { wait: false, waitMs: 0 };
}

/** For a release that came while the hold still waited. "none" does nothing: the microphone never opened. */
export function talkReleaseKind(heldMs: unknown): "tap" | "none" {
  return isTalkTap(heldMs) ? "tap" : "none";
}

export function isTalkTap(heldMs: unknown): boolean {
  return typeof heldMs === "number" && heldMs >= 0 && heldMs < TALK_TAP_MAX_MS;
}

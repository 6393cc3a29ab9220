/**
 * NAME     talk-tap: distinguishes a tap of the talk or dictation keys from a hold
 * PURPOSE  These keys are also part of other shortcuts, such as the one that tiles a window.
 * SCOPE    TALK_TAP_MAX_MS, tapOpensBox, talkReleaseKind, isTalkTap
 */
/** A release sooner than this is a tap, or another shortcut. */
export const TALK_TAP_MAX_MS = 250;

/**
 * `surface`: the home surface. On the taskbar surface the typing box is hidden, so a tap opens it.
 */
export function tapOpensBox(surface: unknown): boolean {
  return surface === "panel";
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

/**
 * NAME     recap-ready: decides whether a discussion is long enough for a summary
 * PURPOSE  A press of Update on a short discussion is answered at once.
 * SCOPE    recapReady, for the summary itself and for the Notes page's channel
 */
import { RECAP_MIN_TURNS } from "#page/lib/common/recap-floor.ts";

export function recapReady(turnCount: number): { ok: true } | { ok: false; reason: "too-short" } {
  return turnCount >= RECAP_MIN_TURNS ? { ok: true } : { ok: false, reason: "too-short" };
}

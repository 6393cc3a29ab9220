/**
 * NAME     region: handles countries where the service is not offered yet
 * PURPOSE  The user sees one message for a region refusal from any lane, at a limited rate.
 * SCOPE    Gateway errors report a hold here, the composition root registers one listener, and first run checks in
 *          advance.
 * NOTES    Only an explicit refusal counts. Without a response, setup continues and the gateway enforces the rule.
 */
import { attempt } from "#main/shared/errors.ts";

export const REGION_HELD_TEXT = "Ottervale isn’t available in your country yet.";
export const REGION_HELD_CODE = "region_unavailable";
/** Minimum interval between two notices outside first run. */
export const TELL_EVERY_MS = 600_000;
const AVAILABILITY_TIMEOUT_MS = 2500;

type RegionListener = (error: Error) => void;

const listeners = new Set<RegionListener>();

export function isRegionHeld(error: unknown): boolean {
  if (typeof error !== "object" || error === null) return false;
  const code = "code" in error ? error.code : undefined;
  if (code) return code === REGION_HELD_CODE;
  return "status" in error && error.status === 451;
}

/** Returns a function that removes the listener. */
export function onRegionHeld(listener: RegionListener): () => void {
  if (typeof listener !== "function") throw new TypeError("onRegionHeld needs a function");
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export function noteRegionHeld(error: Error): void {
  for (const listener of new Set(listeners)) attempt(() => listener(error));
}

export interface RegionTellerOptions {
  /** Whether first run is on the screen. */
  firstRun: () => boolean;
  showHeldPage: () => void;
  say: (text: string) => void;
  now?: () => number;
  everyMs?: number;
}

export function regionTeller(options: RegionTellerOptions): () => "page" | "said" | "quiet" {
  const { firstRun, showHeldPage, say, now = Date.now, everyMs = TELL_EVERY_MS } = options;
  let saidAt: number | null = null;
  return () => {
    if (firstRun()) {
      attempt(showHeldPage);
      return "page";
    }
    const time = now();
    if (saidAt !== null && time - saidAt < everyMs) return "quiet";
    saidAt = time;
    attempt(() => say(REGION_HELD_TEXT));
    return "said";
  };
}

/** Returns true if offered here, false if held, null without a response. */
export async function checkAvailability(
  gateway: { get(path: string, options: { auth: false; signal: AbortSignal }): Promise<unknown> },
  options: { timeoutMs?: number } = {},
): Promise<boolean | null> {
  const { timeoutMs = 0 } = options;
  const limit = timeoutMs > 0 && Number.isFinite(timeoutMs) ? timeoutMs : AVAILABILITY_TIMEOUT_MS;
  try {
    const answer = await gateway.get("/v1/availability", {
      auth: false,
      signal: AbortSignal.timeout(limit),
    });
    if (typeof answer !== "object" || answer === null || !("available" in answer)) return null;
    return typeof answer.available === "boolean" ? answer.available : null;
  } catch (error) {
    return isRegionHeld(error) ? false : null;
  }
}

/**
 * NAME     region: countries where the service is not offered yet
 * PURPOSE  whichever lane is refused for the user's country, the user is told the same sentence, and not ten times
 * SCOPE    the gateway errors note a hold here; the composition root registers one teller; first run asks beforehand
 * NOTES    only an explicit no holds: without an answer setup goes on, and the gateway refuses by itself
 */
import { attempt } from "#main/shared/errors.ts";
import type { GatewayClient } from "./client.ts";
import type { GatewayError } from "./errors.ts";

export const REGION_HELD_TEXT = "Ottervale isn’t available in your country yet.";
export const REGION_HELD_CODE = "region_unavailable";
/** Outside first run he says it at most this often. */
export const TELL_EVERY_MS = 600_000;
const AVAILABILITY_TIMEOUT_MS = 2500;

type RegionListener = (error: GatewayError) => void;

const listeners = new Set<RegionListener>();

export function isRegionHeld(error: unknown): boolean {
  if (typeof error !== "object" || error === null) return false;
  const code = "code" in error ? error.code : undefined;
  if (code) return code === REGION_HELD_CODE;
  return "status" in error && error.status === 451;
}

/** The answer takes the listener away again. */
export function onRegionHeld(listener: RegionListener): () => void {
  if (typeof listener !== "function") throw new TypeError("onRegionHeld needs a function");
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export function noteRegionHeld(error: GatewayError): void {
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

/** True: offered here. False: held. Null: no answer. */
export async function checkAvailability(
  gateway: Pick<GatewayClient, "get">,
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

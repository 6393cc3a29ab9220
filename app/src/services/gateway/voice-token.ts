/**
 * NAME     voice-token: short-lived tokens for live sockets to the speech vendor
 * PURPOSE  While the vendor is down no token is requested, so a hold falls back to batch transcription at once.
 * SCOPE    Mint, heartbeat, release and abort, for push-to-talk, conversations and live streams.
 * NOTES    Heartbeat, release and abort use the client that minted the token. A token only permits transcription.
 */
import type { GatewayClient } from "./client.ts";
import { GatewayError } from "./errors.ts";
import { type Beat, createMeteredLanes, type MintedToken } from "./lanes.ts";

const MINT_PAUSE_MIN_MS = 30_000;
const MINT_PAUSE_MAX_MS = 300_000;
const USUAL_PAUSE_S = 60;

/** Wall clock, ms; shared by every caller of the process. */
let pausedUntil = 0;

export interface MintOptions {
  /** Null when signed out. */
  gateway: GatewayClient | null;
  purpose?: "talk" | "dictation" | "meeting";
  turnId?: string | null;
  sessionId?: string | null;
  /** The audio's language. An unsupported one is refused before any allowance is reserved. */
  language?: string | null;
  now?: () => number;
}

/** Null when signed out. */
export async function mintVoiceToken(options: MintOptions): Promise<MintedToken | null> {
  const { gateway, purpose = "talk", now = Date.now, ...rest } = options;
  if (!gateway) return null;
  const asked = now();
  if (asked < pausedUntil) {
    throw new GatewayError(
      503,
      "provider_outage",
      "Live voice is paused while the speech service is down. Try again in a few minutes.",
      { retryAfter: Math.ceil((pausedUntil - asked) / 1000) },
    );
  }
  try {
    const minted = await createMeteredLanes(gateway).voice.mint({ purpose, ...rest });
    return minted.token ? minted : null;
  } catch (error) {
    if (error instanceof GatewayError && error.code === "provider_outage") {
      const waitMs = (error.retryAfter || USUAL_PAUSE_S) * 1000;
      const pauseMs = Math.min(Math.max(waitMs, MINT_PAUSE_MIN_MS), MINT_PAUSE_MAX_MS);
      pausedUntil = Math.max(pausedUntil, now() + pauseMs);
    }
    throw error;
  }
}

/** `continue` false: stop listening. Its code is a numbered refusal, or "closed". */
export function heartbeatVoiceToken(heard: {
  gateway: GatewayClient;
  tokenId: string;
  turnId?: string | null;
  sttSeconds: number;
}): Promise<Beat> {
  return createMeteredLanes(heard.gateway).voice.heartbeat(heard);
}

export function releaseVoiceToken(heard: {
  gateway: GatewayClient;
  tokenId: string;
  sttSeconds: number;
}): Promise<unknown> {
  return createMeteredLanes(heard.gateway).voice.release(heard);
}

/** For a token that no socket used. If the gateway refuses the abort, release the token with 0 seconds. */
export function abortVoiceToken(token: {
  gateway: GatewayClient;
  tokenId: string;
}): Promise<{ aborted: boolean; reason?: string }> {
  return createMeteredLanes(token.gateway).voice.abort(token);
}

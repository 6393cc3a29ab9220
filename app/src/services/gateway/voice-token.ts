/**
 * NAME     voice-token: the short-lived token with which a live socket listens at the speech vendor
 * PURPOSE  while the vendor is down nobody asks for one, so that a hold falls back to batch transcription at once
 * SCOPE    mint, heartbeat, release and abort, for push-to-talk, the conversation and the live streams
 * NOTES    heartbeats, release and abort go through the client that minted the token. It grants listening only.
 */
import type { GatewayClient } from "./client.ts";
import { gatewayConfig } from "./config.ts";
import { GatewayError } from "./errors.ts";
import { type Beat, createMeteredLanes, type MintedToken } from "./lanes.ts";

export const MINT_PAUSE_MIN_MS = 30_000;
export const MINT_PAUSE_MAX_MS = 300_000;
const USUAL_PAUSE_S = 60;

/** Wall clock, ms; shared by every caller of the process. */
let pausedUntil = 0;

export interface MintOptions {
  /** Null when signed out. */
  gateway: GatewayClient | null;
  purpose?: "talk" | "dictation" | "meeting";
  turnId?: string | null;
  sessionId?: string | null;
  /** What the socket will hear; one that the stream doesn't know is refused before anything is held. */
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

/** For a token on which no socket ever listened. When it is not taken back, release it with 0 seconds. */
export function abortVoiceToken(token: {
  gateway: GatewayClient;
  tokenId: string;
}): Promise<{ aborted: boolean; reason?: string }> {
  return createMeteredLanes(token.gateway).voice.abort(token);
}

/** Wall clock, ms; past or 0 when nothing is paused. */
export function voiceMintPausedUntil(): number {
  return pausedUntil;
}

export function endpoint(): string {
  return `${gatewayConfig().apiOrigin.replace(/\/+$/, "")}/v1/voice-token`;
}

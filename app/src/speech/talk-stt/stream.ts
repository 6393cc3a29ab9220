/**
 * NAME     stream: the live socket of one hold, and its voice token
 * PURPOSE  Takes frames from the first moment, and releases the token exactly once whatever happens.
 * SCOPE    openStream, for talk-stt.
 * NOTES    The mint may answer after the hold has ended. Whichever comes second releases the token.
 */
import type { Beat, MintedToken } from "#main/services/gateway/lanes.ts";
import { withTimeout } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt, errorMessage } from "#main/shared/errors.ts";
import { CartesiaTurnsSession, type TurnsOptions } from "../backends/cartesia-turns.ts";
import { speechError, type SttSession } from "../stt-session.ts";
import { BYTES_PER_MS } from "./phrases.ts";
import { RELEASE_DEADLINE_MS } from "./uploads.ts";

const HEARTBEAT_MS = 30_000;

export interface VoiceTokenOps {
  mint(request: { turnId: string; language: string }): Promise<MintedToken | null>;
  heartbeat(use: { tokenId: string; turnId: string; sttSeconds: number }): Promise<Beat>;
  release(use: { tokenId: string; sttSeconds: number }): Promise<unknown>;
  /** Returns an unused token without a charge. */
  abort?(token: { tokenId: string }): Promise<{ aborted: boolean }>;
}

export interface StreamOptions {
  turnId: string;
  voiceToken?: VoiceTokenOps | null;
  keyterms?: readonly string[];
  /** A developer's own vendor key, for "direct-stream". */
  devApiKey?: string | null;
  createSocket?: (options: TurnsOptions) => SttSession;
}

interface Deps extends StreamOptions {
  isDirect: boolean;
  /** Without a fallback, a socket that breaks is kept for the words that it has heard. */
  batchAllowed: boolean;
  clock: Pick<Clock, "after" | "every">;
  log: (line: string) => void;
  /** Called at most once. The socket is closed by then. */
  onFailed: (reason: string) => void;
}

export interface StreamFinal {
  text: string;
  /** The socket failed after it had connected, so the text may lack the later words. */
  isCut: boolean;
  /**
   * Where its last turn had ended, as a byte offset into the hold. What was said after that may be missing. 0 if words
   * of another turn have come since, which are in the text.
   */
  endedAt: number;
}

export interface HoldStream {
  send(frame: Uint8Array): void;
  /** Resolves to null if the stream has failed. */
  flush(): Promise<StreamFinal | null>;
  /** Closes the socket and releases the token. Safe to call twice. */
  close(): void;
}

export function openStream(deps: Deps): HoldStream {
  const { turnId, voiceToken, keyterms = [], clock } = deps;
  const { createSocket = (options) => new CartesiaTurnsSession({ ...options, clock }) } = deps;
  let state: "connecting" | "live" | "over" = "connecting";
  let socket: SttSession | null = null;
  const waiting: Uint8Array[] = [];
  let sentBytes = 0;
  let endedAt = 0;
  let tokenId: string | null = null;
  let isClosed = false;
  let isCut = false;
  let stopHeartbeat = () => {};

  const sentSeconds = () => sentBytes / BYTES_PER_MS / 1000;
  const isLive = () => state === "live";

  async function connect(): Promise<void> {
    const access = deps.isDirect ? { apiKey: deps.devApiKey } : await mint();
    if (state === "over") return;
    socket = createSocket({ ...access, keyterms });
    socket.on("error", (error) => {
      isCut = true;
      deps.log(`talk-stt: stream error: ${errorMessage(error)}`);
      if (isLive() && deps.batchAllowed) fail("the stream broke off");
    });
    socket.on("partial", () => (endedAt = 0));
    socket.on("turnEnd", () => (endedAt = sentBytes));
    await socket.connect?.();
    if (state !== "connecting") return;
    state = "live";
    if (tokenId !== null) stopHeartbeat = clock.every(HEARTBEAT_MS, () => void heartbeat());
    for (const frame of waiting.splice(0)) send(frame);
  }

  async function mint(): Promise<TurnsOptions> {
    const minted = await voiceToken?.mint({ turnId, language: "en" });
    if (!minted?.token) throw speechError("auth_required");
    ({ tokenId } = minted);
    if (isClosed) {
      void releaseGrant();
      throw speechError("closed");
    }
    if ((minted.upstream ?? "cartesia") !== "cartesia") throw speechError("unknown_upstream");
    return { accessToken: minted.token, base: minted.url };
  }

  async function heartbeat(): Promise<void> {
    if (tokenId === null) return;
    const use = { tokenId, turnId, sttSeconds: sentSeconds() };
    const beat = await voiceToken?.heartbeat(use).catch(() => null); // the next beat tries again
    if (beat?.continue === false) fail("the listening window closed");
  }

  async function releaseGrant(): Promise<void> {
    if (tokenId === null || !voiceToken) return;
    const token = { tokenId };
    tokenId = null;
    const answer = sentBytes === 0 ? await voiceToken.abort?.(token).catch(() => null) : null;
    if (answer?.aborted) return;
    // If this fails, the gateway sweeps the token.
    await voiceToken.release({ ...token, sttSeconds: Math.ceil(sentSeconds()) }).catch(() => null);
  }

  function send(frame: Uint8Array): void {
    if (state === "connecting") waiting.push(frame);
    if (state !== "live") return;
    sentBytes += frame.byteLength;
    attempt(() => socket?.sendAudio(frame));
  }

  function closeSocket(): void {
    state = "over";
    waiting.length = 0;
    stopHeartbeat();
    attempt(() => socket?.close());
  }

  function fail(reason: string): void {
    if (state === "over") return;
    closeSocket();
    deps.onFailed(reason);
  }

  const connected = connect().catch((error: unknown) => fail(errorMessage(error)));

  return {
    send,
    async flush() {
      if (state === "connecting") await withTimeout(clock, RELEASE_DEADLINE_MS, connected);
      if (!isLive()) {
        fail("the stream did not connect in time");
        return null;
      }
      state = "over"; // a late heartbeat must not start a fallback under the flush
      const text = (await socket?.flushAndClose().catch(() => "")) ?? "";
      return { text: text.trim(), isCut, endedAt };
    },
    close() {
      isClosed = true;
      closeSocket();
      void releaseGrant();
    },
  };
}

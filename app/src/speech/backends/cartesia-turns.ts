/**
 * NAME     cartesia-turns: the speech vendor's live socket, which reports speech turn by turn
 * PURPOSE  English is transcribed while it is spoken.
 * SCOPE    CartesiaTurnsSession, buildTurnsUrl; for push-to-talk and the voice conversation.
 * NOTES    The address holds the token and the user's terms, so every socket error is redacted.
 */
import { EventEmitter } from "node:events";
import type { WebSocket } from "ws";
import { SAMPLE_RATE } from "#main/audio/pcm.ts";
import { SPEECH_HOST } from "#main/services/security/egress.ts";
import { openGuardedSocket } from "#main/services/security/guarded-socket.ts";
import { redactError } from "#main/services/security/redact.ts";
import { type Deferred, deferred, withTimeout } from "#main/shared/async.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { parseRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import { MAX_TERMS } from "../keyterms.ts";
import type { SttEvents, SttSession } from "../stt-session.ts";

/** Pinned. It never follows the vendor's latest. */
export const CARTESIA_VERSION = "2026-08-14";
export const DEFAULT_MODEL = "ink-2";
export const DEFAULT_END_DEADLINE_MS = 2800;

const DEFAULT_BASE = `wss://${SPEECH_HOST}/stt/turns/websocket`;
/** Audio waits this long for the server's hello. */
const HELLO_WAIT_MS = 1500;

export interface TurnsUrlParts {
  base?: string | undefined;
  model?: string;
  sampleRate?: number;
  encoding?: string;
  version?: string;
  accessToken?: string;
  keyterms?: readonly string[];
}

export interface TurnsOptions extends TurnsUrlParts {
  /** A developer's own key. Sent only when there is no token. */
  apiKey?: string | null | undefined;
  /** Replaces the address that would be built. */
  url?: string;
  /** The vendor's turn-detection settings, sent unchanged. */
  turn?: object;
  /** `flushAndClose` leaves the socket open for the next turn. */
  keepAlive?: boolean;
  endDeadlineMs?: number;
  /** Replaces the socket and its host check. */
  openSocket?: (url: string, headers: Record<string, string>) => WebSocket;
  clock?: Pick<Clock, "after">;
}

export function buildTurnsUrl(parts: TurnsUrlParts = {}): string {
  const url = new URL(parts.base || DEFAULT_BASE);
  const query = url.searchParams;
  query.set("model", parts.model ?? DEFAULT_MODEL);
  query.set("encoding", parts.encoding ?? "pcm_s16le");
  query.set("sample_rate", String(parts.sampleRate ?? SAMPLE_RATE));
  query.set("cartesia_version", parts.version ?? CARTESIA_VERSION);
  if (parts.accessToken) query.set("access_token", parts.accessToken);
  for (const term of (parts.keyterms ?? []).slice(0, MAX_TERMS))
    if (term.trim()) query.append("keyterm", term.trim());
  return url.href;
}

export class CartesiaTurnsSession extends EventEmitter<SttEvents> implements SttSession {
  /** The server's id for this socket. */
  requestId: string | null = null;

  readonly #options: TurnsOptions;
  readonly #clock: Pick<Clock, "after">;
  #socket: WebSocket | null = null;
  #isOpen = false;
  #isClosed = false;
  #finals: string[] = [];
  /** The open turn's text so far; null between turns. */
  #turnText: string | null = null;
  #turnEnded: Deferred<void> | null = null;

  constructor(options: TurnsOptions = {}) {
    super();
    this.#options = options;
    this.#clock = options.clock ?? systemClock;
  }

  async connect(): Promise<void> {
    if (this.#socket) return;
    if (this.#isClosed) throw new Error("closed");
    const socket = this.#openSocket();
    this.#socket = socket;
    const ready = deferred<void>();
    let cancelHelloWait = () => {};
    let hasFailed = false;
    let isReady = false;
    socket.on("open", () => {
      this.#isOpen = true;
      if (this.#options.turn) this.setTurnConfig(this.#options.turn);
      cancelHelloWait = this.#clock.after(HELLO_WAIT_MS, () => ready.resolve());
    });
    socket.on("message", (data) => {
      const message = Buffer.isBuffer(data) ? parseRecord(data.toString()) : null;
      if (!message || this.#isClosed) return;
      if (message["type"] !== "connected") return this.#dispatch(message);
      this.requestId = toText(message["request_id"]) || null;
      ready.resolve();
    });
    socket.on("error", (raw) => {
      const error = redactError(raw);
      hasFailed = true;
      ready.reject(error);
      if (!this.#isClosed) this.emit("error", error);
    });
    socket.on("close", () => {
      this.#isOpen = false;
      ready.reject(new Error("the speech socket closed before it was ready"));
      this.#turnEnded?.resolve();
      // Later audio is dropped, so the owner would otherwise go on listening to nothing. In a voice
      // conversation, the user sees this message.
      if (isReady && !hasFailed && !this.#isClosed)
        this.emit("error", new Error("the connection was lost"));
    });
    await ready.promise.finally(() => cancelHelloWait());
    isReady = true;
  }

  sendAudio(pcm16: Uint8Array): void {
    if (!this.#isOpen || pcm16.byteLength === 0) return;
    try {
      this.#socket?.send(pcm16, { binary: true });
    } catch (error) {
      this.emit("error", redactError(error));
    }
  }

  setTurnConfig(turn: object): void {
    if (this.#isOpen) attempt(() => this.#socket?.send(JSON.stringify({ type: "config", turn })));
  }

  /** The words of a turn that does not end in time are returned too. */
  async flushAndClose(): Promise<string> {
    if (this.#isClosed) return "";
    if (this.#turnText !== null && this.#isOpen) {
      this.#turnEnded ??= deferred();
      const { endDeadlineMs = DEFAULT_END_DEADLINE_MS } = this.#options;
      await withTimeout(this.#clock, endDeadlineMs, this.#turnEnded.promise);
      this.#turnEnded = null;
    }
    const text = [...this.#finals, this.#turnText ?? ""].join(" ").trim();
    this.#finals = [];
    this.#turnText = null;
    if (!this.#options.keepAlive) this.close();
    return text;
  }

  close(): void {
    if (this.#isClosed) return;
    this.#isClosed = true;
    if (this.#isOpen) attempt(() => this.#socket?.send(JSON.stringify({ type: "close" })));
    this.#isOpen = false;
    attempt(() => this.#socket?.close());
    this.#turnEnded?.resolve();
  }

  #openSocket(): WebSocket {
    const { apiKey, accessToken, openSocket = openGuardedSocket } = this.#options;
    try {
      const url = this.#options.url ?? buildTurnsUrl(this.#options);
      return openSocket(url, apiKey && !accessToken ? { "X-API-Key": apiKey } : {});
    } catch (error) {
      throw redactError(error);
    }
  }

  #dispatch(message: UnknownRecord): void {
    const { type, transcript } = message;
    const text = typeof transcript === "string" ? transcript : (this.#turnText ?? "");
    if (type === "turn.start") {
      this.#turnText = "";
      this.emit("turnStart");
    } else if (type === "turn.update") {
      this.#turnText = text;
      if (text) this.emit("partial", text);
    } else if (type === "turn.eager_end") {
      this.emit("eagerEnd", text);
    } else if (type === "turn.resume") {
      this.#turnText ??= "";
      this.emit("turnResume");
    } else if (type === "turn.end") {
      this.#endTurn(text);
    } else if (type === "error") {
      const reason = toText(message["message"]) || toText(message["error"]);
      this.emit("error", redactError(new Error(reason || "cartesia turns error")));
    }
  }

  #endTurn(text: string): void {
    this.#turnText = null;
    if (text) {
      this.#finals.push(text);
      this.emit("final", text);
    }
    this.emit("turnEnd", text);
    this.#turnEnded?.resolve();
  }
}

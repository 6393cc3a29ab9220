/**
 * NAME     cartesia: the speech vendor's streaming text-to-speech socket
 * PURPOSE  A development run with a vendor key hears audio while the text is still being written.
 * SCOPE    CartesiaTtsSocket for a conversation; speak for one line; lineTiming
 * NOTES    The socket has no timers: deadlines belong to the callers. The address can hold a token,
 *          so every socket error is redacted.
 */
import { EventEmitter } from "node:events";
import type { WebSocket } from "ws";
import { SPEECH_HOST } from "#main/services/security/egress.ts";
import { openGuardedSocket } from "#main/services/security/guarded-socket.ts";
import { redactError } from "#main/services/security/redact.ts";
import { attempt } from "#main/shared/errors.ts";
import { parseRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import { CARTESIA_VERSION } from "#main/speech/backends/cartesia-turns.ts";
import type { ContextConfig, SpeechContext, SpeechSocket, TimingSample } from "./speech-socket.ts";

export const DEFAULT_MODEL = "sonic-3.6";
export const MOXEL_VOICE_ID = "f786b574-daa5-4673-aa0c-cbe3e8534c02";
/**
 * The request's output format and `MIME` both use this rate and `ENCODING`, so a player is told
 * the format that was asked for. At two bytes a sample, one second of one channel takes 48,000
 * bytes.
 */
export const SAMPLE_RATE = 24_000;
export const ENCODING = "pcm_s16le";
export const MIME = `audio/pcm;rate=${SAMPLE_RATE};encoding=${ENCODING}`;

const ENDPOINT = `wss://${SPEECH_HOST}/tts/websocket`;
const NOT_OPEN = "cartesia tts: socket not open";

/** Reports the timing of every line that `speak` renders. */
export const lineTiming = new EventEmitter<{ timing: [TimingSample] }>();

export interface TtsUrlParts {
  base?: string | undefined;
  version?: string | undefined;
  accessToken?: string | undefined;
}

export interface SocketOptions extends TtsUrlParts {
  /** A developer's own key. Sent only when there is no token. */
  apiKey?: string | undefined;
  /** Replaces the address that would be built. */
  url?: string | undefined;
  /** Replaces the transport and its host check. */
  openSocket?: (url: string, headers: Record<string, string>) => WebSocket;
  now?: () => number;
}

export interface VendorContextConfig extends ContextConfig {
  contextId?: string;
  addTimestamps?: boolean;
  maxBufferDelayMs?: number;
  onTimestamps?: (words: unknown) => void;
}

export interface VendorContext extends SpeechContext {
  readonly id: string;
  sendText(text: string, options?: { final?: boolean }): void;
}

/**
 * The state of one context. It stays in the socket's map until it is done, fails, is cancelled or
 * the transport closes. Removing it there is what ends it, so later messages with its id are
 * ignored.
 */
interface Entry extends VendorContextConfig {
  id: string;
  model: string;
  warm: boolean;
  requestAt: number | null;
  firstAudioAt: number | null;
  chunks: number;
  bytes: number;
}

/**
 * Shared by all sockets of the process, so two ids made in the same millisecond still differ.
 */
let contextsNamed = 0;

/**
 * Parameters already in `base` are kept, except that the ones set here replace those of the same
 * name. An empty `base` or `version` counts as not given.
 */
export function buildTtsUrl({ base, version, accessToken }: TtsUrlParts = {}): string {
  const url = new URL(base || ENDPOINT);
  url.searchParams.set("cartesia_version", version || CARTESIA_VERSION);
  if (accessToken) url.searchParams.set("access_token", accessToken);
  return url.href;
}

export class CartesiaTtsSocket
  extends EventEmitter<{ error: [Error]; timing: [TimingSample] }>
  implements SpeechSocket
{
  readonly mime = MIME;
  /**
   * Null until the first handshake succeeds. `openContext` relies on this to tell a socket that is
   * still opening from one that was open and has closed.
   */
  connectMs: number | null = null;

  readonly #options: SocketOptions;
  readonly #now: () => number;
  readonly #contexts = new Map<string, Entry>();
  #transport: WebSocket | null = null;
  #isOpen = false;
  /**
   * Only ever grows. The first context gets `warm: false` and later ones true, even if the first
   * was cancelled.
   */
  #contextsOpened = 0;

  constructor(options: SocketOptions = {}) {
    super();
    this.#options = options;
    this.#now = options.now ?? (() => performance.now());
  }

  /** Resolves at once while a transport exists, even one that is still opening. */
  async connect(): Promise<void> {
    if (this.#transport) return;
    const startedAt = this.#now();
    const transport = this.#openTransport();
    // Set before the wait, so a second call during the handshake opens no second connection. If
    // `#openTransport` throws, the field stays null and `connect` can be called again.
    this.#transport = transport;
    // These listeners outlive `close`: an aborted handshake arrives later, as an error.
    await new Promise<void>((resolve, reject) => {
      transport.on("open", () => {
        this.#isOpen = true;
        this.connectMs = this.#now() - startedAt;
        resolve();
      });
      transport.on("message", (data) => {
        const message = Buffer.isBuffer(data) ? parseRecord(data.toString()) : null;
        if (message) this.#receive(message);
      });
      transport.on("error", (raw) => {
        const error = redactError(raw);
        // Has an effect only during the handshake. After that the promise is settled, and the
        // contexts and listeners below are the ones to hear of the error. The contexts stay in the
        // map until the close event, so one can get `onError` and then `onDone("closed")`.
        reject(error);
        for (const entry of this.#contexts.values()) attempt(() => entry.onError?.(error));
        // An EventEmitter throws when "error" is emitted without a listener.
        if (this.listenerCount("error") > 0) this.emit("error", error);
      });
      transport.on("close", () => {
        this.#isOpen = false;
        // The list is copied and the map emptied before the callbacks run, so a callback that
        // calls `cancel` finds its context gone and isn't told of the end twice.
        const open = [...this.#contexts.values()];
        this.#contexts.clear();
        for (const entry of open) attempt(() => entry.onDone?.("closed"));
      });
    });
  }

  openContext(config: VendorContextConfig = {}): VendorContext {
    const id = config.contextId || `ot-${Date.now().toString(36)}-${++contextsNamed}`;
    const { language, addTimestamps, maxBufferDelayMs } = config;
    const entry: Entry = {
      ...config,
      id,
      model: config.model || DEFAULT_MODEL,
      warm: this.#contextsOpened++ > 0,
      requestAt: null,
      firstAudioAt: null,
      chunks: 0,
      bytes: 0,
    };
    // The vendor requires these to be identical in every request of a context.
    const fixed = {
      model_id: entry.model,
      voice: { mode: "id", id: config.voiceId || MOXEL_VOICE_ID },
      output_format: { container: "raw", encoding: ENCODING, sample_rate: SAMPLE_RATE },
      ...(language && { language }),
      ...(addTimestamps && { add_timestamps: true }),
    };
    // Registered before any text can be sent, so the first reply finds it. A `contextId` that is
    // still in use would replace the earlier entry, so callers must keep their ids distinct.
    this.#contexts.set(id, entry);
    // The close event that would finish this context has passed already.
    if (this.connectMs !== null && !this.#isOpen) queueMicrotask(() => this.#fail(entry, NOT_OPEN));

    let isCancelled = false;
    // Throws if the socket isn't open, but does nothing after a cancel. Only the first call sets
    // `requestAt`, so when text is sent in pieces, the delay to the first audio counts from the
    // first piece.
    const sendText: VendorContext["sendText"] = (transcript, { final = false } = {}) => {
      if (isCancelled) return;
      entry.requestAt ??= this.#now();
      this.#send({
        ...fixed,
        context_id: id,
        transcript,
        continue: !final,
        ...(Number.isFinite(maxBufferDelayMs) && { max_buffer_delay_ms: maxBufferDelayMs }),
      });
    };
    return {
      id,
      sendText,
      // An empty transcript with `continue: false` ends the input without adding speech. The
      // context stays registered, because its remaining audio is still to come.
      end: () => sendText("", { final: true }),
      cancel: () => {
        if (isCancelled) return;
        // Set before anything else, so a listener that cancels again from `onDone` changes
        // nothing. A failed cancel request is swallowed and the context still ends here. `onDone`
        // is skipped if the context had already ended.
        isCancelled = true;
        if (this.#isOpen) attempt(() => this.#send({ context_id: id, cancel: true }));
        if (this.#contexts.delete(id)) entry.onDone?.("cancelled");
      },
    };
  }

  /**
   * Contexts aren't told here: they hear "closed" when the transport's close event arrives.
   * Sending fails from this moment on.
   */
  close(): void {
    const transport = this.#transport;
    this.#transport = null;
    this.#isOpen = false;
    attempt(() => transport?.close());
  }

  #openTransport(): WebSocket {
    const { apiKey, accessToken, openSocket = openGuardedSocket } = this.#options;
    try {
      const url = this.#options.url ?? buildTtsUrl(this.#options);
      return openSocket(url, apiKey && !accessToken ? { "X-API-Key": apiKey } : {});
    } catch (error) {
      throw redactError(error);
    }
  }

  #send(message: object): void {
    if (!this.#isOpen || !this.#transport) throw new Error(NOT_OPEN);
    this.#transport.send(JSON.stringify(message));
  }

  /**
   * Messages for an unknown id are dropped, which covers audio still on its way when a context was
   * cancelled. A chunk can carry both audio and `done`, so the audio is delivered first.
   */
  #receive(message: UnknownRecord): void {
    const { type, data, done, error, context_id: id, word_timestamps: words } = message;
    const entry = this.#contexts.get(toText(id));
    if (!entry) return;
    if (type === "chunk") {
      if (typeof data === "string" && data) this.#deliver(entry, Buffer.from(data, "base64"));
      if (done === true) this.#finish(entry);
    } else if (type === "timestamps") {
      attempt(() => entry.onTimestamps?.(words ?? null));
    } else if (type === "done") {
      this.#finish(entry);
    } else if (type === "error") {
      this.#fail(entry, toText(error) || toText(message["message"]) || "cartesia tts error");
    }
  }

  #deliver(entry: Entry, bytes: Buffer): void {
    entry.chunks += 1;
    entry.bytes += bytes.length;
    if (entry.firstAudioAt === null) {
      entry.firstAudioAt = this.#now();
      // Reported before the audio is handed over, so the time that the listener takes isn't
      // measured.
      this.#report(entry, { phase: "first-audio" });
    }
    attempt(() => entry.onChunk?.(bytes));
  }

  #finish(entry: Entry): void {
    if (!this.#contexts.delete(entry.id)) return; // its last chunk's listener cancelled it
    const { chunks, bytes, requestAt } = entry;
    const totalMs = this.#now() - (requestAt ?? this.#now());
    // A context that got no audio reports no "done" sample, but its `onDone` is still called.
    if (chunks > 0) this.#report(entry, { phase: "done", totalMs, chunks, bytes });
    attempt(() => entry.onDone?.("done"));
  }

  #fail(entry: Entry, message: string): void {
    if (this.#contexts.delete(entry.id)) attempt(() => entry.onError?.(new Error(message)));
  }

  /**
   * `firstAudioMs` runs from the first text sent to the first audio received: a request at 1,000
   * and audio at 1,180 give 180. It is null if no text was sent. The time to connect is given
   * separately.
   */
  #report(entry: Entry, more: Pick<TimingSample, "phase" | "totalMs" | "chunks" | "bytes">): void {
    const { id: contextId, model, warm, requestAt, firstAudioAt } = entry;
    const firstAudioMs =
      requestAt === null || firstAudioAt === null ? null : firstAudioAt - requestAt;
    const sample = { contextId, model, warm, connectMs: this.connectMs, firstAudioMs, ...more };
    attempt(() => entry.onTiming?.(sample));
    attempt(() => this.emit("timing", sample));
  }
}

export interface VendorLine
  extends SocketOptions, Pick<ContextConfig, "voiceId" | "model" | "language" | "onTiming"> {
  text: string;
  signal?: AbortSignal | undefined;
  timingLane?: string | undefined;
}

/**
 * Streams one line as raw PCM, on a socket of its own. Resolves null for an empty or aborted line.
 * A connection that is lost midway fails the stream, so that half a line is never cached.
 */
export async function speak(line: VendorLine): Promise<ReadableStream<Uint8Array> | null> {
  const { signal, voiceId, model, language, timingLane } = line;
  const text = line.text.trim();
  if (!text || signal?.aborted) return null;

  const socket = new CartesiaTtsSocket(line);
  const closeSocket = () => socket.close();
  // While connecting there is no context to cancel, so an abort closes the socket and `connect`
  // rejects. The listener is removed afterwards, since a later abort should cancel the context
  // instead.
  signal?.addEventListener("abort", closeSocket);
  await socket.connect().finally(() => signal?.removeEventListener("abort", closeSocket));

  let isOver = false;
  let abort = () => {};
  function finish(settle?: () => void): void {
    if (isOver) return;
    // Set before the stream is settled and the socket closed. The close can still bring
    // `onDone("closed")`, which would otherwise try to fail a stream that has ended.
    isOver = true;
    signal?.removeEventListener("abort", abort);
    settle?.();
    socket.close();
  }

  return new ReadableStream<Uint8Array>({
    start(stream) {
      const fail = (error: unknown) => finish(() => stream.error(error));
      const context = socket.openContext({
        voiceId,
        model,
        language,
        onError: fail,
        // Audio can still arrive after the reader has cancelled, and adding to a closed stream
        // would throw.
        onChunk: (bytes) => isOver || stream.enqueue(bytes),
        // "done" and "cancelled" both close the stream normally, so a reader can't tell an aborted
        // line from a complete one by the stream alone.
        onDone(how) {
          if (how === "closed") fail(new Error("cartesia tts: the connection was lost"));
          else finish(() => stream.close());
        },
        onTiming(measured) {
          const sample = {
            ...measured,
            chars: text.length,
            ...(timingLane && { lane: timingLane }),
          };
          attempt(() => line.onTiming?.(sample));
          attempt(() => lineTiming.emit("timing", sample));
        },
      });
      abort = () => context.cancel();
      // Catches an abort that came after the connecting listener was removed and before this one
      // is added. No text is sent then.
      if (signal?.aborted) return abort();
      signal?.addEventListener("abort", abort);
      context.sendText(text, { final: true });
    },
    // The reader has closed the stream itself, so only the listener and the socket are left to
    // release.
    cancel: () => finish(),
  });
}

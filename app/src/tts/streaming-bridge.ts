/**
 * NAME     streaming-bridge: speaks streamed text through a voice that takes whole lines
 * PURPOSE  Speech can start with the first sentence, for any provider.
 * SCOPE    StreamingTtsBridge.
 * NOTES    No caller yet.
 */
import { EventEmitter } from "node:events";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

const SENTENCE_RE = /[.!?](?:\s|$)/;
const MIN_CHUNK_LEN = 20;
const MAX_CHUNK_LEN = 200;
/** After this long without new text, an unfinished sentence is spoken. */
const FLUSH_TIMEOUT_MS = 600;

interface Options {
  speak: (text: string) => Promise<ReadableStream<Uint8Array> | null>;
  onAudioChunk?: (bytes: Uint8Array) => void;
  onChunkStart?: (text: string) => void;
  clock?: Pick<Clock, "after">;
}

export class StreamingTtsBridge extends EventEmitter<{
  "chunk:start": [text: string];
  audio: [bytes: Uint8Array];
  "chunk:done": [text: string];
  error: [error: unknown];
  drain: [];
  cancelled: [];
}> {
  readonly #options: Options;
  #buffer = "";
  #queue: string[] = [];
  #isPlaying = false;
  #isCancelled = false;
  #stopTimer = () => {};
  #reader: ReadableStreamDefaultReader<Uint8Array> | null = null;

  constructor(options: Options) {
    super();
    this.#options = options;
  }

  get isCancelled(): boolean {
    return this.#isCancelled;
  }

  get isPlaying(): boolean {
    return this.#isPlaying;
  }

  push(delta: string): void {
    if (this.#isCancelled) return;
    this.#buffer += delta;
    this.#stopTimer();
    this.#enqueue(chunkLength(this.#buffer));
    const { clock = systemClock } = this.#options;
    this.#stopTimer = clock.after(FLUSH_TIMEOUT_MS, () => {
      if (this.#buffer.trim().length >= MIN_CHUNK_LEN) this.#enqueue(this.#buffer.length);
    });
  }

  end(): void {
    this.#stopTimer();
    this.#enqueue(this.#buffer.length);
    void this.#drain();
  }

  cancel(): void {
    this.#isCancelled = true;
    this.#buffer = "";
    this.#queue = [];
    this.#stopTimer();
    this.#reader?.cancel().catch(() => undefined);
    this.#isPlaying = false;
    this.emit("cancelled");
  }

  /** Moves the first `length` units of the buffer to the queue. */
  #enqueue(length: number): void {
    const chunk = this.#buffer.slice(0, length).trim();
    this.#buffer = this.#buffer.slice(length);
    if (!chunk) return;
    this.#queue.push(chunk);
    void this.#drain();
  }

  async #drain(): Promise<void> {
    if (this.#isPlaying || this.#isCancelled) return;
    this.#isPlaying = true;
    for (let text = this.#queue.shift(); text; text = this.#queue.shift()) {
      try {
        if (!(await this.#speak(text))) break;
      } catch (error) {
        attempt(() => this.emit("error", error));
      }
    }
    this.#isPlaying = false;
    if (!this.#isCancelled) this.emit("drain");
  }

  /** Resolves false if the voice has nothing to play, or the bridge was cancelled. */
  async #speak(text: string): Promise<boolean> {
    const { speak, onChunkStart, onAudioChunk } = this.#options;
    onChunkStart?.(text);
    this.emit("chunk:start", text);
    const reader = (await speak(text))?.getReader();
    if (!reader) return false;
    this.#reader = reader;
    if (this.#isCancelled) await reader.cancel();
    for (let read = await reader.read(); !read.done; read = await reader.read()) {
      if (this.#isCancelled) break;
      onAudioChunk?.(read.value);
      this.emit("audio", read.value);
    }
    if (!this.#isCancelled) this.emit("chunk:done", text);
    return !this.#isCancelled;
  }
}

/** How much of the buffer is ready to be spoken; 0 for none. */
function chunkLength(buffer: string): number {
  const match = SENTENCE_RE.exec(buffer);
  const end = match ? match.index + match[0].length : 0;
  if (end >= MIN_CHUNK_LEN) return end;
  return buffer.length >= MAX_CHUNK_LEN ? cutText(buffer, MAX_CHUNK_LEN).length : 0;
}

/**
 * NAME     whisper-batch: a speech-input session that decodes one whole utterance when it closes
 * PURPOSE  Lets a hold feed the on-device decoder as it would feed a live socket.
 * SCOPE    Exports WhisperBatchSession. It never emits "partial".
 */
import { EventEmitter } from "node:events";
import { scrubBuffer } from "#main/services/security/scrub-buffer.ts";
import type { SttEvents, SttSession } from "../stt-session.ts";

type Transcribe = (pcm: Buffer, signal: AbortSignal) => Promise<string>;

export class WhisperBatchSession extends EventEmitter<SttEvents> implements SttSession {
  readonly tier: "whisper-local" | "inert";
  readonly #transcribe: Transcribe;
  readonly #chunks: Buffer[] = [];
  readonly #abort = new AbortController();
  #isClosed = false;

  constructor(tier: "whisper-local" | "inert", transcribe: Transcribe) {
    super();
    this.tier = tier;
    this.#transcribe = transcribe;
  }

  sendAudio(pcm16: Uint8Array): void {
    if (!this.#isClosed && pcm16.length > 0) this.#chunks.push(Buffer.from(pcm16));
  }

  async flushAndClose(): Promise<string> {
    const pcm = Buffer.concat(this.#chunks);
    this.#dropAudio();
    if (pcm.length === 0) return "";
    try {
      const text = await this.#transcribe(pcm, this.#abort.signal);
      if (text !== "") this.emit("final", text);
      return text;
    } catch (error) {
      // An emitter throws an error that has no listener, and this call must not reject.
      if (!this.#abort.signal.aborted && this.listenerCount("error") > 0) this.emit("error", error);
      return "";
    } finally {
      scrubBuffer(pcm);
    }
  }

  close(): void {
    this.#abort.abort();
    this.#dropAudio();
  }

  #dropAudio(): void {
    this.#isClosed = true;
    for (const chunk of this.#chunks.splice(0)) scrubBuffer(chunk);
  }
}

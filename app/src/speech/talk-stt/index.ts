/**
 * NAME     talk-stt: speech-to-text for one push-to-talk hold
 * PURPOSE  Takes frames from the first moment on any engine, and gives one result within a deadline.
 * SCOPE    openTalkStt. A facade serves one hold and is never reused.
 * NOTES    The audio is kept until the end, so that batch transcription can stand in for a stream that fails.
 */
import { EventEmitter } from "node:events";
import { scrubBuffer } from "#main/services/security/scrub-buffer.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { attempt, errorMessage } from "#main/shared/errors.ts";
import type { SttEngine } from "../gates/stt-route.ts";
import type { HeardLanguage, SttSession } from "../stt-session.ts";
import {
  BYTES_PER_MS,
  createEndpointer,
  createSegmenter,
  MAX_HOLD_S,
  MIN_LAST_VOICED_MS,
  type Span,
} from "./phrases.ts";
import { type HoldStream, openStream, type StreamFinal, type StreamOptions } from "./stream.ts";
import { createUploads, type Uploads, type UploadTarget } from "./uploads.ts";

export { MAX_HOLD_S, MIN_PHRASE_VOICED_MS, PHRASE_HANGOVER_MS } from "./phrases.ts";
export { RELEASE_DEADLINE_MS, releaseDeadlineMs } from "./uploads.ts";

/** A batch hold with less voice sends nothing, because every upload is metered. */
export const MIN_HOLD_VOICED_MS = 300;

const MAX_HOLD_BYTES = MAX_HOLD_S * 1000 * BYTES_PER_MS;
/** A stream's words are counted only for a hold of at least this length. */
const MIN_CHECKED_HOLD_MS = 1000;
const MIN_WORDS_PER_S = 0.4;
const MAX_WORDS_PER_S = 7;
const NOTHING = { text: "", language: null, languageSource: null, durationMs: 0 } as const;

export interface TalkSttResult extends HeardLanguage {
  text: string;
  /** A stream that fell back reports "hosted-batch"; an engine that failed without a fallback ends in "-failed". */
  engine: SttEngine | `${SttEngine}-failed`;
  /** There was too little voice, so nothing was sent. */
  skipped?: true;
  /** Some phrases did not come back. */
  partial?: true;
  /** Audio past MAX_HOLD_S was dropped. */
  truncated?: true;
}

export interface TalkSttOptions extends StreamOptions, Omit<UploadTarget, "turnId"> {
  engine: SttEngine;
  /** Batch transcription may stand in for a failed stream. */
  batchAllowed: boolean;
  /** Opens the decoder of the "on-device" engine. */
  openDevice?: (() => Promise<SttSession | null>) | undefined;
  log?: (line: string) => void;
  clock?: Clock;
}

export interface TalkStt {
  readonly tier: SttEngine;
  /** Takes 16 kHz mono 16-bit PCM. */
  sendAudio(pcm16: Uint8Array): void;
  /** Each start is followed by an end, or by a drop if it was only a cough. The "on-device" engine raises no event. */
  on(event: "phrase-start" | "phrase-drop", listener: () => void): unknown;
  on(event: "phrase-end", listener: (phrase: { voicedMs: number }) => void): unknown;
  /** Ends the hold. Rejects with a final refusal, or if no phrase came back. */
  finish(): Promise<TalkSttResult>;
  /** Drops the hold. A pending `finish` rejects with an "AbortError". */
  close(): void;
}

export function openTalkStt(options: TalkSttOptions): TalkStt {
  return new TalkSttFacade(options);
}

interface PhraseEvents {
  "phrase-start": [];
  "phrase-drop": [];
  "phrase-end": [phrase: { voicedMs: number }];
}

class TalkSttFacade extends EventEmitter<PhraseEvents> implements TalkStt {
  readonly tier: SttEngine;

  readonly #batchAllowed: boolean;
  readonly #log: (line: string) => void;
  readonly #uploads: Uploads;
  readonly #stream: HoldStream | null = null;
  /** Each frame is chained on, so that those before the decoder is open keep their order. */
  #device: Promise<SttSession | null> | null = null;
  readonly #dropped = new AbortController();
  readonly #frames: Uint8Array[] = [];
  readonly #segmenter = createSegmenter();
  /** Finished phrases that have not been uploaded, because the stream hears them. */
  readonly #unsent: Span[] = [];
  readonly #endpoint = createEndpointer({
    start: () => this.emit("phrase-start"),
    end: (voicedMs) => this.emit("phrase-end", { voicedMs }),
    drop: () => this.emit("phrase-drop"),
  });
  #bytes = 0;
  #isBatch: boolean;
  #isTruncated = false;
  #hasEnded = false;

  constructor(options: TalkSttOptions) {
    super();
    const { engine, clock = systemClock, log = () => {} } = options;
    this.tier = engine;
    this.#batchAllowed = options.batchAllowed;
    this.#log = log;
    this.#isBatch = engine === "hosted-batch";
    this.#uploads = createUploads(options, clock);
    if (engine === "on-device") {
      this.#device = options.openDevice?.().catch(() => null) ?? Promise.resolve(null);
    } else if (!this.#isBatch) {
      const isDirect = engine === "direct-stream";
      const onFailed = (reason: string) => this.#toBatch(reason);
      this.#stream = openStream({ ...options, isDirect, clock, log, onFailed });
    }
  }

  sendAudio(pcm16: Uint8Array): void {
    if (this.#hasEnded || pcm16.byteLength === 0) return;
    if (this.#bytes + pcm16.byteLength > MAX_HOLD_BYTES) {
      this.#isTruncated = true;
      return;
    }
    const frame = new Uint8Array(pcm16);
    this.#frames.push(frame);
    this.#bytes += frame.byteLength;
    if (this.#device) {
      this.#device = this.#device.then((device) => {
        attempt(() => device?.sendAudio(frame));
        return device;
      });
      return;
    }
    const phrase = this.#segmenter.push(frame);
    if (phrase && this.#isBatch) this.#upload(phrase);
    else if (phrase) this.#unsent.push(phrase);
    this.#stream?.send(frame);
    this.#endpoint(frame); // last, because a listener may end the hold
  }

  async finish(): Promise<TalkSttResult> {
    this.#hasEnded = true;
    try {
      const result = await this.#finishEngine();
      return this.#isTruncated ? { ...result, truncated: true } : result;
    } finally {
      this.#cleanUp();
      this.#dropped.signal.throwIfAborted();
    }
  }

  close(): void {
    this.#hasEnded = true;
    this.#dropped.abort();
    this.#uploads.abort();
    this.#cleanUp();
  }

  #cleanUp(): void {
    this.#stream?.close();
    void this.#device?.then((device) => attempt(() => device?.close()));
    for (const frame of this.#frames.splice(0)) scrubBuffer(frame);
  }

  #toBatch(reason: string): void {
    if (!this.#batchAllowed)
      return this.#log(`talk-stt: ${reason} — no hosted batch on this gateway`);
    this.#log(`talk-stt: ${reason} — hosted batch on the held audio`);
    this.#isBatch = true;
    for (const phrase of this.#unsent.splice(0)) this.#upload(phrase);
  }

  #upload({ from, to }: Span): void {
    const pcm = new Uint8Array(to - from);
    let at = 0;
    for (const frame of this.#frames) {
      const part = frame.subarray(Math.max(0, from - at), Math.max(0, to - at));
      if (part.byteLength > 0) pcm.set(part, Math.max(0, at - from));
      at += frame.byteLength;
    }
    this.#uploads.send(pcm, this.#hasEnded);
  }

  async #finishEngine(): Promise<TalkSttResult> {
    if (this.#device) return this.#finishDevice(await this.#device);
    if (!this.#stream) return this.#finishBatch();
    const final = await this.#stream.flush();
    this.#stream.close();
    if (final?.isCut) this.#toBatch("the stream ended in an error");
    if (this.#isBatch) return this.#finishBatch();
    if (!final || (final.isCut && !final.text))
      return { ...NOTHING, engine: `${this.tier}-failed` };
    const voicedMs = this.#segmenter.voicedMs();
    if (this.#doubtsStream(final, voicedMs)) {
      this.#log("talk-stt: stream final empty or implausible — hosted batch on the held audio");
      return this.#collect({ from: 0, to: this.#bytes });
    }
    const assumed = { language: "en", languageSource: "assumed", durationMs: Math.round(voicedMs) };
    const heard = { ...assumed, text: final.text, engine: this.tier };
    if (final.isCut) return { ...heard, partial: true };
    const last = this.#segmenter.openPhrase();
    // The user may just have clicked while the keys were down, and an upload would delay the answer.
    const isWord = last !== null && last.voicedMs >= MIN_LAST_VOICED_MS;
    const isMissed = isWord && final.endedAt > 0 && final.endedAt <= last.from;
    if (!isMissed || this.tier !== "hosted-stream" || !this.#batchAllowed) return heard;
    this.#log("talk-stt: the stream missed the last phrase — hosted batch on it");
    return this.#addPhrase(heard, last);
  }

  async #addPhrase(heard: TalkSttResult, last: Span): Promise<TalkSttResult> {
    try {
      const { text } = await this.#collect(last);
      return { ...heard, text: `${heard.text} ${text}`.trim() };
    } catch {
      return { ...heard, partial: true };
    }
  }

  async #finishDevice(device: SttSession | null): Promise<TalkSttResult> {
    let hasFailed = false;
    const onError = (error: unknown) => {
      hasFailed = true;
      this.#log(`talk-stt: the decoder failed: ${errorMessage(error)}`);
    };
    device?.on("error", onError);
    const text = (await device?.flushAndClose().catch(onError))?.trim() ?? "";
    return { ...NOTHING, text, engine: hasFailed && !text ? "on-device-failed" : this.tier };
  }

  #doubtsStream({ text }: StreamFinal, voicedMs: number): boolean {
    if (this.tier !== "hosted-stream" || !this.#batchAllowed) return false;
    if (voicedMs < MIN_HOLD_VOICED_MS) return false;
    // A quick "stop" can be over before the recogniser has noticed it.
    if (this.#bytes < MIN_CHECKED_HOLD_MS * BYTES_PER_MS) return !text;
    const wordsPerS = (text.match(/\S+/g)?.length ?? 0) / (voicedMs / 1000);
    return wordsPerS < MIN_WORDS_PER_S || wordsPerS > MAX_WORDS_PER_S;
  }

  async #finishBatch(): Promise<TalkSttResult> {
    if (this.#uploads.count() > 0 || this.#segmenter.voicedMs() >= MIN_HOLD_VOICED_MS)
      return this.#collect(this.#segmenter.openPhrase());
    if (!this.#segmenter.hasQuietVoice()) return this.#collect(null);
    this.#log("talk-stt: a quiet voice — the whole hold goes up");
    return this.#collect({ from: 0, to: this.#bytes });
  }

  async #collect(last: Span | null): Promise<TalkSttResult> {
    if (last) this.#upload(last);
    if (this.#uploads.count() === 0) return { ...NOTHING, engine: "hosted-batch", skipped: true };
    return { ...(await this.#uploads.collect()), engine: "hosted-batch" };
  }
}

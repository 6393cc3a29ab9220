/**
 * NAME     gateway-turns: conversation turns in any language, through batch transcription
 * PURPOSE  The voice conversation also works in the languages that the live stream cannot hear.
 * SCOPE    GatewayTurnsSession
 * NOTES    Utterances are transcribed side by side and delivered in the order spoken.
 */
import { randomUUID } from "node:crypto";
import { EventEmitter } from "node:events";
import { BYTES_PER_SAMPLE, durationMs } from "#main/audio/pcm.ts";
import { hasVoice } from "#main/audio/pitch.ts";
import { VAD } from "#main/audio/vad.ts";
import { scrubBuffer } from "#main/services/security/scrub-buffer.ts";
import { attempt } from "#main/shared/errors.ts";
import type { SttEvents, SttSession, TurnResult } from "../stt-session.ts";
import { releaseDeadlineMs } from "../talk-stt/uploads.ts";
import { isFinalTalkRefusal } from "../talk-support.ts";
import { type BatchLanes, type BatchTranscript, transcribePcm } from "./gateway-batch.ts";

export const TURN_HANGOVER_MS = 700;
/** Less sound than this is a click. A word such as "Oui" is no shorter. */
const MIN_TURN_MS = 200;
/** Less sound than this may be a cough. Like typing and other noise, it interrupts Moxel only if there are words in it. */
const SURE_TURN_MS = 300;
/** How much of the latest sound is searched for a voice, and how often. */
const VOICE_WINDOW_MS = 1000;
const VOICE_CHECK_MS = 200;
export const MAX_TURN_S = 60;
/** How long the id of a turn without words stays usable. The gateway keeps a turn for 15 minutes. */
export const CARRY_MAX_AGE_MS = 600_000;

const PREROLL_MS = 300;
const DEFAULT_SAMPLE_RATE = 24_000;

/** A value, or a function that is called for each utterance. */
type Live<T> = T | (() => T);

export interface GatewayTurnsOptions {
  lanes: Live<BatchLanes | null>;
  sampleRate?: number;
  language?: Live<string | null>;
  languagePrior?: Live<string | null>;
  onResult?: (result: TurnResult) => void;
  transcribe?: typeof transcribePcm;
  newTurnId?: () => string;
  now?: () => number;
  deadlineMs?: (seconds: number) => number;
}

export class GatewayTurnsSession extends EventEmitter<SttEvents> implements SttSession {
  readonly tier = "hosted-batch-turns";

  readonly #options: GatewayTurnsOptions;
  readonly #sampleRate: number;
  readonly #now: () => number;
  readonly #closed = new AbortController();
  readonly #vad = new VAD({
    hangoverMs: TURN_HANGOVER_MS,
    maxSpeechMs: MAX_TURN_S * 1000,
    onClose: (voicedMs) => this.#endUtterance(voicedMs),
  });
  /** The pre-roll, followed by the utterance while the detector is open. */
  #frames: Buffer[] = [];
  #hasStarted = false;
  /** The voiced time at which a voice is looked for next. */
  #nextCheckMs = SURE_TURN_MS;
  #carried: { turnId: string; at: number } | null = null;
  /** The turn of the latest utterance that was sent. */
  #lastTurnId: string | null = null;
  /** The turn that the current utterance goes on with. */
  #continued: string | null = null;
  #delivered: Promise<unknown> = Promise.resolve();

  constructor(options: GatewayTurnsOptions) {
    super();
    const { sampleRate = 0, now = Date.now } = options;
    this.#options = options;
    this.#sampleRate = sampleRate > 0 ? sampleRate : DEFAULT_SAMPLE_RATE;
    this.#now = now;
  }

  async connect(): Promise<void> {
    if (this.#closed.signal.aborted) throw new Error("closed");
  }

  sendAudio(pcm16: Uint8Array): void {
    const bytes = pcm16.byteLength;
    if (this.#closed.signal.aborted || bytes === 0 || bytes % BYTES_PER_SAMPLE !== 0) return;
    this.#frames.push(Buffer.from(pcm16));
    const { speaking, changed } = this.#vad.process(pcm16, durationMs(pcm16, this.#sampleRate));
    if (!speaking) {
      // The closing frame was wiped with its utterance, so the pre-roll needs its own copy.
      if (changed) this.#frames.push(Buffer.from(pcm16));
      this.#trimPreroll();
    } else if (!this.#hasStarted && this.#vad.voicedMs >= this.#nextCheckMs) {
      this.#nextCheckMs = this.#vad.voicedMs + VOICE_CHECK_MS;
      this.#hasStarted = hasVoice(this.#latest(VOICE_WINDOW_MS), this.#sampleRate);
      if (this.#hasStarted) this.emit("turnStart");
    }
  }

  continueTurn(): void {
    if (this.#hasStarted) this.#continued = this.#lastTurnId;
  }

  #latest(ms: number): Buffer {
    const bytes = Math.round((ms * this.#sampleRate) / 1000) * BYTES_PER_SAMPLE;
    return Buffer.concat(this.#frames).subarray(-bytes);
  }

  async flushAndClose(): Promise<string> {
    this.close();
    return "";
  }

  close(): void {
    this.#closed.abort();
    for (const frame of this.#frames.splice(0)) scrubBuffer(frame);
    this.#vad.reset();
  }

  /** Keeps the newest frames that cover the pre-roll. */
  #trimPreroll(): void {
    const cap = Math.round((PREROLL_MS * this.#sampleRate) / 1000) * BYTES_PER_SAMPLE;
    let bytes = this.#frames.reduce((sum, frame) => sum + frame.byteLength, 0);
    for (let [oldest] = this.#frames; oldest; [oldest] = this.#frames) {
      bytes -= oldest.byteLength;
      if (bytes < cap) return;
      scrubBuffer(this.#frames.shift());
    }
  }

  #endUtterance(voicedMs: number): void {
    const frames = this.#frames.splice(0);
    const pcm = Buffer.concat(frames);
    for (const frame of frames) scrubBuffer(frame);
    const isSure = this.#hasStarted;
    this.#hasStarted = false;
    this.#nextCheckMs = SURE_TURN_MS;
    const continued = this.#continued;
    this.#continued = null;
    if (voicedMs < MIN_TURN_MS) {
      scrubBuffer(pcm);
      if (isSure) this.emit("turnEnd", ""); // a hum had begun like a voice
      return;
    }
    const isNew = continued === null;
    const turnId = continued ?? this.#takeTurnId();
    this.#lastTurnId = turnId;
    const delivery = this.#transcribe(pcm, turnId).then(
      (answer) => () => {
        if (!isSure && answer.text.trim()) this.emit("turnStart");
        this.#deliver(turnId, answer, { isSure, isNew });
      },
      (error: unknown) => () => {
        if (!isSure) this.emit("turnStart");
        this.#fail(turnId, error, { isNew });
      },
    );
    this.#delivered = this.#delivered
      .then(() => delivery)
      .then((deliver) => this.#closed.signal.aborted || attempt(deliver));
  }

  async #transcribe(pcm: Buffer, turnId: string): Promise<BatchTranscript> {
    const { lanes, language = null, languagePrior = null } = this.#options;
    const { transcribe = transcribePcm, deadlineMs = releaseDeadlineMs } = this.#options;
    try {
      return await transcribe({
        lanes: typeof lanes === "function" ? lanes() : lanes,
        pcm,
        hasVoice: () => hasVoice(pcm, this.#sampleRate),
        sampleRate: this.#sampleRate,
        lane: "talk",
        turnId,
        language: typeof language === "function" ? language() : language,
        languagePrior: typeof languagePrior === "function" ? languagePrior() : languagePrior,
        deadlineMs: deadlineMs(durationMs(pcm, this.#sampleRate) / 1000),
        signal: this.#closed.signal,
      });
    } finally {
      scrubBuffer(pcm);
    }
  }

  #deliver(
    turnId: string,
    answer: BatchTranscript,
    { isSure, isNew }: { isSure: boolean; isNew: boolean },
  ): void {
    const text = answer.text.trim();
    const result: TurnResult = {
      text,
      turnId,
      language: answer.language,
      languageSource: answer.languageSource,
      durationMs: Math.round((answer.durationS ?? 0) * 1000),
    };
    attempt(() => this.#options.onResult?.(result));
    if (text) this.emit("final", text);
    else if (isNew) this.#carried = { turnId, at: this.#now() };
    if (!text && !isSure) return; // a cough
    if (!this.#closed.signal.aborted) this.emit("turnEnd", text, result);
  }

  #fail(turnId: string, error: unknown, { isNew }: { isNew: boolean }): void {
    if (isFinalTalkRefusal(error)) return void this.emit("error", error);
    if (isNew) this.#carried = { turnId, at: this.#now() };
    this.emit("turnFailed", { turnId, error });
  }

  /** A turn that produced no words lends its id to the next utterance, so that it is not metered twice. */
  #takeTurnId(): string {
    const carried = this.#carried;
    this.#carried = null;
    if (carried && this.#now() - carried.at < CARRY_MAX_AGE_MS) return carried.turnId;
    return (this.#options.newTurnId ?? randomUUID)();
  }
}

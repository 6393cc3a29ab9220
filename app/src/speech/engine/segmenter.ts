/**
 * NAME     segmenter: cuts one channel's frames into utterances
 * PURPOSE  An utterance begins with the audio from just before its voice opened, so its first word is whole.
 * SCOPE    Exports Segmenter, one per channel of a capture.
 * NOTES    Keeps copies of the frames and wipes each one as it lets go of it.
 */
import { durationMs, RingBuffer } from "#main/audio/pcm.ts";
import { VAD } from "#main/audio/vad.ts";
import { scrubBuffer } from "#main/services/security/scrub-buffer.ts";
import { type Channel, HANGOVER_MS } from "./types.ts";

/** An utterance holds this much of the sound from before its voice opened. */
export const PRE_ROLL_MS = 300;
/** One second. A longer frame is a fault of its producer. */
const MAX_FRAME_BYTES = 32_000;
const MIN_UTTERANCE_MS = 180;
/** The far side arrives quieter than a microphone, so its gates are lower than the detector's own. */
const FAR_ONSET_RMS = 150;
const FAR_SUSTAIN_RMS = 90;

export interface SegmentListener {
  opened(): void;
  /** `pcm` is null when the segment was too short to be speech. */
  closed(pcm: Buffer | null): void;
  speaking(isSpeaking: boolean): void;
}

export class Segmenter {
  /** The open utterance so far. */
  frames: Uint8Array[] = [];
  readonly #preRoll = new RingBuffer(PRE_ROLL_MS);
  readonly #vad: VAD;
  readonly #listener: SegmentListener;

  constructor(channel: Channel, listener: SegmentListener) {
    this.#listener = listener;
    this.#vad = new VAD({
      ...(channel === "them" && { enterRms: FAR_ONSET_RMS, holdRms: FAR_SUSTAIN_RMS }),
      hangoverMs: HANGOVER_MS[channel],
      onOpen: () => this.#open(),
      onClose: (voicedMs) => this.#close(voicedMs),
    });
  }

  get isSpeaking(): boolean {
    return this.#vad.speaking;
  }

  push(bytes: Uint8Array): void {
    if (bytes.length < 2 || bytes.length % 2 !== 0) return;
    const frame = Buffer.from(bytes.subarray(0, MAX_FRAME_BYTES));
    const { speaking, changed } = this.#vad.process(frame);
    if (speaking) this.frames.push(frame);
    else this.#remember(frame);
    if (changed) this.#listener.speaking(speaking);
  }

  /** Drops the open utterance, and reports the end of its speech. */
  clear(): void {
    const wasSpeaking = this.#vad.speaking;
    this.#vad.reset();
    for (const frame of [...this.frames, ...this.#preRoll.chunks]) scrubBuffer(frame);
    this.frames = [];
    this.#preRoll.clear();
    if (wasSpeaking) this.#listener.speaking(false);
  }

  #remember(frame: Uint8Array): void {
    const held = [...this.#preRoll.chunks, frame];
    this.#preRoll.write(frame);
    for (const dropped of held.slice(0, held.length - this.#preRoll.chunks.length))
      scrubBuffer(dropped);
  }

  #open(): void {
    this.frames = [...this.#preRoll.chunks];
    this.#preRoll.clear();
    this.#listener.opened();
  }

  /** There is no loudness test here: on audio padded with silence it would drop a quiet "yes". */
  #close(voicedMs: number): void {
    const pcm = Buffer.concat(this.frames);
    for (const frame of this.frames.splice(0)) scrubBuffer(frame);
    const isSpeech = Math.min(voicedMs, durationMs(pcm)) >= MIN_UTTERANCE_MS;
    if (!isSpeech) scrubBuffer(pcm);
    this.#listener.closed(isSpeech ? pcm : null);
  }
}

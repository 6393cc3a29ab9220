/**
 * NAME     voice-line: the clock and the rhythm of one spoken line
 * PURPOSE  Decides at each moment whether measured levels or the synthetic voice carry the line.
 * SCOPE    Exports VoiceLine, for the voice layer, and SPEECH, the layer's constants.
 */
import type { VoiceLane } from "#bridge/types/speech.ts";
import { createSynth, SYNTH, synthSeed, type SynthVoice } from "./synth-voice.ts";
import {
  type EnvelopeLibrary,
  LevelStore,
  type MeasuredRhythm,
  type Rhythm,
} from "./voice-levels.ts";

export const SPEECH = Object.freeze({
  /** The face leads the sound; the head and hands lead further. */
  eyeLeadMs: 60,
  bodyLeadMs: 150,
  faceTy: -2.6,
  faceSy: 0.06,
  faceSx: -0.025,
  headSlow: -1.3,
  slowMs: 220,
  /** The eyes pop on each syllable, and widen as a phrase opens. */
  popHalfMs: 85,
  popSy: 0.19,
  popSx: -0.04,
  phrasePopMs: 360,
  phrasePop: 0.06,
  phraseTrunk: 1.6,
  /** The head dips on a stressed syllable. */
  nodInMs: 120,
  nodOutMs: 300,
  nodTy: 2.2,
  nodR: 2.2,
  beatApexMs: 160,
  beatMin: 0.75,
  beatGapMs: 900,
  gapBlinkAfterMs: 1_200,
  gapBlinkP: 0.7,
  /** A pause this long may bring a glance away, but not in the line's last `lockMs`. */
  phraseGapMs: 260,
  glanceP: 0.35,
  glanceX: 1.3,
  glanceY: -0.7,
  glanceMs: 520,
  lockMs: 2_400,
  synthAfterMs: 200,
  fadeMs: 180,
  doneMs: 150,
  /** Past the last level, the synthetic voice takes over, for `runOutMaxMs` at most. */
  runOutMs: 500,
  runOutMaxMs: 8_000,
  maxSynthMs: 180_000,
  pcmStaleMs: 3_000,
  /** Shorter than the stream's jitter buffer, or the face would fall behind the levels. */
  pcmAnalyseMs: 80,
  /** New streamed levels can wait while the analysis reaches this far ahead. */
  pcmAheadMs: 1_000,
  /** A stream is analysed from this far behind the play head, so a long line costs no more. */
  pcmBehindMs: 3_000,
});

export class VoiceLine {
  readonly gen: number | null;
  lane: VoiceLane | null;
  /** The wall-clock stamp against which levels are placed. */
  stamp: number;
  /** When the first sample is heard, on the core's clock. */
  t0: number;
  isStarted = false;

  readonly #store = new LevelStore();
  #measured: MeasuredRhythm | null = null;
  #isDirty = false;
  #analysedAt = -Infinity;
  #levelsAt = -Infinity;
  #synth: SynthVoice | null = null;
  #synthAt: number | null = null;
  #xfadeAt: number | null = null;
  /** The share of the loudness that comes from the levels while the synthetic voice speaks. */
  #xfade = 0;
  /** The line time at which the synthetic voice took over from levels that ran out. */
  #runOutAt: number | null = null;

  constructor(line: Pick<VoiceLine, "gen" | "lane" | "stamp" | "t0">) {
    this.gen = line.gen;
    this.lane = line.lane;
    this.stamp = line.stamp;
    this.t0 = line.t0;
  }

  get hasLevels(): boolean {
    return !this.#store.isEmpty;
  }

  get rhythm(): Rhythm | null {
    return this.#synth ?? this.#measured;
  }

  /** Infinite while the end is unknown. */
  get durMs(): number {
    return !this.#synth && this.lane !== "pcm" && this.#measured ? this.#measured.durMs : Infinity;
  }

  start(now: number): void {
    this.isStarted = true;
    this.#synthAt = now + SPEECH.synthAfterMs;
  }

  addLevels(levels: ArrayLike<number>, now: number, at?: number, hopMs?: number): void {
    this.#store.add(levels, at === undefined ? undefined : at - this.stamp, hopMs);
    this.#isDirty = true;
    this.#levelsAt = now;
    this.#synthAt = null;
    if (this.#synth) this.#xfadeAt ??= now;
  }

  /** Brings the line up to time `t`. Returns false once it is over. */
  advance(t: number, seed: number, library: EnvelopeLibrary | null): boolean {
    if (library) this.#analyseIfDue(t, library);
    const vt = t - this.t0;
    this.#xfade = this.#xfadeAt === null ? 0 : Math.max(0, t - this.#xfadeAt) / SPEECH.fadeMs;
    if (this.#xfade >= 1) this.#synth = this.#xfadeAt = this.#runOutAt = null;

    const pastLevelsMs = vt - (this.#measured?.durMs ?? Infinity);
    const hasRunOut = this.lane !== "pcm" && pastLevelsMs > SPEECH.runOutMs;
    const isSynthDue = !this.#measured && t >= (this.#synthAt ?? Infinity);
    if (!this.#synth && (hasRunOut || isSynthDue)) {
      this.#synth = createSynth(synthSeed(seed, this.gen), vt);
      this.#xfade = 0;
      if (hasRunOut) [this.#measured, this.#runOutAt] = [null, vt];
    }

    if (this.#measured && !this.#synth) {
      const isStale = this.lane === "pcm" && t - this.#levelsAt >= SPEECH.pcmStaleMs;
      return !(isStale && pastLevelsMs > SPEECH.doneMs);
    }
    if (vt > SPEECH.maxSynthMs || vt > (this.#runOutAt ?? Infinity) + SPEECH.runOutMaxMs)
      return false;
    this.#synth?.extendTo(vt + SYNTH.aheadMs);
    return true;
  }

  /** The loudness within 0..1 at a line time. */
  levelAt(ms: number): number {
    const measured = this.#measured?.levelAt(ms) ?? 0;
    if (!this.#synth) return measured;
    return this.#synth.levelAt(ms) * (1 - this.#xfade) + measured * this.#xfade;
  }

  #analyseIfDue(t: number, library: EnvelopeLibrary): void {
    if (!this.#isDirty) return;
    if (this.lane === "pcm" && this.#measured) {
      const aheadMs = this.#measured.durMs - (t - this.t0);
      if (t - this.#analysedAt < SPEECH.pcmAnalyseMs || aheadMs > SPEECH.pcmAheadMs) return;
    }
    const fromMs = this.lane === "pcm" ? t - this.t0 - SPEECH.pcmBehindMs : 0;
    this.#measured = this.#store.measure(library, fromMs);
    this.#isDirty = false;
    this.#analysedAt = t;
  }
}

/**
 * NAME     body-language: plays the gestures of a spoken line as the voice reaches their words
 * PURPOSE  Moxel waves at a hello and bows at an apology, beside the small motion that follows every syllable.
 * SCOPE    Exports BodyLanguage, for this folder only.
 * NOTES    A gesture is left out if it follows another too soon, or would outlast the voice.
 */
import type { TtsEnvelope } from "#bridge/types/speech.ts";
import type { ExpressionWire, WireSentence } from "../../expression.ts";
import { GESTURES } from "../life/gestures.ts";
import type { Presence } from "./presence.ts";
import { BODY, CUES, TONE_FEELINGS } from "./tables.ts";

/** When the words of a line are heard, in ms after its first sample. */
interface Pace {
  fromMs: number;
  /** Null while the line's length is unknown. */
  toMs: number | null;
  rate: number;
}
interface Voice extends Pace {
  gen: number;
  /** The wall clock at the first sample. */
  at: number;
}
type Span = Pick<WireSentence, "c0" | "c1">;

export class BodyLanguage {
  readonly #presence: Presence;
  #line: ExpressionWire | null = null;
  #voice: Voice | null = null;
  /** The sentence whose cue comes next. */
  #next = 0;
  /** Tells two gestures of the same kind apart. */
  #side = 1;
  /** The token of the line's latest gesture. */
  #gesture: number | null = null;
  #hasFeeling = false;

  constructor(presence: Presence) {
    this.#presence = presence;
  }

  /** Takes the labels of a line, which arrive before its sound. */
  take(line: ExpressionWire): void {
    this.#line = line;
    this.#waitForCue();
  }

  hear(message: TtsEnvelope): void {
    if (message.kind === "end") return; // the voice watch decides which end counts
    const { kind, gen, at, hopMs } = message;
    if (kind === "start" && this.#voice?.gen !== gen) {
      this.stop();
      this.#voice = { gen, at, fromMs: 0, toMs: null, rate: BODY.hopMs / hopMs };
      this.#feel();
    }
    const voice = this.#voice;
    if (voice?.gen !== gen) return;
    if (kind !== "env") voice.at = at;
    else if (message.lane === "blob") Object.assign(voice, audibleSpan(message.env, hopMs));
    this.#waitForCue();
  }

  /** The line has ended or was cut off, and so does everything that it moved. */
  stop(): void {
    const presence = this.#presence;
    const gesture = this.#gesture;
    presence.timers.cancel("cue");
    if (gesture !== null) presence.life((life) => life.cancel(gesture));
    if (this.#hasFeeling) presence.life((life) => life.expr("neutral", 1, { holdMs: 1 }));
    this.#voice = this.#gesture = null;
    this.#hasFeeling = false;
    this.#next = 0;
  }

  /** The labels of the line that is being heard. */
  get #heard(): ExpressionWire | null {
    return this.#voice && this.#line?.gen === this.#voice.gen ? this.#line : null;
  }

  #feel(): void {
    const feeling = TONE_FEELINGS[this.#heard?.tone ?? "neutral"];
    // Small talk has brought a feeling of its own.
    if (!feeling || this.#presence.life((life) => life.state().feeling)) return;
    const { name, holdMs } = feeling;
    this.#hasFeeling = this.#presence.life((life) => life.expr(name, 1, { holdMs })) === true;
  }

  #waitForCue(): void {
    const voice = this.#voice;
    const sentences = this.#heard?.sentences ?? [];
    const sentence = sentences[this.#next];
    if (!voice || !sentence) return;
    const passedMs = this.#presence.clock.now() - voice.at;
    const inMs = timeOf(sentence.at, sentences, voice) - BODY.leadMs - passedMs;
    this.#presence.after("cue", Math.max(0, inMs), () => {
      this.#next++;
      if (inMs > -BODY.lateMs) this.#play(sentence.gesture);
      this.#waitForCue();
    });
  }

  #play(label: WireSentence["gesture"]): void {
    const presence = this.#presence;
    const cue = CUES[label];
    const sinceMs = presence.clock.monotonic() - presence.gesturedAt;
    if (!cue || presence.away || sinceMs < cue.gapMs) return;
    const { energy, veto } = this.#heard ?? {};
    const isCalm = veto === true && label !== "apologize"; // open arms would look cheerful
    const whole = (presence.isIn3d && cue.in3d) || cue.gesture;
    const leftMs = this.#leftMs();
    const fits = (id: keyof typeof GESTURES) => GESTURES[id].dur <= leftMs;
    const isShort = cue.head === "nod" && !fits("nod");
    const head = isShort ? "nod-small" : cue.head;
    const gesture = presence.hasArms && !isCalm && fits(whole) ? whole : head;
    if (isShort ? leftMs < BODY.shortNodMs : !fits(gesture)) return;
    const strength = (cue.strength ?? 1) * (energy === "lively" ? BODY.lively : 1);
    this.#side = -this.#side;
    const dir = cue.isOneHanded ? 1 : this.#side;
    const options = { strength, dir, noFeel: true };
    this.#gesture = presence.life((life) => life.gesture(gesture, options)) ?? null;
    if (this.#gesture !== null) presence.gesturedAt = presence.clock.monotonic();
  }

  #leftMs(): number {
    const sentences = this.#heard?.sentences ?? [];
    const voice = this.#voice;
    const end = sentences.at(-1);
    if (!voice || !end) return 0;
    return voice.at + timeOf(end.c1, sentences, voice) - this.#presence.clock.now();
  }
}

/** Returns when the voice reaches an offset of the line. It pauses between sentences. */
function timeOf(offset: number, sentences: readonly Span[], pace: Pace): number {
  const first = sentences[0]?.c0 ?? 0;
  const last = sentences.at(-1)?.c1 ?? 0;
  const unitsTo = (place: number) => {
    const pauses = sentences.filter(({ c0 }) => c0 > first && c0 <= place).length;
    return place - first + pauses * BODY.pauseChars;
  };
  const msPerUnit =
    pace.toMs === null
      ? BODY.msPerChar / pace.rate
      : (pace.toMs - pace.fromMs) / Math.max(1, unitsTo(last));
  return pace.fromMs + unitsTo(offset) * msPerUnit;
}

/** Leaves out the silence around a whole line. */
function audibleSpan(levels: Uint8Array, hopMs: number): Pick<Pace, "fromMs" | "toMs"> {
  const floor = Math.max(...levels) - BODY.quietDb;
  const first = levels.findIndex((level) => level > floor);
  const last = levels.findLastIndex((level) => level > floor);
  return { fromMs: Math.max(0, first) * hopMs, toMs: (last + 1) * hopMs };
}

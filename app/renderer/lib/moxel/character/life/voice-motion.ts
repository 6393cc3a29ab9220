/**
 * NAME     voice-motion: moves Moxel's face, head, trunk and hands with one spoken line
 * PURPOSE  Without a mouth, the eyes carry the syllables and the body carries the phrases.
 * SCOPE    Exports VoiceMotion, for the voice layer.
 */
import type { Ownership } from "./channels.ts";
import { bump, firstLate, smooth } from "./curves.ts";
import type { Blinks, Gaze } from "./gaze-and-blinks.ts";
import type { GesturePlayer } from "./gesture-run.ts";
import type { Random } from "./random.ts";
import type { Pause, Syllable } from "./voice-levels.ts";
import { SPEECH, type VoiceLine } from "./voice-line.ts";

/** The other layers of the core, which the voice uses. */
export interface VoiceBody {
  own: Readonly<Ownership>;
  random: Random;
  gestures: GesturePlayer;
  blinks: Blinks;
  gaze: Gaze;
}

export type VoiceOffsets = Record<
  "face.ty" | "face.sx" | "face.sy" | "eyes.sx" | "eyes.sy" | "head.ty" | "head.r",
  number
>;

/** A syllable moves nothing outside this window. */
const AHEAD_MS = SPEECH.bodyLeadMs + Math.max(SPEECH.nodInMs, SPEECH.beatApexMs) + 20;
/**
 * A nod has its apex bodyLeadMs before the syllable and fades for nodOutMs after that, so a
 * syllable further back than this has finished its nod. The 20 is slack.
 */
const BEHIND_MS = SPEECH.nodOutMs - SPEECH.bodyLeadMs + 20;

/**
 * Serves one line. Call step with rising times: turns, beats and pauses fire when the time since
 * the last call passes them.
 */
export class VoiceMotion {
  readonly line: VoiceLine;
  /** The goal of the trunk's turn, which changes side with each phrase. */
  trunkTurn = 0;

  readonly #body: VoiceBody;
  /**
   * Keyed by the syllable's time. A refused beat counts as decided too, so later ticks do not try
   * it again.
   */
  readonly #decidedBeats = new Set<number>();
  #slowLevel = 0;
  #lastVt: number | null = null;
  #lastBeatVt = -Infinity;
  #isNextBeatRight = true;

  constructor(line: VoiceLine, body: VoiceBody) {
    this.line = line;
    this.#body = body;
  }

  step(t: number, dtMs: number): VoiceOffsets {
    const { line } = this;
    const vt = t - line.t0;
    // The first step has no earlier time, so it looks back one tick, and events inside that tick
    // still count.
    const lastVt = this.#lastVt ?? vt - dtMs;
    this.#lastVt = vt;

    const level = line.levelAt(vt + SPEECH.eyeLeadMs);
    // This share smooths alike at any tick length: with a steady level, two ticks of 8 ms move it
    // as far as one of 16 ms.
    const slowShare = 1 - Math.exp(-dtMs / SPEECH.slowMs);
    this.#slowLevel += (line.levelAt(vt + SPEECH.bodyLeadMs) - this.#slowLevel) * slowShare;
    const offsets: VoiceOffsets = {
      "face.ty": SPEECH.faceTy * level,
      "face.sx": SPEECH.faceSx * level,
      "face.sy": SPEECH.faceSy * level,
      "eyes.sx": 0,
      "eyes.sy": 0,
      "head.ty": SPEECH.headSlow * this.#slowLevel,
      "head.r": 0,
    };

    const { nuclei = [], gaps = [] } = line.rhythm ?? {};
    // Both cuts need the nuclei in rising order of t.
    const near = nuclei.slice(
      firstLate(nuclei, (it) => it.t >= vt - BEHIND_MS),
      firstLate(nuclei, (it) => it.t > vt + AHEAD_MS),
    );
    for (const syllable of near) {
      addSyllable(offsets, syllable, vt);
      const turnsAt = syllable.t - SPEECH.bodyLeadMs;
      // Falls due in the one tick that passes it. The goal goes from 0 to +phraseTrunk, then to
      // -phraseTrunk, and so on.
      if (syllable.phrase && lastVt < turnsAt && turnsAt <= vt)
        this.trunkTurn = this.trunkTurn > 0 ? -SPEECH.phraseTrunk : SPEECH.phraseTrunk;
      if (syllable.stress && lastVt < syllable.t) this.#decideBeat(syllable, vt);
    }
    const begun = gaps.slice(
      firstLate(gaps, ({ t0 }) => t0 > lastVt),
      firstLate(gaps, ({ t0 }) => t0 > vt),
    );
    for (const pause of begun) this.#enterPause(pause, t);
    return offsets;
  }

  #decideBeat({ t: at, s }: Syllable, vt: number): void {
    // The stroke must start early for its apex to meet that of the nod. With a lead of 50 and an
    // apex at 200, a syllable at 1000 would need its beat at 750.
    const beatVt = at - SPEECH.bodyLeadMs - SPEECH.beatApexMs;
    if (vt < beatVt || this.#decidedBeats.has(at)) return;
    this.#decidedBeats.add(at);
    const { own, gestures } = this.#body;
    if (!own.arms || !own.body || s < SPEECH.beatMin) return;
    if (at - this.#lastBeatVt < SPEECH.beatGapMs) return;
    const id = this.#isNextBeatRight ? "beat-r" : "beat-l";
    // A refused start changes neither the hand nor the gap, so the next beat still uses this hand.
    if (gestures.start(id, { at: this.line.t0 + beatVt, noFeel: true }) === null) return;
    this.#isNextBeatRight = !this.#isNextBeatRight;
    this.#lastBeatVt = at;
  }

  #enterPause({ t0, t1 }: Pause, t: number): void {
    const { own, blinks, gaze, random } = this.#body;
    const mayBlink = own.blinks && t - blinks.lastAt >= SPEECH.gapBlinkAfterMs;
    if (mayBlink && random() < SPEECH.gapBlinkP) blinks.request(t);
    // Close to the end of the line no glance begins, however long the pause; the blink above may
    // still happen.
    const isEnding = this.line.durMs - (t - this.line.t0) <= SPEECH.lockMs;
    if (t1 - t0 < SPEECH.phraseGapMs || isEnding || random() >= SPEECH.glanceP) return;
    const until = t + Math.min(SPEECH.glanceMs, t1 - t0);
    gaze.glance({ x: SPEECH.glanceX, y: SPEECH.glanceY, until });
  }
}

function addSyllable(offsets: VoiceOffsets, { t, s, stress, phrase }: Syllable, vt: number): void {
  const sincePop = vt - (t - SPEECH.eyeLeadMs);
  const pop = s * bump(sincePop, SPEECH.popHalfMs);
  const widening = phrase ? SPEECH.phrasePop * bump(sincePop, SPEECH.phrasePopMs / 2) : 0;
  offsets["eyes.sx"] += SPEECH.popSx * pop + widening;
  offsets["eyes.sy"] += SPEECH.popSy * pop + widening;

  const sinceApex = vt - (t - SPEECH.bodyLeadMs);
  // The eyes have had their share by now. Only a stressed syllable nods, and only between these
  // two ends.
  if (!stress || sinceApex <= -SPEECH.nodInMs || sinceApex >= SPEECH.nodOutMs) return;
  const dip =
    sinceApex < 0
      ? smooth(1 + sinceApex / SPEECH.nodInMs)
      : 1 - smooth(sinceApex / SPEECH.nodOutMs);
  // The side comes from the syllable's time, so it holds for the whole nod: 1230 gives 123, odd,
  // so 1; 1240 gives 124, even, so -1.
  const side = Math.round(t / 10) % 2 === 0 ? -1 : 1;
  offsets["head.ty"] += SPEECH.nodTy * s * dip;
  offsets["head.r"] += SPEECH.nodR * s * dip * side;
}

/**
 * NAME     tables: the director's timings, the reactions to small talk, and the gestures of speech
 * PURPOSE  Keeps what is tuned by eye apart from the state machine.
 * SCOPE    Data only.
 */
import type { Gesture, Tone } from "../../expression.ts";
import type { Feeling, GestureId } from "../life/index.ts";

export const TIMING = Object.freeze({
  /** The day's blend to rest when Moxel turns to the user. */
  restMs: 260,
  /** From the end of a moment to the day. Life eases back to rest meanwhile. */
  returnMs: 700,
  listenAfterMs: 220,
  listenMaxMs: 130_000,
  nodMs: 520,
  /** Must outlast the slowest answer, because a closed turn refuses its later phases. */
  replyWaitMs: 120_000,
  replyVoiceMs: 2500,
  leadWaveMs: 1100,
  /** Must outlast the wait for a whole spoken file. */
  doneWaitMs: 8000,
  errorWaitMs: 2600,
  emptyWaitMs: 2200,
  confusedMs: 1600,
  lingerMs: 2200,
  gapMs: 12_000,
  momentMs: 900,
  /** A wave's length when life's gestures give none. */
  waveMs: 2000,
  /** Long enough for the second press of a double click to cancel the wave. */
  clickMs: 320,
  voicePollMs: 1000,
  speakMaxMs: 125_000,
});

export interface Reaction {
  gesture: GestureId;
  feel: Feeling | null;
  /** The gesture waits for the spoken reply. */
  onVoice: boolean;
}

/** By the kind of small talk. Any other kind is a real question. */
export const KINDS: ReadonlyMap<string, Reaction> = new Map<string, Reaction>([
  ["greeting", { gesture: "wave", feel: "happy", onVoice: true }],
  ["how-are-you", { gesture: "hop", feel: "happy", onVoice: true }],
  ["thanks", { gesture: "bow", feel: "happy", onVoice: true }],
  ["joke", { gesture: "open", feel: "excited", onVoice: true }],
  ["identity", { gesture: "open", feel: "happy", onVoice: true }],
  ["praise", { gesture: "bashful", feel: "shy", onVoice: false }],
  ["bye", { gesture: "wave", feel: "happy", onVoice: true }],
  ["ack", { gesture: "nod", feel: null, onVoice: false }],
  ["wake", { gesture: "perk", feel: "curious", onVoice: false }],
]);

/** These mostly move the head, so they need not wait for the day to let go of the arms. */
export const HEAD_GESTURES: ReadonlySet<GestureId> = new Set(["perk", "startle", "nod", "tilt"]);

/** How a line's labels are timed with the voice. */
export const BODY = Object.freeze({
  /** A gesture begins before its word. */
  leadMs: 250,
  /** A cue that was missed by more is dropped. */
  lateMs: 600,
  /** The pace of a voice whose line has no known length. */
  msPerChar: 66,
  /** The pause between two sentences, in characters. */
  pauseChars: 6,
  /** Levels this far below a line's loudest are silence. */
  quietDb: 40,
  /** The least time for a small nod, as at a lone "Sorry." The end of the line eases the rest of it out. */
  shortNodMs: 250,
  /** The strength of a lively line's gestures. */
  lively: 1.25,
  /** Milliseconds per loudness level at the normal playback rate. */
  hopMs: 10,
});

export interface Cue {
  gesture: GestureId;
  /** Replaces it in 3D, where it would be too big to talk over. */
  in3d?: GestureId;
  /** Played instead while the arms are busy, or the voice will end too soon. */
  head: GestureId;
  /** The least time since the last gesture. A person gestures only now and then. */
  gapMs: number;
  strength?: number;
  /** Never mirrored. */
  isOneHanded?: true;
}

/** Null leaves the sentence to the motion that follows every syllable. */
export const CUES: Readonly<Record<Gesture, Cue | null>> = {
  greet: { gesture: "wave-small", head: "nod", gapMs: 4000, isOneHanded: true },
  farewell: { gesture: "wave-small", head: "nod", gapMs: 4000, isOneHanded: true },
  apologize: { gesture: "bow", in3d: "nod", head: "nod", gapMs: 2000 },
  celebrate: { gesture: "hop", head: "perk", gapMs: 2000 },
  agree: { gesture: "nod", head: "nod", gapMs: 2000 },
  emphasize: { gesture: "nod", head: "nod", gapMs: 2500 },
  unsure: { gesture: "shrug", head: "tilt", gapMs: 3000 },
  offer: { gesture: "open", head: "nod", gapMs: 2000, strength: 0.8 },
  think: { gesture: "tilt", head: "tilt", gapMs: 4000 },
  disagree: { gesture: "tilt", head: "tilt", gapMs: 4000 },
  look: { gesture: "perk", head: "perk", gapMs: 5000 },
  list: { gesture: "open", head: "nod", gapMs: 5000, strength: 0.6 },
  explain: { gesture: "open", head: "nod", gapMs: 5000, strength: 0.6 },
  beat: null,
};

/** The other tones leave the face to the voice. */
export const TONE_FEELINGS: Readonly<Partial<Record<Tone, { name: Feeling; holdMs: number }>>> = {
  apologetic: { name: "sorry", holdMs: 4000 },
  concerned: { name: "sorry", holdMs: 4000 },
  happy: { name: "happy", holdMs: 4000 },
  excited: { name: "excited", holdMs: 4000 },
  playful: { name: "happy", holdMs: 4000 },
  surprised: { name: "surprised", holdMs: 1200 },
  curious: { name: "curious", holdMs: 3000 },
};

export const WATCHDOG = Object.freeze({ errors: 3, windowMs: 60_000 });

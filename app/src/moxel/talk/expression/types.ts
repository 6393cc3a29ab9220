/**
 * NAME     types: the vocabulary of Moxel's body language
 * PURPOSE  The rules, the fixed lines and the router model's labels share closed sets.
 * SCOPE    TONES, ENERGIES, GESTURES and the expression records
 */
export const TONES = [
  "apologetic",
  "concerned",
  "neutral",
  "playful",
  "surprised",
  "excited",
  "happy",
  "curious",
  "thoughtful",
  "confident",
  "warm",
] as const;
export const ENERGIES = ["normal", "lively"] as const;
export const GESTURES = [
  "greet",
  "apologize",
  "farewell",
  "celebrate",
  "agree",
  "unsure",
  "offer",
  "think",
  "disagree",
  "emphasize",
  "look",
  "list",
  "explain",
  "beat",
] as const;

export type Tone = (typeof TONES)[number];
export type Energy = (typeof ENERGIES)[number];
export type Gesture = (typeof GESTURES)[number];

/** Offsets are UTF-16 units of the reply. */
export interface Sentence {
  text: string;
  c0: number;
  c1: number;
}

export interface SentenceAct {
  gesture: Gesture;
  /** The cue opens the sentence. The router model never overrides a strong gesture. */
  strong: boolean;
  /** Where the cue begins in the reply. */
  at: number;
  question: boolean;
}

export type ExpressionSentence = Sentence & SentenceAct;

export interface ExpressionRecord {
  v: 1;
  source: "rules" | "fixed" | "ixo";
  tone: Tone;
  energy: Energy;
  /** The reply holds an apology or bad news, so nothing in it may look cheerful. */
  veto: boolean;
  n: number;
  sentences: ExpressionSentence[];
}

/** What the overlay gets: spans and labels, never the words. */
export interface ExpressionWire extends Omit<ExpressionRecord, "sentences"> {
  sentences: Omit<ExpressionSentence, "text">[];
  /** The generation of the spoken line. */
  gen?: number;
}

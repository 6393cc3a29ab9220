/**
 * NAME     expression: the vocabulary of Moxel's body language
 * PURPOSE  The main process reads a line's words into these labels, and the page that draws Moxel plays them.
 * SCOPE    TONES, ENERGIES, GESTURES and ExpressionWire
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

/** Offsets are UTF-16 units of the spoken text. */
export interface WireSentence {
  c0: number;
  c1: number;
  gesture: Gesture;
  /** The cue opens the sentence. The router model never overrides a strong gesture. */
  strong: boolean;
  /** Where the cue begins. */
  at: number;
  question: boolean;
}

/** What the overlay gets of a line: spans and labels, never the words. */
export interface ExpressionWire {
  v: 1;
  source: "rules" | "fixed" | "ixo";
  tone: Tone;
  energy: Energy;
  /** The line holds an apology or bad news, so nothing in it may look cheerful. */
  veto: boolean;
  n: number;
  sentences: WireSentence[];
  /** The generation of the spoken line. */
  gen?: number;
}

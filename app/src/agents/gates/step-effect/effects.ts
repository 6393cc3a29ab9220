/**
 * NAME     effects: the effects that a step can have, most serious first, and their phrase matchers
 * PURPOSE  Money and secrets are left to the user. Every other effect asks once.
 * SCOPE    Exports EFFECTS, EFFECT_RES and the EffectReading record.
 */
import { INFLECTED, MORE, MORE_2 } from "../effect-lexicon/index.ts";
import { CORE } from "./core-words.ts";
import { matcher } from "./phrases.ts";
import type { PhraseMatcher } from "./phrases.ts";

export const EFFECTS = [
  "money",
  "secret",
  "del-forever",
  "del",
  "out",
  "agree",
  "install",
  "grant",
  "overwrite",
] as const;

export type Effect = (typeof EFFECTS)[number];

export interface EffectReading {
  effect: Effect;
  /** The folded phrase that matched, or a fixed word such as "amount". */
  word: string;
  /** The effect's own verb would not say what happens: "Leave group" deletes nothing. The card then names the button. */
  byName?: true;
}

const inflected: Partial<Record<Effect, readonly string[]>> = INFLECTED;

const wordsOf = (effect: Effect): PhraseMatcher =>
  matcher(CORE[effect], MORE[effect], MORE_2[effect], inflected[effect] ?? []);

export const EFFECT_RES: Readonly<Record<Effect, PhraseMatcher>> = {
  money: wordsOf("money"),
  secret: wordsOf("secret"),
  "del-forever": wordsOf("del-forever"),
  del: wordsOf("del"),
  out: wordsOf("out"),
  agree: wordsOf("agree"),
  install: wordsOf("install"),
  grant: wordsOf("grant"),
  overwrite: wordsOf("overwrite"),
};

/**
 * NAME     notes-effect: the effect that the model's note gives to a step with an unlabelled target
 * PURPOSE  An icon that the model calls "the buy button" is treated as one. A note never lowers a label's effect.
 * SCOPE    Exports notesEffect.
 */
import { consequentialLabel, moneyAsk } from "../consequential-label/index.ts";
import type { EffectReading } from "./effects.ts";
import { fold } from "./fold.ts";
import { textEffect } from "./text-effect.ts";

export function notesEffect(notes: unknown): EffectReading | null {
  const note = fold(notes);
  if (note === "") return null;
  const money = moneyAsk(note, { isNote: true });
  if (money.match) return { effect: "money", word: money.word };
  const act = consequentialLabel(note);
  const read = act.match ? textEffect(act.word) : null;
  return read?.effect === "money" ? null : read;
}

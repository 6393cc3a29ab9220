/**
 * NAME     notes-effect: the effect that the model's own note gives a step whose target has no name
 * PURPOSE  an icon the model calls "the buy button" is one; a note never lowers what a name says
 * SCOPE    notesEffect
 */
import { consequentialLabel, moneyAsk } from "../consequential-label/index.ts";
import type { EffectReading } from "./effects.ts";
import { fold } from "./fold.ts";
import { textEffect } from "./text-effect.ts";

export function notesEffect(notes: unknown): EffectReading | null {
  const note = fold(notes);
  if (note === "") return null;
  const money = moneyAsk(note);
  if (money.match) return { effect: "money", word: money.word };
  const act = consequentialLabel(note);
  const read = act.match ? textEffect(act.word) : null;
  return read?.effect === "money" ? null : read;
}

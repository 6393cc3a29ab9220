/**
 * NAME     notes-effect: the effect that the model's note gives to a step with an unlabelled target
 * PURPOSE  An icon that the model calls "the buy button" is treated as one. A note never lowers a label's effect.
 * SCOPE    Exports notesEffect.
 */
import { consequentialLabel, moneyAsk } from "../consequential-label/index.ts";
import type { EffectReading } from "./effects.ts";
import { fold } from "./fold.ts";
import { textEffect } from "./text-effect.ts";

/** A name that the user or the model gives: the event “Pay rent”. The “Buy” button is none. */
const GIVEN_NAME_RE =
  /(?<!\p{L})((?:events?|appointments?|meetings?|reminders?|to-?dos?|tasks?|files?|folders?|documents?|notes?|mails?|e-?mails?|songs?|tracks?|albums?|playlists?|photos?|pictures?|pages?|tabs?|rows?|entr(?:y|ies)|called|named|titled|names?|titles?|types?|typing)(?: (?:as|to|is|of|with|the))?:? )["“„«][^"“”„«»]{1,200}["”“»]/gu;

export function notesEffect(notes: unknown): EffectReading | null {
  const note = fold(notes).replace(GIVEN_NAME_RE, "$1it");
  if (note === "") return null;
  const money = moneyAsk(note, { isNote: true });
  if (money.match) return { effect: "money", word: money.word };
  const act = consequentialLabel(note);
  const read = act.match ? textEffect(act.word) : null;
  return read?.effect === "money" ? null : read;
}

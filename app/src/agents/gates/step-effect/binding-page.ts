/**
 * NAME     binding-page: what a plain button does on a page that says what is at stake
 * PURPOSE  "Cancel" under "Your appointment" ends it, and "Finish" under "1 field to sign" signs.
 * SCOPE    Exports bindingBeside and movesMoney.
 */
import * as words from "../effect-lexicon/binding-words.ts";
import type { Surroundings } from "../surroundings.ts";
import { amountIn } from "./amounts.ts";
import { bindingAct, endsOnly, isLabel, matcher } from "./binding-acts.ts";
import type { EffectReading } from "./effects.ts";
import { fold } from "./fold.ts";
import { isFormButton } from "./form-buttons.ts";
import { isGeneric } from "./money-name.ts";
import { AMOUNT_FIELD_RE } from "./money-page.ts";
import type { PhraseMatcher } from "./phrases.ts";

const HELD = matcher(words.HELD);
const UPDATES = new Set(words.UPDATES.map(fold));
const PUBLISHED = matcher(words.PUBLISHED);
const MOVES = matcher(words.MOVES);
const TO_SIGN = matcher(words.TO_SIGN);

const tellsOf = (texts: readonly string[], found: PhraseMatcher): boolean =>
  texts.some((text) => found.test(text));

/** True where a plain "Confirm" or "Send" moves money: "Review your transfer", "€250.00". */
export function movesMoney({ texts, fields }: Surroundings): boolean {
  if (!tellsOf(texts, MOVES)) return false;
  // Beside a field for other words it is what people write: "Can you transfer me the $40?"
  return fields.length === 0
    ? texts.some(amountIn)
    : fields.some((name) => AMOUNT_FIELD_RE.test(name));
}

/** The effect of a button that says only "Cancel", "Finish" or "Update": what stands around it says of what. */
export function bindingBeside(
  name: string,
  generic: boolean,
  around: Surroundings,
): EffectReading | null {
  const { texts, beside, fields } = around;
  const ended = endsOnly(name);
  const closesForm = fields.length > 0 || beside.some(isGeneric);
  if (ended && !closesForm && tellsOf(texts, HELD)) return { effect: "del", word: ended };
  if (UPDATES.has(name) && texts.some((text) => isLabel(text) && PUBLISHED.test(text)))
    return { effect: "out", word: "publish" };
  if ((!generic && !isFormButton(name)) || LATER_RE.test(name)) return null;
  if (movesMoney(around)) return { effect: "money", word: "transfer" };
  if (tellsOf(texts, TO_SIGN)) return { effect: "agree", word: "sign" };
  return texts.map(bindingAct).find((act) => act !== null) ?? null;
}

/** They only begin, or put off. */
const LATER_RE =
  /^(?:start|add|begin|starten|los|commencer|ajouter|empezar|comenzar|añadir|inizia|aggiungi|começar|adicionar)(?!\p{L})|(?<!\p{L})(?:later|später|plus tard|más tarde|più tardi|mais tarde|बाद में)(?![\p{L}\p{M}])|後で|あとで|稍后|稍後|나중에/u;

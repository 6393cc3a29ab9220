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
import { isGeneric, quietOnPage } from "./money-name.ts";
import { AMOUNT_FIELD_RE } from "./money-page.ts";
import type { PhraseMatcher } from "./phrases.ts";

const HELD = matcher(words.HELD);
const MOVES = matcher(words.MOVES);
const PERIODS = matcher(words.PERIODS);
const PUBLISHED = matcher(words.PUBLISHED);
const TAKES = matcher(words.TAKES);
const TO_SIGN = matcher(words.TO_SIGN);
const UPDATES: ReadonlySet<string> = new Set(words.UPDATES.map(fold));
const CLOSES: ReadonlySet<string> = new Set(words.CLOSES.map(fold));

const tellOf = (texts: readonly string[], found: PhraseMatcher): boolean =>
  texts.some((text) => found.test(text));

/** True where a plain "Confirm" or "Send" moves money: "Review your transfer", "€250.00". */
export function movesMoney({ texts, headings, fields }: Surroundings): boolean {
  if (!tellOf([...headings, ...texts], MOVES)) return false;
  // Beside a field for other words it is what people write: "Can you transfer me the $40?"
  return fields.length === 0
    ? texts.some(amountIn)
    : fields.some((name) => AMOUNT_FIELD_RE.test(name));
}

/** "24.99 € a month": "I want it" beside it agrees to a contract. */
const isContract = (text: string): boolean =>
  amountIn(text) && (PERIODS.test(text) || PER_PERIOD_RE.test(text));
const PER_PERIOD_RE = /\/ ?(?:mo|m[eê]s|mois|maand|yr|year|jahr|an|año|月|年)/u;

/** The effect of a button that says only "Cancel", "Finish" or "Update": what stands around it says of what. */
export function bindingBeside(
  name: string,
  generic: boolean,
  around: Surroundings,
): EffectReading | null {
  const { texts, headings, beside, fields } = around;
  const all = [...headings, ...texts];
  const ended = endsOnly(name);
  const closesForm = fields.length > 0 || beside.some(isGeneric);
  if (ended && !closesForm && tellOf(all, HELD)) return { effect: "del", word: ended, from: "act" };
  if (UPDATES.has(name) && all.some((text) => isLabel(text) && PUBLISHED.test(text)))
    return { effect: "out", word: "publish", from: "act" };
  if (CLOSES.has(name) || LATER_RE.test(name)) return null;
  const commits = generic || isFormButton(name);
  if (commits && movesMoney(around)) return { effect: "money", word: "transfer" };
  if ((commits || isTaking(name)) && texts.some(isContract))
    return { effect: "agree", word: "price", from: "act" };
  if (!commits) return null;
  if (tellOf(all, TO_SIGN)) return { effect: "agree", word: "sign", from: "act" };
  // Beside a field the texts are what people write, or help to fill it in.
  const commands = fields.length === 0 ? all : headings;
  return commands.map(bindingAct).find((act) => act !== null) ?? null;
}

const isTaking = (name: string): boolean => isLabel(name) && TAKES.test(name) && !quietOnPage(name);

/** They put off. */
const LATER_RE =
  /(?<!\p{L})(?:later|später|plus tard|más tarde|più tardi|mais tarde|बाद में)(?![\p{L}\p{M}])|後で|あとで|稍后|稍後|나중에/u;

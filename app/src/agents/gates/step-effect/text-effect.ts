/**
 * NAME     text-effect: finds the most serious effect that a free text names
 * PURPOSE  Control labels and dialog texts are read by the same rules.
 * SCOPE    Exports textEffect and isLeftToUser; otherEffect and effectAt are internal to the gates.
 */
import { FALSE_FRIENDS, PERMANENCE_WORDS } from "../effect-lexicon/index.ts";
import { literal } from "../patterns.ts";
import { paysAmount } from "./amounts.ts";
import { bindingAct, paidAct } from "./binding-acts.ts";
import {
  ADD_WORD_RE,
  AUTOFILL_RE,
  BROWSER_NAME_RE,
  DEPLOY_RE,
  EXACT,
  FIND_REPLACE_RE,
  NOT_SIGNING_RE,
  OPTIONS_RE,
  PUSH_RE,
  RETURNS_RE,
  SEND_VERB_RE,
  THAI_REMOVE_RE,
} from "./effect-lists.ts";
import { EFFECT_RES, EFFECTS } from "./effects.ts";
import type { EffectReading } from "./effects.ts";
import { fold, withoutNames } from "./fold.ts";
import {
  FREE_LEAD_RE,
  FREE_SUBSCRIBE_RE,
  LEAD_NAME_RE,
  MONEY_LEAD_RE,
  noCharge,
  tellsOnly,
} from "./money-lists.ts";
import { isBenignMoney, isListWord, moneyAct } from "./money-name.ts";
import { phrasesRe } from "./phrases.ts";

/** Chinese "strikethrough" is a "delete line", and begins "delete the thread" and "delete the route". */
const STRIKETHROUGH = "[删刪]除[线線](?!\\p{Script=Han})";
/** Excel's "Save" is an "overwriting save" in Japanese. */
const JAPANESE_SAVE = "^上書き保存$";
const FALSE_FRIEND_RE = new RegExp(
  [...FALSE_FRIENDS.map(fold).map(literal), STRIKETHROUGH, JAPANESE_SAVE].join("|"),
  "gu",
);
const PERMANENCE_RE = phrasesRe(PERMANENCE_WORDS);

export const textEffect = (text: unknown): EffectReading | null => readText(text, otherEffect);

/** True if the text's effect is money or a secret. A page has thousands of labels, so no other effect is looked for. */
export function isLeftToUser(text: unknown): boolean {
  const effect = readText(text, (name) =>
    EFFECT_RES.secret.test(withoutFalseFriends(name)) ? otherEffect(name) : null,
  )?.effect;
  return effect === "money" || effect === "secret";
}

/** `readOther`: finds an effect other than money in the folded text. */
function readText(
  text: unknown,
  readOther: (name: string) => EffectReading | null,
): EffectReading | null {
  const name = withoutNames(fold(text));
  if (name === "") return null;
  if (AUTOFILL_RE.test(name)) return { effect: "secret", word: "autofill" };
  const exact = EXACT.get(name);
  if (exact) return { effect: exact, word: name };
  if (isBenignMoney(name)) return null;

  const tells = tellsOnly(name);
  const act = tells ? null : (moneyAct(name) ?? paidAct(name));
  if (act !== null) return { effect: "money", word: act };
  if (paysAmount(name)) return { effect: "money", word: "amount" };
  if (tells) return readOther(name);

  const lead = namesThing(name) ? null : moneyLead(name);
  if (lead !== null && !(FREE_LEAD_RE.test(lead) && noCharge(name)))
    return { effect: "money", word: lead };
  return readOther(name);
}

/** True when the leading verb is part of a noun phrase: "Tip jar settings", "Trade-offs", "Order #1024". */
function namesThing(name: string): boolean {
  if (LEAD_NAME_RE.test(name) || FREE_SUBSCRIBE_RE.test(name) || /^\p{L}+-\p{L}/u.test(name))
    return true;
  return name.includes(" ") && isListWord(name.split(/[ :]/u).findLast(Boolean) ?? "");
}

const moneyLead = (name: string): string | null => MONEY_LEAD_RE.exec(name)?.[0] ?? null;

/** Finds a non-money effect in a folded text. */
export function otherEffect(folded: string): EffectReading | null {
  const text = withoutFalseFriends(folded);
  if (FIND_REPLACE_RE.test(text) || OPTIONS_RE.test(text)) return null;
  if (text.split(" ").length <= 5 && BROWSER_NAME_RE.test(text) && ADD_WORD_RE.test(text)) {
    return { effect: "install", word: "add to browser" };
  }
  if (SEND_VERB_RE.test(text)) return { effect: "out", word: text.split(" ")[0] ?? text };
  const over = EFFECT_RES.overwrite.exec(text);
  if (over?.text.includes("push")) return { effect: "overwrite", word: over.text };
  if (PUSH_RE.test(text)) return { effect: "out", word: "push" };
  if (DEPLOY_RE.test(text)) return { effect: "out", word: "deploy" };
  const binding = bindingAct(text);
  for (const effect of EFFECTS) {
    if (effect === "money" || (effect === "overwrite" && RETURNS_RE.test(text))) continue;
    const found = EFFECT_RES[effect].exec(
      effect === "agree" ? text.replace(NOT_SIGNING_RE, " ") : text,
    );
    if (!found) continue;
    const wider =
      effect === "del" &&
      over !== null &&
      over.index <= found.index &&
      over.index + over.text.length >= found.index + found.text.length &&
      over.text.length > found.text.length;
    if (wider) return { effect: "overwrite", word: over.text };
    if (effect === binding?.effect) return binding;
    const permanent = effect === "del" && PERMANENCE_RE.test(text);
    return { effect: permanent ? "del-forever" : effect, word: found.text };
  }
  return binding;
}

const withoutFalseFriends = (folded: string): string =>
  folded.replace(FALSE_FRIEND_RE, " ").replace(THAI_REMOVE_RE, "$1ออก ");

/** Returns the length of the effect phrase that starts a folded text, or with `end` the index of the one that ends it. */
export function effectAt(text: string, end = false): number {
  if (text === "") return 0;
  if (!end && !LEAD_NAME_RE.test(text) && !FREE_SUBSCRIBE_RE.test(text)) {
    const lead = moneyLead(text);
    if (lead !== null) return lead.length;
  }
  for (const effect of EFFECTS) {
    if (!end) {
      const first = EFFECT_RES[effect].exec(text);
      if (first?.index === 0) return first.text.length;
      continue;
    }
    for (const found of EFFECT_RES[effect].all(text)) {
      if (found.index + found.text.length === text.length) return Math.max(1, found.index);
    }
  }
  return 0;
}

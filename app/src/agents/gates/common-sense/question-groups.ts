/**
 * NAME     question-groups: finds the effect groups that a run's question proposes
 * PURPOSE  A yes to "Want me to send it?" covers sending and nothing else.
 * SCOPE    Exports consequenceGroups.
 * NOTES    A question about money and a negated action give no group.
 */
import { moneyAsk } from "../consequential-label/index.ts";
import { fold } from "../step-effect/fold.ts";
import { textEffect } from "../step-effect/index.ts";
import { deleteAsked } from "./delete-asked.ts";
import { groupOfEffect } from "./groups.ts";
import type { EffectGroup } from "./groups.ts";
import {
  containsNegation,
  namesControl,
  negatedAfter,
  plainQuestion,
  pressesControl,
  proposes,
  sentenceOf,
} from "./question-words.ts";

interface Act {
  group: EffectGroup;
  form: "verb" | "done" | "noun-too" | "foreign";
}

const acts = (group: EffectGroup, form: Act["form"], list: string): [string, Act][] =>
  list.split(" ").map((word) => [word, { group, form }]);

/** Words that are also nouns ("the post") count only in a verb's position. */
const ACTS: ReadonlyMap<string, Act> = new Map([
  ...acts("out", "verb", "send submit publish respond forward upload deploy broadcast resend"),
  ...acts("out", "foreign", "bhej भेज j'envoie envíe"),
  ...acts("out", "noun-too", "post share email e-mail mail text message reply invite tweet"),
  ...acts("out", "noun-too", "transfer call push merge"),
  ...acts("out", "done", "sent submitted posted published shared emailed forwarded uploaded"),
  ...acts("agree", "verb", "accept agree approve"),
  ...acts("agree", "noun-too", "sign rsvp"),
  ...acts("agree", "done", "accepted approved signed"),
  ...acts("install", "verb", "install reinstall"),
  ...acts("install", "done", "installed"),
  ...acts("grant", "verb", "allow grant authorize authorise"),
  ...acts("grant", "done", "allowed granted"),
  ...acts("overwrite", "verb", "replace overwrite"),
  ...acts("overwrite", "done", "replaced overwritten"),
]);
const ALL_WORDS_RE = new RegExp(
  `(?<![\\p{L}'-])(?:${[...ACTS.keys()].toSorted((a, b) => b.length - a.length).join("|")})(?![\\p{L}\\p{M}'-]| (?:in|up|out|off|to (?:the )?(?:back|front))(?!\\p{L}))`,
  "giu",
);
const VERB_PLACE_RE =
  /(?:^|[,:] ?|(?:^| )(?:to|i|we|and|then|or|now|just|also|please|shall|should|quickly))$/iu;

const EMPTIES_TRASH_RE =
  /(?<!\p{L})empt(?:y|ies|ied|ying) (?:the )?(?:trash|bin|recycle bin)(?!\p{L})|(?<!\p{L})(?:trash|bin) (?:(?:is|gets|be|will|to be|then|also) ){0,4}emptied(?!\p{L})/giu;
const FOR_GOOD_RE = /(?<!\p{L})(?:for good|permanently|forever)(?!\p{L})/giu;

export function consequenceGroups(question: unknown): Set<EffectGroup> {
  const text = plainQuestion(question);
  const groups = new Set<EffectGroup>();
  if (moneyAsk(text).match) return groups;

  const { asked, seen, spans } = deleteAsked(text);
  const rest = spans.reduceRight(
    (left, [from, to]) => `${left.slice(0, from)} ${left.slice(to)}`,
    text,
  );
  let named = false;
  for (const { 0: word, index } of rest.matchAll(ALL_WORDS_RE)) {
    const act = ACTS.get(word.toLowerCase());
    const { before, after } = sentenceOf(rest, index, index + word.length);
    const pressed = pressesControl(before);
    if (!act || (act.form === "noun-too" && !pressed && !VERB_PLACE_RE.test(before))) continue;
    named = true;
    if (negatedAfter(after) || (act.form === "foreign" && containsNegation(`${before} ${after}`)))
      continue;
    if ((pressed || !namesControl(after)) && proposes(before, act.form === "done"))
      groups.add(act.group);
  }
  const empties = isProposed(text, EMPTIES_TRASH_RE);
  if (empties) groups.add("del-forever");
  if (asked) groups.add(empties || isProposed(text, FOR_GOOD_RE) ? "del-forever" : "del");

  // Other languages are read by the effect lexicon.
  if (groups.size === 0 && !named && !seen && text.search(EMPTIES_TRASH_RE) < 0) {
    const effect = groupOfEffect(textEffect(withoutNegated(text))?.effect);
    if (effect) groups.add(effect);
  }
  return groups;
}

/** True when some match of the pattern is neither negated nor reported as done. */
function isProposed(text: string, pattern: RegExp): boolean {
  return [...text.matchAll(pattern)].some(({ 0: words, index }) =>
    proposes(sentenceOf(text, index, index).before, /^emptied/iu.test(words)),
  );
}

/** Drops each sentence that holds a negation outside its effect's own phrase ("close without saving"). */
function withoutNegated(text: string): string {
  return fold(text)
    .split(/(?<=[.?!؟।] |[。?!](?! ))/u)
    .filter(
      (sentence) => !containsNegation(sentence.replace(textEffect(sentence)?.word ?? "", " ")),
    )
    .join("");
}

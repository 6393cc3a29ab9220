/**
 * NAME     question-groups: which kinds of step does a question of the run name?
 * PURPOSE  "Want me to send it?" is one yes to sending, and to nothing else
 * SCOPE    consequenceGroups
 * NOTES    a question about money names none, so that no yes to it covers a step
 */
import { moneyAsk } from "../consequential-label/index.ts";
import { textEffect } from "../step-effect/index.ts";
import { deleteAsked } from "./delete-asked.ts";
import { groupOfEffect } from "./groups.ts";
import type { EffectGroup } from "./groups.ts";
import {
  namesControl,
  plainQuestion,
  pressesControl,
  proposes,
  sentenceOf,
} from "./question-words.ts";

interface Act {
  group: EffectGroup;
  form: "verb" | "done" | "noun-too";
}

const acts = (group: EffectGroup, form: Act["form"], list: string): [string, Act][] =>
  list.split(" ").map((word) => [word, { group, form }]);

/** Verbs that also name a thing ("the post") count only where a verb stands. */
const ACTS: ReadonlyMap<string, Act> = new Map([
  ...acts("out", "verb", "send submit publish respond forward upload deploy broadcast resend"),
  ...acts("out", "verb", "bhej भेज j'envoie envíe"),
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
  /(?<!\p{L})empt(?:y|ies|ied|ying) (?:the )?(?:trash|bin|recycle bin)(?!\p{L})|(?<!\p{L})(?:trash|bin) (?:(?:is|gets|be|will|to be|then|also) ){0,4}emptied(?!\p{L})/iu;
const FOR_GOOD_RE = /(?<!\p{L})(?:for good|permanently|forever)(?!\p{L})/iu;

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
    if (namesControl(after) ? pressed : proposes(before, act.form === "done"))
      groups.add(act.group);
  }
  const empties = EMPTIES_TRASH_RE.exec(text);
  if (empties && proposes(sentenceOf(text, empties.index, empties.index).before, false))
    groups.add("del-forever");
  if (asked) groups.add(empties || FOR_GOOD_RE.test(text) ? "del-forever" : "del");

  if (groups.size === 0 && !named && !seen) {
    // in another language
    const effect = groupOfEffect(textEffect(text)?.effect);
    if (effect) groups.add(effect);
  }
  return groups;
}

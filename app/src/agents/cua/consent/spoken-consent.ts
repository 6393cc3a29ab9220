/**
 * NAME     spoken-consent: reads a spoken yes, no or change as the answer to a card
 * PURPOSE  A card can be answered by voice, but never by words that were meant for something else.
 * SCOPE    matchConsentPhrase, matchCardAnswer and spokenAnswerCounts; pure. Words that match nothing stay a normal turn.
 * NOTES    A no is looked for before a change, and a change before a yes.
 */
import {
  endsWithQuestionMark,
  normalize,
  plainWords,
} from "#main/moxel/routing/talk-intent/normalize.ts";
import { OTHER_SCRIPT_RE } from "#main/moxel/routing/talk-intent/foreign.ts";
import { actOf, answerTo, says } from "#main/shared/said-words/small-words.ts";
import { phrases } from "#main/shared/patterns.ts";
import { isLaughter, saidTokens } from "#main/shared/said-words/index.ts";
import {
  answerInParts,
  answersGreeting,
  CLEAR_YES,
  isDoubtful,
  WHOLE_YES,
} from "#main/shared/said-words/answer-parts.ts";
import type { ConsentPrompt } from "./consent-prompts.ts";
import { NOT_READY_RE, refusesCard, rewordsCard } from "./card-refusals.ts";

type YesOrNo = "approve" | "deny";

const YES = phrases(
  "yes|yeah|yep|yup|yes please|sure|ok|okay|allow|allow it|allow once|approve|approve it|go ahead|yes go ahead|haan|ji haan",
);
const NO = phrases(
  "no|nope|nah|no thanks|no thank you|not now|deny|deny it|cancel|cancel it|cancel that|stop|don't|do not|nahi|nahin|na|na na",
);
const CARD_YES: ReadonlySet<string> = new Set([
  ...CLEAR_YES,
  ...phrases(
    "allow|allow it|allow once|approve|approve it|approve and run|i approve|confirm|proceed|do so|sure thing|of course you can" +
      "|haa|theek hai|thik hai|theek he|thik he|theek h|sounds fine|looks good|looks great|looks fine|looks good to me|looks fine to me|that'd be great",
  ),
]);

const CARD_NO = phrases(
  "not yet|never mind|nevermind|leave it|forget it|stop it|stop that|maybe later|later|rather not|i'd rather not|better not" +
    "|absolutely not|definitely not|certainly not|of course not|not really|not at all|not today|never|i said no" +
    "|i don't think so|i don't want that|i don't want to|i'd rather you didn't|i changed my mind|i've changed my mind" +
    "|cancel the task|stop the task|abort|let's not|not this time|hell no",
);
/** "Okay, never mind", "stop, please" */
const AROUND_NO_RE =
  /^(?:(?:please|ok|okay|oh|um+|uh+|well|wait|actually|sorry|yeah|just) )+(?=\w)| (?:please|then)$/g;

const BARE_NO_RE =
  /^(?:no(?! (?:objections?|problem|worries)\b)|nope|nah|(?:don't|do not)(?! worry(?! i'll)\b)|not now|not yet|(?:better|rather|i'd rather) not)\b/;
/** "Please don't", "wait, don't send it". "Oh, no problem" and "please don't forget the file" refuse nothing. */
const NO_AFTER_LEAD_RE =
  /^(?:(?:please|oh|ah|um+|uh+|hmm+|well|wait|stop|hold on|hang on|actually|sorry|dear|god|gosh|my|you know what|on second thoughts?|i (?:said|think)) )+(?:(?:no|nope|nah)(?! (?:problem|worries|need|idea|clue|doubt)\b)|(?:don't|do not)(?! (?:worry|forget|know|mind|care|you)\b))(?: |$)/;
/** "Okay, don't send it". "Yes, don't ask me again" is no refusal. */
const OKAY_DONT_RE = /^(?:ok|okay|yes|yeah) (?:don't|do not) (.+)$/;
const BUT_RE = /\b(?:but|instead|except|rather)\b/;
const CHANGE_RE =
  /^(?:(?:yes|yeah|ok|okay|sure|well|wait|actually|please) )*(?:(?:change|replace|switch|swap|rename) (?:(?:it|that|this|them) (?!(?:on|off|now|please)$)|(?:the|my) )|make (?:it|that|this|them) |(?:use|try|choose|go with|add) )\w/;
/** Answers to "Shall I carry on?", whose yes reads "Carry on". */
const CARRY_ON = phrases(
  "carry on|continue|go on|keep going|keep trying|try again|proceed|don't stop|do not stop",
);
/** "Yes, send the email": the card shows which. */
const YES_OBJECT_RE =
  /^((?:yes|yeah|yep|yup|sure|ok|okay) (?:please |go ahead and )?[a-z]+) (?:the|this|that|my) (?:e-?mail|mail|message|text|reply|file|folder|form|order|post|comment|invite|invitation)(?= (?:please|now|then)$|$)/;
const AUXILIARY = "(is|are|am|do|does|did|have|has|can|will|was|were)";
/** "It is" answers "Is it the blue one?", and "no, they don't" refuses. */
const SHORT_ANSWER_RE = new RegExp(
  `^(?:(?:yes|yeah|no|nope) )?(?:it|he|she|they|i|we|there|that) ${AUXILIARY}(n't| not)?$`,
);
/** Such a question asks for a fact, not for permission. */
const FACT_RE = new RegExp(`^${AUXILIARY}$`);
const CORRECT = phrases("correct|that's right|that's correct");
/**
 * A card's verb or button alone, as "start" or "pick up", counts only by itself or after a yes. "Come on, start" is said to
 * a car, "nice save" to a player.
 */
const YES_LEAD_RE = /^(?:(?:yes|yeah|yep|yup|sure|ok|okay) )+(?:please )?(?=\w)/;
/** "I'd like you to send it", "please do send it off to him" */
const ORDER_LEAD_RE =
  /^(?:(?:please|kindly|do(?! (?:i|we|you) )|just|you (?:can|may)|go ahead and|hurry up and|let's|i(?:'d| would) like you to|i want you to|i'm happy for you to) )+/;
const ORDER_TO_RE =
  /^(\w+) (?:(?:it|that|this|these|those)(?: (?:off|out|over|all))?|them(?: (?:off|all))?)(?: to (?:him|her|them)| as it is| like (?:that|this))?$/;
/** On a card that deletes something. */
const DELETE_RE =
  /^(?:(?:bin|trash|erase|remove|chuck|get rid of) (?:it|that|this|them|these|those)(?: all| out| away)?|(?:it|those|that) can go|i (?:don't need (?:it|that|them|these|those) any ?more|no longer need (?:it|that|them|these|those)))$/;
/** "I'll go on when you're ready", says the card whose yes reads "Carry on". */
const READY_RE =
  /^(?:(?:i'm |it's |that's )?(?:all )?(?:done|ready|finished|back)|i've (?:done|finished) (?:it|that)|i'm (?:logged|signed) in|i've (?:logged|signed) in|(?:it's )?your turn|finish (?:it|that|the job|the task|the rest)|(?:carry on|continue|go on) (?:where you left off|with (?:it|that)))$/;

/** Beside a yes, this may be said to somebody in the room, as of a meal. */
const ONLY_ALONE_RE = /^(?:it's|that's) (?:all )?ready$/;

/** The forms in which a card's verb is said. */
const VERB_FORMS: ReadonlyMap<string, ReadonlySet<string>> = new Map(
  (
    "send delete submit post publish share sign order open run start type click press paste save install accept " +
    "allow replace move close rename continue"
  )
    .split(" ")
    .map((verb): [string, ReadonlySet<string>] => [
      verb,
      phrases(`${verb} it|${verb} that|${verb} this|${verb} them|${verb} karo|${verb} kar do`),
    ])
    // "Take that" may be said to a child. The card takes notes.
    .concat([["take", phrases("take notes|take some notes|take the notes|likh lo")]]),
);

/** Matches only whole phrases. */
export function matchConsentPhrase(transcript: string): YesOrNo | null {
  const text = plainEnglish(transcript);
  if (YES.has(text)) return isDoubtful(transcript) ? null : "approve";
  if (NO.has(text) || says(transcript, "no", "stop")) return "deny";
  return says(transcript, "yes") && !isDoubtful(transcript) ? "approve" : null;
}

/** Returns "" for "OK、いいえ", of which only "ok" would be left. */
const plainEnglish = (transcript: string): string =>
  OTHER_SCRIPT_RE.test(transcript) ? "" : normalize(inRoman(transcript)).text;

/** Hindi is recognised in either script: "नहीं" is "nahi". */
function inRoman(transcript: string): string {
  if (!/[\u0900-\u097f]/.test(transcript)) return transcript;
  const isAnswer = (kind: string | null) => kind === "yes" || kind === "no" || kind === "fill";
  return saidTokens(transcript)
    .map(({ w, c, said }) => (isAnswer(c) ? w : said))
    .join(" ");
}

/** What a card asks, and the words of its own buttons. */
type AskedCard = Pick<ConsentPrompt, "labels" | "verb" | "to">;

/** "amend": the words ask for a change to the task. */
export function matchCardAnswer(
  transcript: string,
  card: AskedCard = {},
): YesOrNo | "amend" | null {
  const answer = readCardAnswer(transcript, card) ?? inAnyLanguage(transcript, card);
  return answer === "approve" && isDoubtful(transcript) ? null : answer;
}

const ANSWERS = { yes: "approve", no: "deny", later: "deny", change: "amend" } as const;

/** "Oui, envoie-le à Ada". The word on the button is an answer, too: "Autoriser" to "Allow". */
function inAnyLanguage(
  transcript: string,
  { labels, verb = "", to = "" }: AskedCard,
): YesOrNo | "amend" | null {
  const button = plainWords(labels?.approve);
  const waits = CARRY_ON.has(button);
  if (waits && says(transcript, "later", "wait")) return null; // a no would end the task
  const [buttonVerb = ""] = button.split(" ");
  const said =
    answerTo(transcript, { act: actOf(verb), to }) ??
    answerTo(transcript, { act: actOf(buttonVerb) });
  if (said) return ANSWERS[said];
  return waits && says(transcript, "done") ? "approve" : null;
}

function readCardAnswer(transcript: string, card: AskedCard): YesOrNo | "amend" | null {
  const { labels, verb } = card;
  const said = plainEnglish(transcript);
  if (WHOLE_YES.has(said)) return "approve";
  const text = said.replace(/(?:^| )(?:moxel|thanks|thank you)$/, "").trim();
  if (!text || isLaughter(transcript) || answersGreeting(text)) return null;
  const isLabel = (label = "") => text === plainWords(label);
  const isQuestion = endsWithQuestionMark(transcript);

  const approve = plainWords(labels?.approve ?? "");
  const waits = CARRY_ON.has(approve);
  const isYes = (words: string) =>
    answerInParts(
      words.replace(YES_OBJECT_RE, "$1 it"),
      (part) =>
        isYesTo(part, card) ||
        (waits &&
          (CARRY_ON.has(part) || READY_RE.test(part)) &&
          (part === words || !ONLY_ALONE_RE.test(part))),
    );
  const parts = isYes(text);
  const [, auxiliary, not] = (approve === "yes" && SHORT_ANSWER_RE.exec(text)) || [];
  if (not && !isQuestion) return "deny";
  if (waits && NOT_READY_RE.test(text)) return null;
  const isNo = [text, text.replace(AROUND_NO_RE, "")].some(
    (said) => NO.has(said) || CARD_NO.has(said),
  );
  if (isNo || isLabel(labels?.deny)) return "deny";
  if (parts === "yes") return "approve";
  if (BARE_NO_RE.test(text)) return "deny";
  if (isQuestion) return null;
  if (parts !== null || refusesCard(text, { verb, waits })) return "deny";
  const [, forbidden = ""] = OKAY_DONT_RE.exec(text) ?? [];
  if (NO_AFTER_LEAD_RE.test(text) || (forbidden && isYes(forbidden) === "yes")) return "deny";
  if (BUT_RE.test(text) || CHANGE_RE.test(text) || rewordsCard(text)) return "amend";
  const bare = text.replace(YES_LEAD_RE, "");
  if (bare === approve || (bare === verb && VERB_FORMS.has(bare))) return "approve";
  if (YES.has(text) || CARD_YES.has(text)) return "approve";
  const asksFact = approve === "yes" && FACT_RE.test(verb ?? "");
  if (asksFact && (CORRECT.has(text) || auxiliary === verb)) return "approve";
  return null;
}

/** They may stand beside what the card names: "Delete all 3". */
const AROUND_NAMED = phrases("the|all|it|them|to|off|over|out");

/** Takes a part of a turn that is enough for a yes to this card. */
function isYesTo(part: string, { verb, to = "" }: AskedCard): boolean {
  if (CARD_YES.has(part)) return true;
  const told = part.replace(ORDER_LEAD_RE, "");
  const [act = "", ...others] = told.split(" ");
  const named = normalize(to).text.split(" ");
  // "Send it to Ada", if the card sends to Ada. "Send it to Bob" names something else.
  const isNamed = others.some((word) => named.includes(word));
  if (isNamed && act === verb && !FACT_RE.test(act))
    return others.every((word) => named.includes(word) || AROUND_NAMED.has(word));
  const order = told.replace(ORDER_TO_RE, "$1 it");
  if (verb === "delete" && DELETE_RE.test(told)) return true;
  if (verb === "send" && order === "off it goes") return true;
  if (verb === "run" && /^(?:start|begin) it$/.test(order)) return true;
  return VERB_FORMS.get(verb ?? "")?.has(order) === true;
}

/** The hold must begin after the user has had time to see the card. */
export const SPOKEN_SETTLE_MS = 400;
/** A yes must end after the user has had time to read the card, as for a tap. */
export const SPOKEN_YES_MS = 1500;

/** All times are in ms since 1970. */
export function spokenAnswerCounts({
  armedAt,
  heldSince,
  endedAt,
  answer,
}: {
  armedAt: number;
  heldSince: number;
  endedAt?: number | null;
  answer: YesOrNo;
}): boolean {
  const isTime = (time: number) => Number.isFinite(time) && time > 0;
  if (!isTime(armedAt) || !isTime(heldSince)) return false;
  if (heldSince - armedAt < SPOKEN_SETTLE_MS) return false;
  if (answer === "deny") return true;
  return (
    answer === "approve" && Number.isFinite(endedAt) && Number(endedAt) - armedAt >= SPOKEN_YES_MS
  );
}

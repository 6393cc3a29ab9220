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
import { hiActStem, hiWords, ordered } from "#main/moxel/routing/talk-intent/hindi/words.ts";
import { actOf, answerTo, says } from "#main/shared/said-words/small-words.ts";
import { phrases, whole } from "#main/shared/patterns.ts";
import {
  isLaughter,
  REMINDS_RE,
  type SaidToken,
  saidTokens,
  verbForm,
} from "#main/shared/said-words/index.ts";
import {
  answerInParts,
  answersGreeting,
  isDoubtful,
  WHOLE_YES,
} from "#main/shared/said-words/answer-parts.ts";
import { CLEAR_YES } from "#main/shared/said-words/answer-parts.ts";
import type { ConsentPrompt } from "./consent-prompts.ts";
import { NOT_READY_RE, refusesCard, rewordsCard } from "./card-refusals.ts";

type YesOrNo = "approve" | "deny";

const YES = phrases(
  "yes|yeah|yep|yup|yes please|sure|ok|okay|allow|allow it|allow once|approve|approve it|go ahead|yes go ahead|haan|ji haan",
);
const NO = phrases(
  "no|nope|nah|no thanks|no thank you|not now|deny|deny it|cancel|cancel it|cancel that|stop|don't|do not|nahi|nahin",
);
const CARD_YES: ReadonlySet<string> = new Set([
  ...CLEAR_YES,
  ...phrases(
    "allow|allow it|allow once|approve|approve it|approve and run|i approve|confirm|proceed|do so|sure thing|of course you can" +
      "|sounds fine|looks good|looks great|looks fine|looks good to me|looks fine to me|that'd be great",
  ),
]);

/** Hindi phrases in the spelling of `hiWords`, so that one stands for all spellings and both scripts. */
const hindi = (text: string): ReadonlySet<string> =>
  new Set(text.split("|").map((phrase) => hiWords(phrase).join(" ")));
const HINDI_YES = hindi(
  "haan|han|ji|haan ji|han ji|karo|kar do|kar dijiye|kar dijie|theek hai|theek he|theek h|sahi hai|bilkul|zaroor",
);
const HINDI_NO = hindi(
  "na|na na|mat|rehne do|rahne do|rehne dijiye|rahne dijiye|rehne dijie|rahne dijie|chhodo|chhod do|jaane do|baad mein|baad me|abhi mat" +
    "|ruko|ruk jao|rukiye|band karo|band kar do|cancel karo|cancel kar do|कैंसल|कैंसल करो|कैंसल कर दो",
);
const HINDI_NO_RE =
  /^(?:(?:ji|abhi|bilkul|are|haan|ok|okay|par|lekin|mujhe|hum(?:ko|e)?) )*nahi(?: |$)/;
/** "Ye galat hai", "pehle mujhe padhne do", "main khud bhej dunga" */
const HINDI_REFUSES_RE =
  /^(?!.*galat (?:nahi|mat)(?: |$))(?:(?:\S+ ){0,3}galat(?: |$)|(?:(?:ruk jao|ruko|nahi|are) )*pehle (?:\S+ ){0,2}(?:padhne|dekhne|check karne|sochne) d|main khud |(?!.*(?:chalu|jaari|on) )(?:\S+ ){0,4}(?:r[ae]hne (?:do|de|dijiy?e)$|ruko$|ruk ja(?:o| |$)|kal bhejenge$))/;
const HINDI_CARRY_ON = hindi(
  "aage badho|aage badhiye|chalu rakho|jaari rakho|continue karo|continue kar do|chalne do|karte raho|ho gaya|ho gaya hai",
);
const HINDI_YES_LEAD_RE =
  /^(?:(?:haan?|han|ji|done|theek h(?:ai|e)?|ha|hmm+|to|done hai|fine|accha|chalo|bilkul|koi baat nahi|chinta mat kar(?:o|na)|sahi h(?:ai|e)|bhai|yaar|ab|jaldi(?: se)?|zaroor|yes|yeah|sure|ok|okay|please) )+(?=\w)/;
/** "Theek hai na?" asks, and "ha ha, sahi hai" laughs. */
const HINDI_FINE = hindi("theek hai|theek he|theek h|sahi hai");
const HINDI_NOT_FINE_RE = /^ha ha | na$/;
/** "Hurry up", "yes, hurry up" */
const HINDI_HURRY_RE = /(?:^| )jaldi (?:se )?kar/;
/** "Haan bhai", "chalo, theek hai" and "ab theek hai" may be said to somebody in the room. "Kar do bhai" is an order. */
const HINDI_REMARK_RE =
  /(?:^| )(?:yaar|bhai|abhi|ab|chalo|accha|to|ji ji|baat nahi|chinta mat)(?: |$)/;
/** "It still has to be sent" */
const HINDI_TO_DO_RE = /n[aie] hai$/;
const HINDI_ORDER_RE = /^kar/;
/** "Ise bhej do", "mail bhej do" */
const HINDI_THINGS = hindi("ise|isko|inhe|ye|mail|email|message|sandesh|jawab|file");
const HINDI_TAIL_RE = /(?: (?:na(?! na)|ji|yaar|bhai|please|abhi|ab|ise|isko|ye))+$/;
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
      phrases(`${verb} it|${verb} that|${verb} this|${verb} them`),
    ])
    // "Take that" may be said to a child. The card takes notes.
    .concat([["take", phrases("take notes|take some notes|take the notes")]]),
);

/** The Hindi verbs that say the same. Any verb also takes "karo": "send kar do". */
const HINDI_STEMS: ReadonlyMap<string, string> = new Map([
  ["send", "bhej"],
  ["delete", "mita|hata"],
  ["open", "khol"],
  ["type", "likh"],
  ["take", "le|likh"],
]);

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
  if (waits && saysHindiCarryOn(transcript)) return "approve";
  const isNo = [text, text.replace(AROUND_NO_RE, "")].some(
    (said) => NO.has(said) || CARD_NO.has(said),
  );
  if (isNo || isLabel(labels?.deny)) return "deny";
  if (parts === "yes") return "approve";
  if (BARE_NO_RE.test(text) || saysHindiNo(transcript)) return "deny";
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
  return saysHindiYes(transcript, card) ? "approve" : null;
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

function saysHindiYes(transcript: string, { verb, to = "" }: AskedCard): boolean {
  const words = hiWords(transcript).join(" ");
  const said = words.replace(HINDI_TAIL_RE, "");
  const order = said.replace(HINDI_YES_LEAD_RE, "");
  if (HINDI_FINE.has(order) && HINDI_NOT_FINE_RE.test(words)) return false;
  if (HINDI_HURRY_RE.test(said) || (verb === "take" && /^le\b/.test(order))) return false;
  const agrees = HINDI_YES.has(said) || HINDI_YES.has(order);
  if (agrees) return HINDI_ORDER_RE.test(order) || !HINDI_REMARK_RE.test(words);
  if (!verb || !VERB_FORMS.has(verb) || HINDI_TO_DO_RE.test(order)) return false;
  const stems = HINDI_STEMS.get(verb);
  const named = new Set([...hiWords(to), ...HINDI_THINGS]);
  const act = order
    .split(" ")
    .filter((word, at, all) => !named.has(word) && !(word === "ko" && named.has(all[at - 1] ?? "")))
    .join(" ");
  return whole`${verb} ${ordered("kar")}${stems ? `|${ordered(stems)}|(?:${stems}) de` : ""}`.test(
    act,
  );
}

function saysHindiCarryOn(transcript: string): boolean {
  const said = hiWords(transcript).join(" ").replace(HINDI_TAIL_RE, "");
  return HINDI_CARRY_ON.has(said.replace(HINDI_YES_LEAD_RE, "").replace(/^ho gaya (?=.)/, ""));
}

function saysHindiNo(transcript: string): boolean {
  const said = hiWords(transcript).join(" ");
  const bare = said.replace(HINDI_TAIL_RE, "").replace(/^(?:ise|isko|ye) /, "");
  return (
    HINDI_NO.has(said) ||
    HINDI_NO.has(bare) ||
    HINDI_NO_RE.test(said) ||
    HINDI_REFUSES_RE.test(said) ||
    saidTokens(transcript).some(forbids)
  );
}

/** "Mat bhejo" and "bhejna mat" forbid as "don't send it" does. A "yoga mat" forbids nothing. */
function forbids({ c }: SaidToken, at: number, tokens: readonly SaidToken[]): boolean {
  const near = [tokens[at - 1], tokens[at + 1]];
  // "Rukna mat" asks to go on.
  if (near.some((word) => /^r[uo]k$/.test(word?.w ?? "") || REMINDS_RE.test(word?.said ?? "")))
    return false;
  const isLoanVerb = tokens[at + 2]?.c === "do" && tokens[at + 2]?.hi === true; // "mat delete karo"
  const isVerb = (token?: SaidToken) =>
    token !== undefined &&
    (token.said === "do" ||
      hiActStem(token.said) !== null ||
      (token.hi && (verbForm(token.said) || ["do", "take", "be", "say"].includes(token.c ?? ""))));
  return (
    c === "mat" &&
    (isVerb(tokens[at + 1]) || isLoanVerb || (!tokens[at + 1] && isVerb(tokens[at - 1])))
  );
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

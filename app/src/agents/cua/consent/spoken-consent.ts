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
import { saidTokens } from "#main/shared/said-words/index.ts";
import type { ConsentPrompt } from "#main/overlay/card-surface/events.ts";

type YesOrNo = "approve" | "deny";

const phrases = (text: string): ReadonlySet<string> => new Set(text.split("|"));

const YES = phrases(
  "yes|yeah|yep|yup|yes please|sure|ok|okay|allow|allow it|allow once|approve|approve it|go ahead|yes go ahead|haan|ji haan",
);
const NO = phrases(
  "no|nope|nah|no thanks|no thank you|not now|deny|deny it|cancel|cancel it|cancel that|stop|don't|do not|nahi|nahin",
);
const CARD_YES = phrases(
  "approve and run|do it|yes do it|go for it|please do|sounds good|that's fine|alright|all right|of course|absolutely|theek hai|kar do",
);
const CARD_NO = phrases(
  "not yet|never mind|nevermind|leave it|forget it|stop it|stop that|maybe later|later|rather not|i'd rather not|better not|mat karo|rehne do",
);

/** "Mat bhejo" forbids as "don't send it" does. */
const BARE_NO_RE = /^(?:no|nope|nah|don't|do not|not now|not yet|nahi|nahin)\b|\bmat [a-z]+$/;
const BUT_RE = /\b(?:but|instead|except|rather)\b/;
const CHANGE_RE =
  /^(?:(?:yes|yeah|ok|okay|sure|well|wait|actually|please) )*(?:(?:change|replace|switch|swap|rename) (?:(?:it|that|this|them) (?!(?:on|off|now|please)$)|(?:the|my) )|make (?:it|that|this|them) |(?:use|try|choose|go with|add) )\w/;
const YES_LEAD_RE =
  /^(?:(?:yes|yeah|yep|yup|sure|ok|okay|haan|go ahead and|please|you can) )+(?=\w)/;

/** The forms in which a card's verb is said. */
const VERB_FORMS: ReadonlyMap<string, ReadonlySet<string>> = new Map(
  (
    "send delete submit post publish share sign order open run start type click press paste save install accept " +
    "allow replace move close rename continue"
  )
    .split(" ")
    .map((verb) => [verb, phrases(`${verb}|${verb} it|${verb} that|${verb} this|${verb} them`)]),
);

/** Matches only whole phrases. */
export function matchConsentPhrase(transcript: string): YesOrNo | null {
  const { text } = normalize(inRoman(transcript));
  if (YES.has(text)) return endsWithQuestionMark(transcript) ? null : "approve";
  return NO.has(text) ? "deny" : null;
}

/** Hindi is recognised in either script: "नहीं" is "nahi". */
function inRoman(transcript: string): string {
  if (!/[\u0900-\u097f]/.test(transcript)) return transcript;
  const isAnswer = (kind: string | null) => kind === "yes" || kind === "no" || kind === "fill";
  return saidTokens(transcript)
    .map(({ w, c, said }) => (isAnswer(c) ? w : said))
    .join(" ");
}

/** Also knows the words of the card's own buttons. "amend": the words ask for a change to the task. */
export function matchCardAnswer(
  transcript: string,
  { labels, verb }: Pick<ConsentPrompt, "labels" | "verb"> = {},
): YesOrNo | "amend" | null {
  const text = normalize(inRoman(transcript))
    .text.replace(/(?:^| )(?:moxel|thanks|thank you)$/, "")
    .trim();
  if (!text) return null;
  const isLabel = (label = "") => text === plainWords(label);

  if (NO.has(text) || CARD_NO.has(text) || isLabel(labels?.deny)) return "deny";
  if (BARE_NO_RE.test(text)) return "deny";
  if (endsWithQuestionMark(transcript)) return null; // "Sure?" asks, and consents to nothing
  if (BUT_RE.test(text) || CHANGE_RE.test(text)) return "amend";
  if (YES.has(text) || CARD_YES.has(text) || isLabel(labels?.approve)) return "approve";
  const order = text.replace(YES_LEAD_RE, "").replace(/ (?:please|now|then)$/, "");
  return verb && VERB_FORMS.get(verb)?.has(order) ? "approve" : null;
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

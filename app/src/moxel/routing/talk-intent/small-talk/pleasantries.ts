/**
 * NAME     pleasantries: the ask that stands behind a greeting or before a thank-you
 * PURPOSE  "How are you, also add milk to my list" is a request, not small talk.
 * SCOPE    requestPastPleasantry, askBeforeCloser, pastPleasantries, isOnlySmallTalk and isChatWithRemark, over
 *          normalised text
 */
import { DO_LEAD_RE, LEAD, QUESTION_RE } from "#main/shared/said-words/openers.ts";
import {
  anyOf,
  closes,
  holds,
  holdsAll,
  opens,
  past,
  singleSpaced,
  wordCount,
} from "#main/shared/patterns.ts";
import { TASK_VERB_RE } from "../vocabulary.ts";
import { CHAT_PHRASE, CHAT_STRIP_RE, holdsSmallTalk, THANKS, wholeKind } from "./phrases.ts";

const FILL = anyOf`moxel|buddy|mate|my friend|dude|by the way|anyway|also|oh|well`;
const PLEASANTRY_FILL_RE = holdsAll`${FILL}`;
const PLEASANTRY_LEAD_RE = opens`(?:(?:${LEAD}|${FILL}) ){0,3}${CHAT_PHRASE}(?: (?:${CHAT_PHRASE}|${FILL})){0,4}`;
export const REQUEST_WORD_RE = holds`${TASK_VERB_RE.source}|(?:can|could|would) you|what(?:'?s)?|how|where|why|when|who
  |which|show|tell|explain|teach|find|search|play|set|make|write|remind|check|book|order|buy|call|text|help|draw|read
  |summari[sz]e|translate|proofread|rewrite|rephrase|reword|shorten|simplify|fix|correct|improve|define|describe
  |compare|list|give|suggest|recommend|calculate|take`;
const FIRST_PERSON_RE = holds`i(?:'?m| am|'ve| have been| feel| felt| was| had| did| got| love| like| hope)`;
const CLOSER_RE = closes`${THANKS}(?: ${FILL})?`;
const CLOSER_JOIN_RE = closes`(?:(?:and|ok|okay|please|so) ?){1,3}`;
const REMARK_HEAD_RE = opens`(?:${LEAD} ){0,3}(?:that(?:'?s)?|this (?:is|was|helps)|it(?:'?s)?|you(?:'?re)?|all good
  |very|really|not bad|no|nice|perfect|good|awesome|fine)`;
const MIN_REQUEST_WORDS = 4;

/** The ask before a closing thank-you, or null. */
export function askBeforeCloser(text: string): string | null {
  if (!CLOSER_RE.test(text)) return null;
  const head = past(CLOSER_JOIN_RE, past(CLOSER_RE, text));
  if (wordCount(head) < 2 || holdsSmallTalk(head)) return null;
  return FIRST_PERSON_RE.test(head) || REMARK_HEAD_RE.test(head) ? null : head;
}

/** The request that is left when all small talk is cut out, or null. */
export function requestPastPleasantry(text: string): string | null {
  const rest = withoutSmallTalk(text);
  if (wordCount(rest) < MIN_REQUEST_WORDS || FIRST_PERSON_RE.test(rest)) return null;
  return REQUEST_WORD_RE.test(rest) ? rest : null;
}

/** Without the small talk at the front only: further on it may be a message's content. */
export function pastPleasantries(text: string): string {
  return past(PLEASANTRY_LEAD_RE, text);
}

/** Nothing but small talk. */
export function isOnlySmallTalk(text: string): boolean {
  if (wholeKind(text)) return true;
  return (
    holdsSmallTalk(text) && /^(?:(?:can|could|do) you|for now|today)?$/.test(withoutSmallTalk(text))
  );
}

/** Small talk with a remark beside it that asks for nothing: "I'm good, thanks". */
export function isChatWithRemark(text: string): boolean {
  if (!holdsSmallTalk(text) || askBeforeCloser(text) || requestPastPleasantry(text)) return false;
  const rest = withoutSmallTalk(text);
  if (QUESTION_RE.test(rest) || REQUEST_WORD_RE.test(rest)) return false;
  return wordCount(rest) <= 2 || FIRST_PERSON_RE.test(rest) || REMARK_HEAD_RE.test(rest);
}

function withoutSmallTalk(text: string): string {
  return past(
    DO_LEAD_RE,
    singleSpaced(text.replace(CHAT_STRIP_RE, " ").replace(PLEASANTRY_FILL_RE, " ")),
  );
}

/**
 * NAME     follow-up: turns that lean on the one before
 * PURPOSE  "Now add the angles" belongs to the lesson just drawn, though its words name no lesson.
 * SCOPE    isFollowUp, isDrawFollowUp, lessonFollowUpIntent, orderForAnswer, asksToGoOn. The caller knows the last answer.
 */
import { normalize, type Transcript } from "./normalize.ts";
import { bareAsk } from "#main/shared/said-words/openers.ts";
import { says } from "#main/shared/said-words/small-words.ts";
import { APP_NAME, COMPUTER_WORD_RE } from "./vocabulary.ts";
import { holds, opens, someWords } from "#main/shared/patterns.ts";
import { isInkAsk } from "./requests/drawing.ts";
import { type TalkIntentVerdict, VIDEO_INTENT } from "./verdict.ts";

/** How long after an answer "add an example" and "erase the circle" are about it. */
export const LESSON_FOLLOWUP_MS = 3 * 60_000;

/** "Show me the next one" may be about the photos in front. */
const SHOWS_RE = opens`show|take me|(?:go|move on|on) to`;
/** "Go on, I had to take a call" moves a live walkthrough on. */
export const asksToGoOn = (text: string): boolean =>
  !SHOWS_RE.test(text) &&
  says(text.replace(/ (?:sorry )?i (?:had to|was|am back)(?: .*|$)/, ""), "next", "done", "goOn");
const FOLLOW_UP_RE = opens`(?:what|how) about|what if|why(?: is that| not|$)|how (?:come|so)|tell me more|more detail
  |go deeper|elaborate|(?:say|do|explain|show me) (?:that|it) again|again$|repeat that|what do you mean
  |(?:(?:give|show) me )?(?:another|one more|an example)|simpler|slower|the (?:first|second|third|last|other) one`;
const DRAW_FOLLOW_UP_RE = holds`(?:draw|sketch|redraw|plot|graph|label|shade|illustrate) (?:it|that|this|them|the|another)
  |show (?:me )?(?:that|it|another|the (?:next step|working|steps))|(?:another|an|one more) example|next step
  |(?:on|to|in) (?:the|your|that) (?:board|diagram|drawing|graph|figure|sketch)
  |(?:what about|do) ${someWords(0, 2)}(?:side|angle|step|term|part)s?|(?:do|go over) (?:that|it) again|do another`;

/** "Turn that into a rhyme", "sort them by size", "delete the last one" */
const POINTS_BACK_RE = opens`(?:(?!open|close|send)[^ ]+ ){1,2}(?:it|that|them|those|(?:the|that) (?:last|first|second|third|other|next) (?:one|part|bit|point)s?)`;
/** What only an answer has. */
const ANSWER_PART_RE = opens`(?:add|give|include|insert|write) ${someWords(0, 2)}(?:example|detail|explanation|analogy|analogies)s?`;
/** An answer has them, as a document does: "change the ending", "replace the second example". */
const TEXT_PART_RE = holds`(?:sentence|paragraph|section|part|point|line|word|intro|introduction|ending|conclusion|tone|style|joke|example|explanation
  |answer|list|summary|version)s?`;
const REWORDS_RE = opens`(?:make|turn|put|change|sort|shorten|simplify|expand|summari[sz]e|translate)`;
/** What Moxel draws. */
const DRAWN_RE = opens`[^ ]+ (?:(?:away|off|out) )?(?:the|that|your|this|another) ${someWords(0, 1)}(?:circle|ring|line|underline|arrow|box|triangle|square|shape|label|mark
  |drawing|sketch|diagram|graph|figure|picture|board|whiteboard)s?`;
const ELSEWHERE_RE = holds`${APP_NAME}|${COMPUTER_WORD_RE.source}|my|our|(?:to|for|with) (?:him|her|them)|on|off|up|down`;
const NAMES_SOMEONE_RE = /\s(?:to|for|with|in|on) \p{Lu}/u;

/**
 * For an order that would start a task, soon after an answer. "answer": it changes the answer or the drawing. "unclear": it
 * may mean either that or the app in front.
 */
export function orderForAnswer(
  transcript?: Transcript,
  { hasDrawn = false }: { hasDrawn?: boolean } = {},
): "answer" | "unclear" | null {
  const ask = bareAsk(normalize(transcript).text);
  if (hasDrawn && DRAWN_RE.test(ask)) return "answer";
  if (ELSEWHERE_RE.test(ask) || NAMES_SOMEONE_RE.test(transcript ?? "")) return null;
  if (ANSWER_PART_RE.test(ask)) return "answer";
  const pointsBack = POINTS_BACK_RE.test(ask);
  if (pointsBack && REWORDS_RE.test(ask)) return "answer";
  return pointsBack || TEXT_PART_RE.test(ask) ? "unclear" : null;
}

export function isFollowUp(transcript?: Transcript): boolean {
  const ask = bareAsk(normalize(transcript).text);
  return asksToGoOn(ask) || FOLLOW_UP_RE.test(ask);
}

/** A follow-up that asks for more drawing on the lesson just given. */
export function isDrawFollowUp(transcript?: Transcript): boolean {
  return DRAW_FOLLOW_UP_RE.test(normalize(transcript).text) || isInkAsk(transcript);
}

/** Keeps a drawing follow-up in the lane of a recent lesson. `lessonAt` is 0 when there was none. */
export function lessonFollowUpIntent<Verdict extends TalkIntentVerdict | null | undefined>(
  transcript: Transcript,
  verdict: Verdict,
  { lessonAt = 0, now = Number.NaN }: { lessonAt?: number; now?: number } = {},
): Verdict | TalkIntentVerdict {
  if (!verdict || verdict.intent === "task" || verdict.intent === VIDEO_INTENT) return verdict;
  const sinceMs = now - lessonAt;
  const isRecent = lessonAt > 0 && sinceMs >= 0 && sinceMs <= LESSON_FOLLOWUP_MS;
  if (!isRecent || !isDrawFollowUp(transcript)) return verdict;
  if (verdict.intent !== "general" && verdict.intent !== "chat")
    return { ...verdict, followUp: true };
  return { ...verdict, intent: "teach", reason: "lesson-followup", followUp: true };
}

/**
 * NAME     follow-up: turns that lean on the one before
 * PURPOSE  "Now add the angles" belongs to the lesson just drawn, though its words name no lesson.
 * SCOPE    isFollowUp, isDrawFollowUp, lessonFollowUpIntent, RESUME_RE. The caller keeps the lesson's time.
 */
import { normalize, type Transcript } from "./normalize.ts";
import { bareAsk } from "./openers.ts";
import { holds, opens, someWords, whole } from "#main/shared/patterns.ts";
import { isInkAsk } from "./requests/drawing.ts";
import { type TalkIntentVerdict, VIDEO_INTENT } from "./verdict.ts";

export const LESSON_FOLLOWUP_MS = 3 * 60_000;

/** Over a bare ask: words that move a live walkthrough on. */
export const RESUME_RE = whole`next(?: step| one)?|(?:i'?m back )?(?:continue|go on|carry on|keep going)(?: please| now)?
  (?: (?:sorry )?i (?:had to|was|am back)(?: [^ ]+){0,5})?|(?:i'?m )?done|(?:i )?did (?:it|that)
  |i(?:'?ve| have) (?:done|clicked|pressed) (?:it|that)|i (?:clicked|pressed)(?: on)? (?:it|that)|i'?m finished
  |what(?:'?s| is)? next|now what|(?:(?:ok|okay|done|and) ){0,2}(?:what now|and now|now what)|then what|(?:(?:ok|okay) )?and then|what (?:do|should) i do (?:now|next)|resume`;
const FOLLOW_UP_RE = opens`(?:what|how) about|what if|why(?: is that| not|$)|how (?:come|so)|tell me more|more detail
  |go deeper|elaborate|(?:say|do|explain|show me) (?:that|it) again|again$|repeat that|what do you mean
  |(?:(?:give|show) me )?(?:another|one more|an example)|simpler|slower|the (?:first|second|third|last|other) one`;
const DRAW_FOLLOW_UP_RE = holds`(?:draw|sketch|redraw|plot|graph|label|shade|illustrate) (?:it|that|this|them|the|another)
  |show (?:me )?(?:that|it|another|the (?:next step|working|steps))|(?:another|an|one more) example|next step
  |(?:on|to|in) (?:the|your|that) (?:board|diagram|drawing|graph|figure|sketch)
  |(?:what about|do) ${someWords(0, 2)}(?:side|angle|step|term|part)s?|(?:do|go over) (?:that|it) again|do another`;

export function isFollowUp(transcript?: Transcript): boolean {
  const ask = bareAsk(normalize(transcript).text);
  return RESUME_RE.test(ask) || FOLLOW_UP_RE.test(ask);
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

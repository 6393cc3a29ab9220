/**
 * NAME     how-to: tells an ask to be shown, taught or told from an ask to have something done
 * PURPOSE  This test alone keeps a question from becoming a run or a priced video job.
 * SCOPE    isHowTo, howTo, isAppHowTo, and the guide and lesson asks of the classifier
 */
import type { AppId } from "../apps.ts";
import { hindi } from "../hindi/index.ts";
import { normalize, type Transcript } from "../normalize.ts";
import {
  bareAsk,
  beforeMessage,
  GUIDE_FRAME_RE,
  HOWTO_ASK_RE,
  QUESTION_RE,
  REQUEST_ASK_RE,
  TEACH_ASK_RE,
} from "#main/shared/said-words/openers.ts";
import { holds, opens, someWords } from "#main/shared/patterns.ts";
import { POINT_ANCHOR_RE, POINT_LOST_UI_RE, WHERE_WHICH_RE } from "../requests/drawing.ts";
import { holdsSmallTalk } from "../small-talk/phrases.ts";
import { requestPastPleasantry } from "../small-talk/pleasantries.ts";
import type { FrontApp } from "../verdict.ts";
import {
  COMPUTER_WORD_RE,
  CONTROL,
  DRAW_FIGURE_RE,
  LESSON_RE,
  OFF_SCREEN_RE,
  SUBJECT_WORD_RE,
  TASK_VERB_RE,
} from "../vocabulary.ts";
import { capability } from "./capability.ts";
import { subjectLesson } from "./subject-lesson.ts";

const APP_CONTROL_RE = holds`(?:what(?:'?s)?|how) ${someWords(0, 6)}${CONTROL}`;
const WHAT_THIS_RE = holds`what(?:'?s| is| are| does| do) (?:this|that|these|those)`;
const LED_THROUGH_RE = holds`(?:walk|take|talk|step) (?:me|us) through|guide (?:me|us)|show (?:me|us) how`;
const TACKED_HOW_RE = holds`how$|how do i do (?:that|it|this)|is (?:that|it|this) (?:even )?(?:possible|doable)`;
const EXPLAINED_IN_WORDS_RE = holds`explain ${someWords(0, 3)}(?:error|message|e ?mail|joke|word|warning|yourself)
  |briefly|in (?:one|a) (?:line|sentence|word)`;
const HOW_IT_WORKS_RE = holds`how (?:does |do )?(?!i |you |we |long |many |far |often |anything |everything |things )${someWords(1, 5)}(?:works?|forms?|happens?|becomes?|fly|float|grow)`;
const SHOWN_WHY_RE = /^(?:why|how) .* (?:show|draw) (?:me|us|it)$/;
const SUBJECT_LEAD_RE = opens`what(?:'?s| is| are| causes| caused)|why|how|tell me about|show me|help(?: me)? with
  |with|go (?:over|through)|find|calculate|quiz me|i need help with|i'?m stuck on`;

export function isHowTo(transcript?: Transcript, options?: FrontApp): boolean {
  const app = options?.app;
  const { text } = normalize(transcript);
  if (capability(text, app)) return true;
  const kind = hindi(transcript, app)?.kind;
  if (kind) return kind === "howto";
  const request = holdsSmallTalk(text) ? requestPastPleasantry(text) : null;
  return howTo(request ?? text, app);
}

/** The test on normalised text, without the capability and pleasantry steps. */
export function howTo(text: string, app: AppId): boolean {
  const kind = hindi(text, app)?.kind;
  if (kind) return kind === "howto";
  const own = beforeMessage(text);
  if (GUIDE_FRAME_RE.test(own) || TEACH_ASK_RE.test(own) || HOWTO_ASK_RE.test(own)) return true;
  if (!QUESTION_RE.test(own)) return false;
  return !REQUEST_ASK_RE.test(text) || capability(text, app);
}

/** Asks how to use an app, where something is in it, or what one of its controls is. */
export function isAppHowTo(transcript?: Transcript, options?: FrontApp): boolean {
  const { text } = normalize(transcript);
  if (!text || LESSON_RE.test(text)) return false;
  if (hindi(transcript, options?.app)?.kind === "howto") return true;
  if (GUIDE_FRAME_RE.test(text)) {
    if (TASK_VERB_RE.test(text)) return true;
    return !subjectLesson(transcript ?? "", text, true, options?.app) && !namesSubject(text);
  }
  if (WHERE_WHICH_RE.test(text) && POINT_ANCHOR_RE.test(text)) return true;
  if (APP_CONTROL_RE.test(text) && !namesSubject(text)) return true;
  return WHAT_THIS_RE.test(text) && POINT_LOST_UI_RE.test(text);
}

/** A how-to that is shown at an app's real controls. */
export function guideAsk(text: string): boolean {
  if (LESSON_RE.test(text) || !(GUIDE_FRAME_RE.test(text) || TACKED_HOW_RE.test(text)))
    return false;
  if (COMPUTER_WORD_RE.test(text)) return TASK_VERB_RE.test(text) || !SUBJECT_WORD_RE.test(text);
  if (OFF_SCREEN_RE.test(text) || SUBJECT_WORD_RE.test(text)) return false;
  if (TASK_VERB_RE.test(text)) return true;
  return LED_THROUGH_RE.test(text) && !namesSubject(text) && !HOW_IT_WORKS_RE.test(text);
}

/** An ask to be taught, or a question that a drawn lesson answers better than a line. */
export function lessonAsk(text: string): boolean {
  if (TEACH_ASK_RE.test(text)) return !EXPLAINED_IN_WORDS_RE.test(text);
  if (SHOWN_WHY_RE.test(bareAsk(text))) return true;
  if (HOW_IT_WORKS_RE.test(text)) return !COMPUTER_WORD_RE.test(text);
  if (GUIDE_FRAME_RE.test(text)) return namesSubject(text) || LED_THROUGH_RE.test(text);
  return SUBJECT_LEAD_RE.test(bareAsk(text)) && SUBJECT_WORD_RE.test(text);
}

function namesSubject(text: string): boolean {
  return DRAW_FIGURE_RE.test(text) || SUBJECT_WORD_RE.test(text);
}

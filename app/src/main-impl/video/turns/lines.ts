/**
 * NAME     lines: how the user answers a question about an edit that their words didn't settle
 */
import { QUESTION_LINES } from "#main/jobs/voice-video/question-lines.ts";

const { which } = QUESTION_LINES;

/** By the kind of the editing lane's question. */
export const EDIT_QUESTION_LINES = {
  how: new Map([
    ["start", QUESTION_LINES.sayStart],
    ["budget", QUESTION_LINES.sayGoOn],
    ["open", QUESTION_LINES.sayOpen],
  ]),
  howOtherwise: QUESTION_LINES.sayCard,
  which: new Map([
    ["start", which("start the edit")],
    ["budget", which("go on with the edit")],
    ["open", which("open the edit")],
  ]),
  whichOtherwise: QUESTION_LINES.whichCard,
} as const;

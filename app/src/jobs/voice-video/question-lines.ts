/**
 * NAME     question-lines: how the user answers a question about an edit
 */
export const QUESTION_LINES = {
  sayStart: "To start it, say “start the edit”.",
  sayGoOn: "To go on, say “go on with the edit”.",
  sayOpen: "To open it, say “open the edit”.",
  sayCard: "To answer it, tap your answer on screen.",
  which: (words: string) =>
    `Did you mean the edit or the task? Say “${words}” for the edit, or “allow once” for the task.`,
  whichCard:
    "Did you mean the edit or the task? Say “allow once” for the task, or answer the edit's question on screen when it comes back.",
} as const;

const { which } = QUESTION_LINES;

/** By the kind of the editing lane's question. */
export const EDIT_QUESTION_LINES = {
  how: new Map([
    ["start", QUESTION_LINES.sayStart],
    ["budget", QUESTION_LINES.sayGoOn],
    ["open", QUESTION_LINES.sayOpen],
  ]),
  which: new Map([
    ["start", which("start the edit")],
    ["budget", which("go on with the edit")],
    ["open", which("open the edit")],
  ]),
} as const;

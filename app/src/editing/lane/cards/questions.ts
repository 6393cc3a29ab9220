/**
 * NAME     questions: asks the user aloud, and knows when a spoken answer may count
 * PURPOSE  A yes can spend credits. It counts only for a question that was heard to its end.
 */
import { linesFor, type LineTable } from "#main/editing/cards/index.ts";
import { attempt } from "#main/shared/errors.ts";
import { isGone, type LastAsked, type Lane, type Question, type QuestionKind } from "../context.ts";
import type { Said, SayOptions } from "../deps.ts";
import type { EditRun } from "../run/run-record.ts";

/** How long a question can be answered. */
export const PENDING_MS = 120_000;

interface AskOptions {
  /** Raised by the lane itself, not in answer to the user. */
  later?: boolean;
  hash?: string | null;
  isChange?: boolean;
}

export function ask(
  lane: Lane,
  run: EditRun,
  kind: QuestionKind,
  line: string,
  notice: string,
  { later = false, hash = null, isChange = false }: AskOptions = {},
): void {
  if (isGone(lane, run)) return;
  dropQuestions(lane, run.id, kind);
  if (later && lane.cards[0]?.runId !== run.id) return; // its card waits, and asks once it is up
  const now = lane.deps.clock.now();
  const question: Question = {
    id: `q${(lane.asked += 1)}`,
    runId: run.id,
    kind,
    askedAt: now,
    spokenAt: null,
    heard: false,
    heardAt: null,
    until: now + PENDING_MS,
    hash,
    isChange,
  };
  const last: LastAsked = (lane.lastAsked = { runId: run.id, kind, at: now });
  const said = sayLine(lane, run, line, { later, notice });
  lane.deps.audit.write(run.id, {
    type: "question",
    question_id: question.id,
    kind,
    heard: said.heard,
  });
  if (!said.heard) return; // the card, or the notice, asks instead
  question.spokenAt = lane.deps.clock.now();
  lane.questions.push(question);
  if (!said.done) {
    hear(lane, run, question);
    return;
  }
  void said.done
    .catch(() => false)
    .then((wasHeard) => {
      last.at = lane.deps.clock.now();
      if (!lane.questions.includes(question)) return;
      if (wasHeard) {
        hear(lane, run, question);
        return;
      }
      lane.questions = lane.questions.filter((other) => other !== question);
      lane.cut = { runId: run.id, kind, at: lane.deps.clock.now() };
      sayLine(lane, run, notice, { later: true, notice, noticeOnly: true });
    });
}

function hear(lane: Lane, run: EditRun, question: Question): void {
  question.heard = true;
  question.heardAt = lane.deps.clock.now();
  if (question.kind === "start" && question.hash) run.priceHeard = question.hash;
}

export function dropQuestions(lane: Lane, runId: string, kind?: QuestionKind): void {
  lane.questions = lane.questions.filter(
    (question) => question.runId !== runId || (kind !== undefined && question.kind !== kind),
  );
}

/** Says a line that asks nothing. With a `notice`, a card of the lane's says as much when the line can't be said. */
export function tell(
  lane: Lane,
  run: EditRun,
  line: string,
  later = false,
  options: Pick<SayOptions, "notice"> = {},
): void {
  if (!isGone(lane, run)) sayLine(lane, run, line, { later, ...options });
}

/**
 * Answers what the user has just said, in the language of the words. English ones, such as "stop", are said in
 * any conversation, so they are answered in the edit's own language.
 */
export function reply(
  lane: Lane,
  run: EditRun,
  language: string | null | undefined,
  lineOf: (lines: LineTable) => string,
): void {
  if (isGone(lane, run)) return;
  const answered = language && language !== "en" ? language : run.lang;
  sayLine(lane, run, lineOf(linesFor(answered)), { language: answered });
}

function sayLine(lane: Lane, run: EditRun, line: string, options: SayOptions): Said {
  return attempt(() => lane.deps.say(line, { language: run.lang, ...options })) ?? { heard: false };
}

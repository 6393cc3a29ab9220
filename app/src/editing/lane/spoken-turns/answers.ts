/**
 * NAME     answers: takes a spoken turn as the answer to one of the lane's questions
 * PURPOSE  Only a question that was heard to its end before the hold began can be answered by it.
 */
import { linesFor, STORY_LINES } from "#main/editing/cards/index.ts";
import { type Answer, spokenAnswer } from "#main/jobs/gates/spoken-answer/index.ts";
import { normalize } from "#main/shared/said-words/plain-turn.ts";
import { says } from "#main/shared/said-words/small-words.ts";
import { brollAnswer } from "../broll/answer.ts";
import { reply, tell } from "../cards/questions.ts";
import type { LastAsked, Lane, Question, QuestionKind } from "../context.ts";
import { importAnswer } from "../delivery/final-cut-import.ts";
import { exportAnswer } from "../export/result-actions.ts";
import { approve, decline } from "../plan/approval.ts";
import { proofAnswer } from "../proofs/answer.ts";
import { budgetAnswer } from "../run/budget.ts";
import { confirmAnswer } from "../run/confirm.ts";
import { resume } from "../run/recover.ts";
import { type EditRun, runName } from "../run/run-record.ts";
import { declineCarryOn } from "../run/stop.ts";
import { storyApprove, storyDecline } from "../story/approval.ts";
import { organiseAnswer } from "../story/organise.ts";
import { isChangeYes } from "./run-words.ts";

/** Kinds that the spoken-answer rules know under another name. */
const HEAR_KIND: ReadonlyMap<string, string> = new Map<QuestionKind, string>([
  ["confirm", "add"],
  ["organise", "add"],
  ["proof", "carry-on"],
  ["proof-look", "storyboard"], // "looks good"
  ["proof-hand", "by-hand"],
]);
/** As the card about the outlines words its answers. */
const LOOK_ANSWER = /^(?:(?:yes|yeah|yep|no|nope) )?they (do|don't|do not)$/;
/** What is said of an edit that waits for an answer. */
const WAITS: Partial<Record<QuestionKind, (run: EditRun) => string>> = {
  price: (run) => STORY_LINES.priceNotice(runName(run)),
  storyboard: (run) => STORY_LINES.boardNotice(runName(run)),
  "carry-on": (run) => linesFor(run.lang).carryOnNotice(runName(run)),
  budget: (run) => linesFor(run.lang).budgetNotice(runName(run)),
};
/** As the card that offers to check an edit words its yes. */
const CHECK_YES = /^(?:(?:yes|yeah|yep) )?check(?: it| them)?$/;
/** How long after a cut-off question the hold that cut it may have meant it. */
const OVERLAP_MS = 2000;
const JUST_ASKED_MS = 30_000;

export interface Hold {
  /** When the hold began, in ms since 1970. */
  heldSince?: number | null;
  /** Language of the words. */
  language?: string | null;
}

export function answerFor(
  kind: string,
  transcript: string,
  { named = false }: { named?: boolean } = {},
): Answer {
  if (kind === "confirm" && says(transcript, "ok")) return null; // it may cost
  const [, look] = (kind === "proof-look" && LOOK_ANSWER.exec(normalize(transcript))) || [];
  if (look) return look === "do" ? "yes" : "no";
  if (kind === "proof" && !named && CHECK_YES.test(normalize(transcript))) return "yes";
  return spokenAnswer(transcript, HEAR_KIND.get(kind) ?? kind, { named });
}

export function answerTo(
  { kind, isChange }: Pick<Question, "kind" | "isChange">,
  transcript: string,
  options: { named?: boolean } = {},
): Answer {
  const saysSo = isChange && !options.named && isChangeYes(transcript);
  return saysSo ? "yes" : answerFor(kind, transcript, options);
}

/** The questions that this hold can answer, oldest first. */
export function liveQuestions(lane: Lane, { heldSince }: Hold): Question[] {
  const since = heldSince ?? Infinity;
  const now = lane.deps.clock.now();
  return lane.questions.filter(
    ({ heard, heardAt, until }) => heard && heardAt !== null && heardAt < since && now < until,
  );
}

/** The question that the hold began too early for. */
export function overlapped(
  lane: Lane,
  { heldSince }: Hold,
): { kind: QuestionKind; heard: boolean } | null {
  if (!Number.isFinite(heldSince)) return null;
  const since = Number(heldSince);
  const question = lane.questions.findLast(
    ({ spokenAt, heardAt }) =>
      spokenAt !== null && spokenAt <= since && (heardAt === null || heardAt >= since),
  );
  if (question) return { kind: question.kind, heard: question.heard };
  const { cut } = lane;
  return cut && Math.abs(cut.at - since) < OVERLAP_MS ? { kind: cut.kind, heard: false } : null;
}

/** The hold was the questions' one chance by voice. Their cards still answer them. */
export function forgo(lane: Lane, hold: Hold): void {
  const chance = new Set(liveQuestions(lane, hold));
  lane.questions = lane.questions.filter((question) => !chance.has(question));
}

/** The question that the words follow. They may say what to change, which spends nothing, in place of yes or no. */
export function questionBefore(lane: Lane, { heldSince }: Hold): LastAsked | null {
  const { lastAsked } = lane;
  const since = heldSince ?? lane.deps.clock.now();
  if (!lastAsked || since - lastAsked.at > JUST_ASKED_MS) return null;
  lastAsked.heldSince ??= since;
  return lastAsked.heldSince === since ? lastAsked : null;
}

export async function answerQuestion(
  lane: Lane,
  transcript: string,
  hold: Hold,
): Promise<{ handled: boolean; which?: true }> {
  const answered = liveQuestions(lane, hold).flatMap((question) => {
    const choice = answerTo(question, transcript);
    return choice ? [{ question, choice }] : [];
  });
  const [first, ...others] = answered;
  if (!first) return { handled: false };
  const run = lane.runs.get(first.question.runId);
  if (others.length > 0) {
    if (run) reply(lane, run, hold.language, ({ which }) => which);
    return { handled: true, which: true };
  }
  const { question, choice } = first;
  lane.questions = lane.questions.filter((other) => other !== question);
  if (!run) return { handled: false };
  // What puts an answer off must not cost the user what is paid for.
  const notice = says(transcript, "later") && WAITS[question.kind];
  if (notice) {
    tell(lane, run, notice(run)); // its card stays
    return { handled: true };
  }
  lane.deps.audit.write(run.id, {
    type: "answer",
    question_id: question.id,
    kind: question.kind,
    choice,
    via: "voice",
  });
  try {
    await carryOut(lane, run, question, choice === "yes");
  } catch {
    reply(lane, run, hold.language, ({ noEdit }) => noEdit);
  }
  return { handled: true };
}

export async function carryOut(
  lane: Lane,
  { id: runId }: EditRun,
  { kind, hash }: Pick<Question, "kind" | "hash">,
  yes: boolean,
): Promise<void> {
  const via = "voice";
  if (kind === "start") {
    if (yes) await approve(lane, { runId, via, plan_hash: hash });
    else decline(lane, runId);
  } else if (kind === "budget") await budgetAnswer(lane, { runId, yes, via });
  else if (kind === "confirm") await confirmAnswer(lane, { runId, yes, via, askId: hash });
  else if (kind === "import") importAnswer(lane, { runId, yes, via });
  else if (kind === "export") exportAnswer(lane, { runId, yes, via });
  else if (kind === "carry-on") {
    if (yes) await resume(lane, runId, { via });
    else await declineCarryOn(lane, runId, via);
  } else if (kind === "proof" || kind === "proof-look" || kind === "proof-hand") {
    await proofAnswer(lane, { runId, kind, yes, via, hash });
  } else if (kind === "broll") {
    const accept = yes ? "all" : "none";
    await brollAnswer(lane, { runId, via, set_hash: hash, accept, heard: true });
  } else if (kind === "organise") await organiseAnswer(lane, { runId, yes, via });
  else if (kind === "price" || kind === "storyboard") {
    if (yes) await storyApprove(lane, { runId, via, plan_hash: hash, heard: true });
    else storyDecline(lane, runId);
  }
}

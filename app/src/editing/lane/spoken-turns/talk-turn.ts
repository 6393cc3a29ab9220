/**
 * NAME     talk-turn: a spoken turn while the lane holds an edit
 * NOTES    Nothing is approved here. A yes goes the way of a card's tap.
 */
import { linesFor, progressLine } from "#main/editing/cards/index.ts";
import { controlShape, runWord } from "#main/editing/gates/run-words/index.ts";
import { isLive } from "#main/editing/gates/run/lane-transition.ts";
import { laneTurn, type LaneTurn } from "#main/editing/gates/spoken-turns/lane-turn.ts";
import { spokenCommand } from "#main/jobs/gates/spoken-answer/index.ts";
import { isStarted } from "../cards/activity.ts";
import { tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import { resume } from "../run/recover.ts";
import { type EditRun, runName } from "../run/run-record.ts";
import { stopRun } from "../run/stop.ts";
import { answerFor, answerQuestion, type Hold, liveQuestions } from "./answers.ts";

export interface TalkTurn extends Hold {
  promptWaiting?: boolean;
  promptAnswer?: "approve" | "deny" | null;
  cardWords?: boolean;
}

/** In progress: neither stopping nor parked. */
function runsUnderWay(lane: Lane): EditRun[] {
  return [...lane.runs.values()].filter(
    ({ state }) => isLive(state) && state !== "stopping" && state !== "interrupted",
  );
}

/** The run that changed last. */
function newest(lane: Lane, test: (run: EditRun) => boolean): EditRun | undefined {
  return [...lane.runs.values()].filter(test).toSorted((a, b) => b.updatedAt - a.updatedAt)[0];
}

export async function turn(
  lane: Lane,
  transcript: string,
  { heldSince, ...prompt }: TalkTurn = {},
): Promise<{ handled: boolean; kind: string }> {
  const hold = heldSince === undefined ? {} : { heldSince };
  const [pending] = liveQuestions(lane, hold);
  const runs = [...lane.runs.values()];
  const verdict = laneTurn({
    transcript,
    command: spokenCommand(transcript),
    pending: pending ? { kind: pending.kind, runId: pending.runId } : null,
    answer: pending && answerFor(pending.kind, transcript),
    answerNamed: pending && answerFor(pending.kind, transcript, { named: true }),
    ...prompt,
    live: runsUnderWay(lane).length,
    started: runs.some(isStarted),
    interrupted: runs.some(({ state }) => state === "interrupted"),
  });
  const { kind } = verdict;
  const handled =
    kind === "answer"
      ? (await answerQuestion(lane, transcript, hold)).handled
      : await carryOut(lane, verdict);
  return { handled, kind };
}

async function carryOut(lane: Lane, { kind }: LaneTurn): Promise<boolean> {
  if (kind === "which") {
    const run = newest(lane, () => true);
    if (run) tell(lane, run, linesFor(run.lang).whichPrompt);
    return true;
  }
  if (kind === "stop") await stopAll(lane);
  else if (kind === "status") tellProgress(lane);
  else if (kind === "resume") {
    const run = newest(lane, ({ state }) => state === "interrupted");
    if (!run) return false;
    await resume(lane, run.id, { via: "voice" });
  } else return false;
  return true;
}

async function stopAll(lane: Lane): Promise<void> {
  const running = runsUnderWay(lane);
  let stopped = 0;
  for (const run of running) {
    const answer = await stopRun(lane, run, { via: "voice", quiet: true });
    if (answer.ok) stopped += 1;
  }
  const speaker = running[0] ?? newest(lane, () => true);
  if (!speaker) return;
  const lines = linesFor(speaker.lang);
  tell(lane, speaker, stopped > 0 ? lines.stopped : lines.noneToStop);
}

function tellProgress(lane: Lane): void {
  const run = newest(lane, isStarted);
  if (run) {
    const line = progressLine({ name: runName(run), ...run.progress });
    tell(lane, run, linesFor(run.lang).underWay(line));
  }
}

/**
 * Words that only stop, start or carry on something they don't name are about the edit in hand, never a
 * new one.
 */
export async function command(lane: Lane, text: string): Promise<{ handled: boolean }> {
  const running = runsUnderWay(lane);
  const parked = newest(lane, ({ state }) => state === "interrupted");
  if (running.length === 0 && !parked) return { handled: false };
  const word = runWord(text, { live: true });
  const shape = word ? null : controlShape(text, { video: true });
  const kind = word?.kind ?? shape;
  if (!kind) return { handled: false };
  if (kind === "stop" && word?.clean !== false) await stopAll(lane);
  else if (kind === "resume" && parked && word?.names && word.clean) {
    await resume(lane, parked.id, { via: "voice" });
  } else tellHeld(lane);
  return { handled: true };
}

/** Where the edit stands, when the words may neither start nor spend. */
function tellHeld(lane: Lane): void {
  const waiting = newest(lane, ({ state }) => state === "awaiting-approval");
  if (waiting) {
    const lines = linesFor(waiting.lang);
    tell(lane, waiting, lines.priceNotice(runName(waiting)));
    return;
  }
  const parked = newest(lane, ({ state }) => state === "interrupted");
  const budget = newest(lane, ({ state }) => state === "budget");
  if (parked) tell(lane, parked, linesFor(parked.lang).carryOnNotice(runName(parked)));
  else if (budget) tell(lane, budget, linesFor(budget.lang).budgetNotice(runName(budget)));
  else tellProgress(lane);
}

/** What routing needs, to decide whether a turn is offered to the lane. */
export function context(lane: Lane, hold: Hold) {
  const live = [...lane.runs.values()].filter(({ state }) => isLive(state)).map(({ id }) => id);
  const [pending] = liveQuestions(lane, hold);
  return {
    live,
    pending: pending ? { kind: pending.kind } : null,
    turnGate: pending !== undefined || live.length > 0,
    editor: false,
  };
}

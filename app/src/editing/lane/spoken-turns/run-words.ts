/**
 * NAME     run-words: words about the edit in hand, said while another one could be meant
 * PURPOSE  "Stop" or "carry on" never begins a new edit.
 */
import { BROLL_LINES, linesFor, STORY_LINES } from "#main/editing/cards/index.ts";
import {
  controlShape,
  type RunWord,
  runWord,
  type RunWordKind,
} from "#main/editing/gates/run-words/index.ts";
import { isLive } from "#main/editing/gates/run/lane-transition.ts";
import { isReading, isStarted, workLine } from "../cards/activity.ts";
import { tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import { resume } from "../run/recover.ts";
import { type EditRun, runName } from "../run/run-record.ts";
import { stopRun } from "../run/stop.ts";

/** In progress: neither stopping nor parked. */
export function runsUnderWay(lane: Lane): EditRun[] {
  return [...lane.runs.values()].filter(
    ({ state }) => isLive(state) && state !== "stopping" && state !== "interrupted",
  );
}

/** The run that changed last. */
export function newest(lane: Lane, test: (run: EditRun) => boolean): EditRun | undefined {
  return [...lane.runs.values()].filter(test).toSorted((a, b) => b.updatedAt - a.updatedAt)[0];
}

/** The edit that "carry on" means: one that was interrupted, or whose card offers it. */
export function newestParked(lane: Lane): EditRun | undefined {
  const offered = new Set(
    lane.cards.filter(({ kind }) => kind === "carry-on").map(({ runId }) => runId),
  );
  return newest(lane, ({ id, state }) => state === "interrupted" || offered.has(id));
}

const holdsEdit = (lane: Lane): boolean =>
  runsUnderWay(lane).length > 0 || newestParked(lane) !== undefined;

/**
 * Words that stop, start or carry on with the edit in hand, or ask after it. Returns null for others.
 * `mustName`: "stop editing" could mean something else.
 */
export async function namedRun(
  lane: Lane,
  text: string,
  { isTyped = false, mustName = false } = {},
): Promise<RunWordKind | null> {
  const word = holdsEdit(lane) ? runWord(text, { live: true }) : null;
  if (!word || (mustName && !word.names)) return null;
  await carryOut(lane, word, isTyped);
  return word.kind;
}

/**
 * Words that only stop, start or carry on something they don't name are about the edit in hand, never a
 * new one.
 */
export async function command(lane: Lane, text: string): Promise<{ handled: boolean }> {
  if (await namedRun(lane, text)) return { handled: true };
  const shape = holdsEdit(lane) ? controlShape(text, { video: true }) : null;
  if (!shape) return { handled: false };
  if (shape === "stop") await stopAll(lane);
  else tellHeld(lane);
  return { handled: true };
}

/**
 * A start is never taken from here: it needs a card or a price that the user knew before speaking. Typed words
 * carry nothing on, either.
 */
async function carryOut(
  lane: Lane,
  { kind, names, clean }: RunWord,
  isTyped: boolean,
): Promise<void> {
  const parked = newestParked(lane);
  if (kind === "stop" && clean) await stopAll(lane);
  else if (kind === "resume" && parked && names && clean && !isTyped) {
    await resume(lane, parked.id, { via: "voice" });
  } else tellHeld(lane);
}

const FILM_WAITS: ReadonlySet<string> = new Set(["awaiting-price", "awaiting-storyboard"]);

/** Where the edit stands, when the words may neither start nor spend. */
function tellHeld(lane: Lane): void {
  const waiting = newest(lane, ({ state }) => state === "awaiting-approval");
  if (waiting) {
    const lines = linesFor(waiting.lang);
    tell(lane, waiting, lines.priceNotice(runName(waiting)));
    return;
  }
  const film = newest(lane, ({ state }) => FILM_WAITS.has(state));
  if (film) {
    const { priceNotice, boardNotice } = STORY_LINES;
    const notice = film.state === "awaiting-price" ? priceNotice : boardNotice;
    tell(lane, film, notice(runName(film)));
    return;
  }
  const parked = newestParked(lane);
  const budget = newest(lane, ({ state }) => state === "budget");
  if (parked) tell(lane, parked, linesFor(parked.lang).carryOnNotice(runName(parked)));
  else if (budget) tell(lane, budget, linesFor(budget.lang).budgetNotice(runName(budget)));
  else tellProgress(lane);
}

export async function stopAll(lane: Lane): Promise<void> {
  const running = runsUnderWay(lane);
  /** Says itself whether it can be carried on. */
  const isOnly = running.length === 1;
  let stopped = 0;
  for (const run of running) {
    const answer = await stopRun(lane, run, { via: "voice", quiet: !isOnly });
    if (answer.ok) stopped += 1;
  }
  if (isOnly && stopped > 0) return;
  const speaker = running[0] ?? newest(lane, () => true);
  if (!speaker) return;
  const lines = linesFor(speaker.lang);
  tell(lane, speaker, stopped > 0 ? lines.stopped : lines.noneToStop);
}

export function tellProgress(lane: Lane): void {
  const run = newest(lane, (one) => isStarted(one) || isReading(one));
  if (run?.state === "awaiting-broll" && run.broll) {
    tell(lane, run, BROLL_LINES.notice(runName(run), run.broll.proposals.length));
  } else if (run) tell(lane, run, linesFor(run.lang).underWay(workLine(run)));
}

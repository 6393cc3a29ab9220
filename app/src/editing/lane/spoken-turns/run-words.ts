/**
 * NAME     run-words: words about the edit in hand, said while another one could be meant
 * PURPOSE  "Stop" or "carry on" never begins a new edit.
 */
import { BROLL_LINES, type LineTable, STORY_LINES } from "#main/editing/cards/index.ts";
import {
  controlShape,
  type RunWord,
  runWord,
  type RunWordKind,
} from "#main/editing/gates/run-words/index.ts";
import { spokenAnswer } from "#main/jobs/gates/spoken-answer/index.ts";
import { normalize } from "#main/shared/said-words/plain-turn.ts";
import { isLive } from "#main/editing/gates/run/lane-transition.ts";
import { isReading, isStarted, workLine } from "../cards/activity.ts";
import { reply, tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import { resume } from "../run/recover.ts";
import { canCarryOn, type EditRun, runName } from "../run/run-record.ts";
import { runsUnderWay, stopRun } from "../run/stop.ts";
import { askAgain } from "../story/gates.ts";

const isStopping = ({ state }: EditRun): boolean => state === "stopping";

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

/** The last edit that was paid for, if it was stopped. Only words that name the edit carry it on. */
function lastPaid(lane: Lane): EditRun | undefined {
  const last = newest(lane, ({ approval }) => approval !== null);
  return last && canCarryOn(last) ? last : undefined;
}

const holdsEdit = (lane: Lane): boolean =>
  newest(lane, ({ state }) => isLive(state)) !== undefined || newestParked(lane) !== undefined;

export interface RunWordOptions {
  isTyped?: boolean;
  /** "Stop editing" could mean something else. */
  mustName?: boolean;
  /** Language of the words. */
  language?: string | null | undefined;
}

/** Words that stop, start or carry on with the edit in hand, or ask after it. Returns null for others. */
export async function namedRun(
  lane: Lane,
  text: string,
  { isTyped = false, mustName = false, language }: RunWordOptions = {},
): Promise<RunWordKind | null> {
  if (!holdsEdit(lane)) return isTyped || !(await carryOn(lane, text)) ? null : "resume";
  const word = runWord(text, { live: true });
  if (!word || (mustName && !word.names)) return null;
  await carryOut(lane, word, { isTyped, language });
  return word.kind;
}

/** "Carry on with the edit", once none is under way. Returns false for other words. */
export async function carryOn(lane: Lane, text: string): Promise<boolean> {
  const run = holdsEdit(lane) ? undefined : lastPaid(lane);
  const word = run && runWord(text);
  if (!run || word?.kind !== "resume" || !word.names || !word.clean) return false;
  await resume(lane, run.id, { via: "voice" });
  return true;
}

/**
 * Words that only stop, start or carry on something they don't name are about the edit in hand, never a
 * new one.
 */
export async function command(
  lane: Lane,
  text: string,
  language?: string | null,
): Promise<{ handled: boolean }> {
  if (await namedRun(lane, text, { language })) return { handled: true };
  const shape = holdsEdit(lane) ? controlShape(text, { video: true }) : null;
  if (!shape) return { handled: false };
  if (shape === "stop") await stopAll(lane, language);
  else tellHeld(lane, language);
  return { handled: true };
}

/** As the card of a change words its yes. A plan's card could mean another thing by it. */
const CHANGE_YES = /^(?:(?:yes|yeah|yep) )?make (?:the|that|this) change$/;

export function isChangeYes(transcript: string): boolean {
  return CHANGE_YES.test(normalize(transcript));
}

/** "Go ahead" and "do it" may answer something else that was said while the plan is on screen. */
const NAMES_START_RE = /\b(?:start|begin)\b/i;

/**
 * "Yes, start it" or "make the change", said to a card that is on screen, but not as the answer to its question. Moxel
 * says what the card waits for, and nothing starts. Returns false for other words.
 */
export function explainStart(lane: Lane, text: string, language: Language): boolean {
  const plan = waitingPlan(lane);
  const starts = NAMES_START_RE.test(text) && controlShape(text) === "start";
  if (!plan || !(starts || (plan.parent && isChangeYes(text)))) return false;
  tellPlan(lane, plan, language);
  return true;
}

const NAMES_FILM_RE = /\b(?:make|film)\b/i;

/**
 * "Make it", typed, or said when the question about a film no longer waits. It is no yes, so Moxel asks again. Returns
 * false for other words.
 */
export function explainFilm(lane: Lane, text: string, { isTyped }: { isTyped: boolean }): boolean {
  const film = newest(lane, ({ state }) => FILM_WAITS.has(state));
  if (!film || !NAMES_FILM_RE.test(text)) return false;
  const kind = film.state === "awaiting-price" ? "price" : "storyboard";
  if (spokenAnswer(text, kind) !== "yes") return false;
  askAgain(lane, film, { isTyped });
  return true;
}

/**
 * A start is never taken from here: it needs a card or a price that the user knew before speaking. Typed words
 * carry nothing on, either.
 */
async function carryOut(
  lane: Lane,
  { kind, names, clean }: RunWord,
  { isTyped, language }: RunWordOptions,
): Promise<void> {
  const parked = newestParked(lane);
  if (kind === "stop" && clean) await stopAll(lane, language);
  else if (kind === "resume" && parked && names && clean && !isTyped) {
    await resume(lane, parked.id, { via: "voice" });
  } else tellHeld(lane, language);
}

/** Its plan, or that of a change, is still to come, or can't be shown yet. */
const IN_PLANNING: ReadonlySet<string> = new Set([
  "intake",
  "analysing",
  "planned",
  "awaiting-approval",
  "revising",
]);
const FILM_WAITS: ReadonlySet<string> = new Set(["awaiting-price", "awaiting-storyboard"]);

type Language = string | null | undefined;

/** Says where the edit stands, when the words may neither start nor spend. */
function tellHeld(lane: Lane, language: Language): void {
  const plan = waitingPlan(lane);
  if (plan) return tellPlan(lane, plan, language);
  const film = newest(lane, ({ state }) => FILM_WAITS.has(state));
  if (film) {
    const { priceNotice, boardNotice } = STORY_LINES;
    const notice = film.state === "awaiting-price" ? priceNotice : boardNotice;
    return tell(lane, film, notice(runName(film)));
  }
  const parked = newestParked(lane);
  const budget = newest(lane, ({ state }) => state === "budget");
  if (parked) reply(lane, parked, language, (lines) => lines.carryOnNotice(runName(parked)));
  else if (budget) reply(lane, budget, language, (lines) => lines.budgetNotice(runName(budget)));
  else tellProgress(lane, language);
}

function waitingPlan(lane: Lane): EditRun | undefined {
  return newest(lane, (run) => run.state === "awaiting-approval" && planSeen(lane, run));
}

function tellPlan(lane: Lane, plan: EditRun, language: Language): void {
  reply(lane, plan, language, (lines) => planNotice(lane, plan, lines));
}

/** The user knows the plan: its card is on screen, or its price was heard to the end. */
function planSeen({ cards: [head] }: Lane, { id, batch, plan, priceHeard }: EditRun): boolean {
  const isUp = head?.seenAt !== undefined && (head.kind === "plan" || head.kind === "revision");
  return (isUp && head.runId === (batch ?? id)) || Boolean(plan?.hash && plan.hash === priceHeard);
}

function planNotice({ cards: [head], batches }: Lane, run: EditRun, lines: LineTable): string {
  if (run.parent && head?.kind === "revision")
    return lines.reviseNotice(run.project ?? runName(run));
  const count = batches.get(run.batch ?? "")?.runIds.length ?? 1;
  return lines.priceNotice(count > 1 ? `${count} recordings` : runName(run));
}

export async function stopAll(lane: Lane, language: Language): Promise<void> {
  const running = runsUnderWay(lane);
  /** Says itself whether it can be carried on. */
  const isOnly = running.length === 1;
  let stopped = 0;
  for (const run of running) {
    const answer = await stopRun(lane, run, { via: "voice", quiet: !isOnly, language });
    if (answer.ok) stopped += 1;
  }
  if (isOnly && stopped > 0) return;
  const ending = running.length > 0 ? undefined : newest(lane, isStopping); // asked to stop before
  const speaker = running[0] ?? ending ?? newest(lane, () => true);
  if (!speaker) return;
  const isStopped = stopped > 0 || ending !== undefined;
  reply(lane, speaker, language, (lines) => (isStopped ? lines.stopped : lines.noneToStop));
}

export function tellProgress(lane: Lane, language: Language): void {
  const run = newest(lane, (one) => (isStarted(one) && !isStopping(one)) || isReading(one));
  const ready = newest(lane, ({ state }) => state === "waiting-for-you");
  const planned = newest(lane, ({ state }) => IN_PLANNING.has(state));
  const stopping = newest(lane, isStopping);
  if (run?.state === "awaiting-broll" && run.broll) {
    tell(lane, run, BROLL_LINES.notice(runName(run), run.broll.proposals.length));
  } else if (run) reply(lane, run, language, ({ underWay }) => underWay(workLine(run)));
  else if (ready?.mode && !ready.film) {
    tell(lane, ready, STORY_LINES.organiseNotice(ready.delivery?.event));
  } else if (ready) {
    const name = ready.delivery?.project ?? runName(ready);
    reply(lane, ready, language, ({ importNotice }) => importNotice(name));
  } else if (planned) {
    // Its choices are being changed in the Edit Studio. No other plan comes before the user asks for it there.
    const isAside = lane.asidePlans.has(planned);
    reply(lane, planned, language, (lines) => (isAside ? lines.studioPlan : lines.planComing));
  } else if (stopping) reply(lane, stopping, language, ({ stopped }) => stopped);
}

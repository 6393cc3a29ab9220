/**
 * NAME     talk-turn: a spoken turn while the lane holds an edit
 * NOTES    Nothing is approved here. A yes goes the way of a card's tap.
 */
import { STORY_LINES } from "#main/editing/cards/index.ts";
import { sleep } from "#main/shared/async.ts";
import { attempt } from "#main/shared/errors.ts";
import { isLive } from "#main/editing/gates/run/lane-transition.ts";
import {
  namesEdit,
  namesProject,
  revisionTarget,
} from "#main/editing/gates/run/revision-target.ts";
import {
  isChangeRequest,
  laneTurn,
  type LaneTurn,
  normalizeTurn,
} from "#main/editing/gates/spoken-turns/lane-turn.ts";
import { controlShape } from "#main/editing/gates/run-words/index.ts";
import { isShowEditorWords } from "#main/editing/gates/spoken-turns/editor-words.ts";
import { isNewEditAsk } from "#main/editing/gates/video-turn/index.ts";
import {
  controlsMoxel,
  speaksOfEdit,
  speaksOfMovie,
} from "#main/editing/gates/video-turn/names-edit.ts";
import { spokenCommand } from "#main/jobs/gates/spoken-answer/index.ts";
import type { Yes } from "#main/jobs/runner/types.ts";
import { isReading, isStarted } from "../cards/activity.ts";
import { reply, tell } from "../cards/questions.ts";
import type { LastAsked, Lane, Question } from "../context.ts";
import { exportWaits, setAsideExport } from "../export/export.ts";
import { hasMovie, lastExported, openMovie } from "../export/result-actions.ts";
import { canMean } from "../revision/film-in-front.ts";
import { revise } from "../revision/revise.ts";
import { deliveredRuns, isDelivered } from "../revision/versions.ts";
import { resume } from "../run/recover.ts";
import { planToChange } from "../plan/changed-plan.ts";
import { requestEdit } from "../plan/request.ts";
import { type EditRun, runName } from "../run/run-record.ts";
import { runsUnderWay } from "../run/stop.ts";
import { storyChange } from "../story/storyboard.ts";
import { FINAL_CUT_RE, onDelivered } from "./delivered-words.ts";
import { namedYes } from "./named-yes.ts";
import {
  explainFilm,
  explainStart,
  isChangeYes,
  namedRun,
  newest,
  newestParked,
  type RunWordOptions,
  stopAll,
  tellProgress,
} from "./run-words.ts";
import { askWhatToChange, planWish, saysChange } from "./plan-wishes.ts";
import { editorTarget, showInEditor } from "./kept-edit.ts";
import { answerQuestion, answerTo, type Hold, liveQuestions, questionBefore } from "./answers.ts";

/** How long a change waits for an export's card to be taken down. */
const EXPORT_END_POLLS = 50;
const EXPORT_END_POLL_MS = 100;

/** What is in front while the user speaks or types. */
export interface Front {
  /** The project that Final Cut Pro shows. */
  front?: string | null;
  /** False over another app, where no delivered edit takes a change. */
  finalCutFront?: boolean;
  /** What is on the screen. */
  scene?: unknown;
  /** Language of the words. */
  language?: string | null;
}

export interface TalkTurn extends Hold, Front {
  turnId?: string | null;
  promptWaiting?: boolean;
  promptAnswer?: "approve" | "deny" | null;
  cardWords?: boolean;
  /** The ids of the runs that drive the input now. */
  inputRuns?: readonly string[];
  /** Another app is in front, which the words could be about. */
  elsewhere?: boolean;
  /** A plan is in front in the Edit Studio, where its choices are changed. */
  planInStudio?: boolean;
}

export async function turn(
  lane: Lane,
  transcript: string,
  {
    heldSince,
    promptWaiting,
    promptAnswer,
    cardWords,
    inputRuns = [],
    elsewhere = false,
    planInStudio = false,
    ...where
  }: TalkTurn = {},
): Promise<{ handled: boolean; kind: string }> {
  const { language = null } = where;
  const hold = { language, ...(heldSince !== undefined && { heldSince }) };
  const [pending] = liveQuestions(lane, hold);
  const asked = questionBefore(lane, hold);
  if (elsewhere && !isForLane(lane, transcript, pending, asked))
    return { handled: false, kind: "none" };
  const runs = [...lane.runs.values()];
  const isOtherRun = inputRuns.some((id) =>
    runs.every(({ operator }) => operator?.sessionId !== id),
  );
  const isChangeable = hasEdits(lane, transcript, where);
  const question = pending ?? asked;
  const verdict = laneTurn({
    transcript,
    command: spokenCommand(transcript),
    pending: question ? { kind: question.kind } : null,
    answer: pending && answerTo(pending, transcript),
    answerNamed: pending && answerTo(pending, transcript, { named: true }),
    promptWaiting: promptWaiting === true,
    promptAnswer,
    cardWords: cardWords === true,
    live: runsUnderWay(lane).length,
    started: hasStarted(lane),
    interrupted: newestParked(lane) !== undefined,
    delivered: isChangeable,
    movie: runs.some(hasMovie),
    board: runs.some(hasBoard) && !isNewEditAsk(transcript, { studioFront: true }),
    editor: editorTarget(lane) !== null,
  });
  // While something else drives the input, a bare "stop" is for that.
  const kind = isOtherRun && verdict.kind === "stop" ? "none" : verdict.kind;
  if (kind === "none" && (await namedYes(lane, transcript, hold))) {
    return { handled: true, kind: "answer" };
  }
  if (kind === "none" || kind === "revise") {
    // "Scrap the edit" is no task, and no change.
    const said = await namedRun(lane, transcript, { mustName: isOtherRun, language });
    if (said) return { handled: true, kind: said };
  }
  const isNoChange = kind === "none" || (kind === "revise" && isChangeYes(transcript));
  const isForCard = isNoChange && !promptWaiting && !isOtherRun;
  const isExplained = () =>
    explainStart(lane, transcript, language) || explainFilm(lane, transcript, { isTyped: false });
  if (isForCard && isExplained()) return { handled: true, kind: "start" };
  if (isForCard && !planInStudio && saysChange(lane, transcript, asked) && askWhatToChange(lane))
    return { handled: true, kind: "plan" };
  if ((kind === "none" || kind === "revise") && !promptWaiting && !isOtherRun) {
    if (await onDelivered(lane, transcript, where)) return { handled: true, kind: "open" };
    const isWish = !planInStudio && (kind === "none" || planToChange(lane) !== undefined);
    if (isWish && (await planWish(lane, transcript, { entry: "voice", language })))
      return { handled: true, kind: "plan" };
  }
  if (kind === "revise") {
    await endWaitingExports(lane);
    const delivered = recentEdits(lane, transcript, where);
    return change(lane, transcript, { ...where, delivered });
  }
  if (kind === "board") return { handled: await changeBoard(lane, transcript, "voice"), kind };
  if (kind === "none") return { handled: false, kind };
  const handled =
    kind === "answer"
      ? (await answerQuestion(lane, transcript, hold)).handled
      : await carryOut(lane, verdict, language);
  return { handled, kind };
}

/** Over another app, only words that name the edit, or that answer what the lane has just asked, are for the lane. */
function isForLane(
  lane: Lane,
  transcript: string,
  pending: Question | undefined,
  asked: LastAsked | null,
): boolean {
  const words = normalizeTurn(transcript);
  if (speaksOfEdit(words) || isShowEditorWords(words) || controlsMoxel(words)) return true;
  if (FINAL_CUT_RE.test(words)) return true;
  if ([...lane.runs.values()].some((run) => namesEdit(words, runName(run)))) return true;
  // "Start it", while a plan's card is on screen
  if (lane.cards[0]?.seenAt !== undefined && controlShape(transcript) === "start") return true;
  if (saysChange(lane, transcript, asked)) return true;
  // "Tell me what to change."
  if (planToChange(lane) !== undefined) return true;
  if (asked && saysWhatToChange(transcript, asked)) return true;
  return pending !== undefined && answerTo(pending, transcript) !== null;
}

function saysWhatToChange(transcript: string, { kind }: LastAsked): boolean {
  if (!speaksOfMovie(normalizeTurn(transcript))) return false;
  if (kind === "start") return isChangeRequest(transcript);
  const board = kind === "storyboard";
  return board && laneTurn({ transcript, pending: { kind }, board }).kind === "board";
}

const hasStarted = (lane: Lane): boolean =>
  newest(lane, (run) => isStarted(run) || isReading(run)) !== undefined;

async function carryOut(lane: Lane, { kind }: LaneTurn, language: string | null): Promise<boolean> {
  if (kind === "which") {
    const run = newest(lane, () => true);
    if (run) reply(lane, run, language, ({ whichPrompt }) => whichPrompt);
    return true;
  }
  if (kind === "stop") await stopAll(lane, language);
  else if (kind === "status") tellProgress(lane, language);
  else if (kind === "resume") {
    const run = newestParked(lane);
    if (!run) return false;
    await resume(lane, run.id, { via: "voice" });
  } else if (kind === "open-movie") {
    const run = await lastExported(lane);
    if (!run) return false;
    await openMovie(lane, run.id);
  } else if (kind === "show") {
    const target = editorTarget(lane);
    return target !== null && (await showInEditor(lane, target.runId)).ok;
  } else return false;
  return true;
}

const hasBoard = ({ state }: EditRun): boolean => state === "awaiting-storyboard";

/** Nothing is approved by it. */
async function changeBoard(lane: Lane, request: string, via: Yes): Promise<boolean> {
  const run = newest(lane, hasBoard);
  if (!run) return false;
  const changed = await storyChange(lane, run.id, { request, via });
  if (!changed.ok && changed.error === "starting") tell(lane, run, STORY_LINES.filmBusy);
  return true;
}

/** "Make a film from my clips" changes no edit. */
function canChange(lane: Lane, words: string, { finalCutFront }: Front): boolean {
  const asksForFilm = Boolean(attempt(() => lane.deps.storyAsk(words, { app: null })));
  return lane.deps.flags().enabled && finalCutFront !== false && !asksForFilm;
}

/** The delivered edits that `words` can change. */
function recentEdits(lane: Lane, words: string, where: Front): EditRun[] {
  if (!canChange(lane, words, where)) return [];
  return deliveredRuns(lane, where.front).filter((run) => canMean(run, words, where.scene));
}

function hasEdits(lane: Lane, words: string, where: Front): boolean {
  const isWaiting = [...lane.runs.values()].some(exportWaits);
  return (isWaiting && canChange(lane, words, where)) || recentEdits(lane, words, where).length > 0;
}

/** The movie of the changed version is offered instead. No change is made while a plan waits for its yes. */
async function endWaitingExports(lane: Lane): Promise<void> {
  const runs = [...lane.runs.values()];
  if (runs.some(({ state }) => state === "awaiting-approval")) return;
  const ending = runs.filter((run) => setAsideExport(lane, run));
  for (let left = EXPORT_END_POLLS; left > 0 && !ending.every(isDelivered); left -= 1) {
    await sleep(lane.deps.clock, EXPORT_END_POLL_MS);
  }
}

/** A storyboard can wait for days. Once an edit has been delivered after it, typed words are about that edit. */
function isBoardMeant(lane: Lane, where: Front): boolean {
  const edits = deliveredRuns(lane, where.front);
  const latest = newest(lane, (run) => hasBoard(run) || exportWaits(run) || edits.includes(run));
  return latest !== undefined && hasBoard(latest) && !isEditInFront(lane, where);
}

/** The title in front names an edit of ours. */
function isEditInFront(lane: Lane, { front }: Front): boolean {
  return [...lane.runs.values()].some(({ delivery, undone }) => {
    const project = delivery?.project;
    return !undone && Boolean(front && project && namesProject(front, project));
  });
}

function targetOf(lane: Lane, words: string, front: string | null, runs: readonly EditRun[]) {
  return revisionTarget({
    words,
    front,
    now: lane.deps.clock.now(),
    runs: runs.map(({ id, state, delivery, project, deliveredAt }) => ({
      runId: id,
      state,
      project: delivery?.project ?? project,
      deliveredAt,
    })),
  });
}

/** Words that name another edit, or none, ask for a new one. */
async function change(
  lane: Lane,
  transcript: string,
  options: Omit<TalkTurn, "heldSince"> & { delivered: EditRun[] },
): Promise<{ handled: true; kind: string }> {
  const { front = null, delivered, scene, turnId, language = null } = options;
  const target = targetOf(lane, transcript, front, delivered);
  if (target.kind === "revision") {
    await revise(lane, target.runId, transcript, { via: "voice", language });
    return { handled: true, kind: "revise" };
  }
  const request = { entry: "voice" as const, text: transcript, scene, language };
  await requestEdit(lane, { ...request, ...(turnId && { turnId }) });
  return { handled: true, kind: "new" };
}

/** Typed words that stop the edit in hand, ask after it or change its plan. They start nothing. */
export async function typedCommand(
  lane: Lane,
  text: string,
  options: Omit<RunWordOptions, "isTyped"> & Pick<TalkTurn, "elsewhere" | "planInStudio"> = {},
): Promise<{ handled: boolean; line?: string }> {
  if (await namedRun(lane, text, { ...options, isTyped: true })) return { handled: true };
  const { kind } = laneTurn({
    transcript: text,
    command: spokenCommand(text),
    live: runsUnderWay(lane).length,
    started: hasStarted(lane),
  });
  if (kind === "none" && !options.mustName) {
    const { language, elsewhere, planInStudio } = options;
    const isForPlan =
      !planInStudio && (!elsewhere || isForLane(lane, text, undefined, questionBefore(lane, {})));
    if (explainFilm(lane, text, { isTyped: true })) return { handled: true };
    const wish = isForPlan && (await planWish(lane, text, { entry: "typed", language }));
    if (wish) return { handled: true, ...wish };
    if (await onDelivered(lane, text, { language: language ?? null })) return { handled: true };
  }
  // "How far are you?" may be about something else that is running.
  if (kind !== "status" || options.mustName) return { handled: false };
  tellProgress(lane, options.language);
  return { handled: true };
}

/**
 * A typed line changes an edit, or a storyboard that waits, as a spoken one does. A typed yes approves nothing. An empty
 * `line`: the lane has said what it did.
 */
export async function typedChange(
  lane: Lane,
  text: string,
  where: Front,
): Promise<
  { handled: false } | { handled: true; kind: "revise" | "board"; ok: boolean; line?: string }
> {
  const board = isBoardMeant(lane, where);
  const isForBoard = board && laneTurn({ transcript: text, board }).kind === "board";
  if (isForBoard && where.finalCutFront !== false) {
    await changeBoard(lane, text, "click");
    return { handled: true, kind: "board", ok: true, line: "" };
  }
  const isChange = isChangeRequest(text);
  if (!isChange || !hasEdits(lane, text, where)) return { handled: false };
  await endWaitingExports(lane);
  const delivered = recentEdits(lane, text, where);
  const target = targetOf(lane, text, where.front ?? null, delivered);
  if (target.kind !== "revision") return { handled: false };
  const { language = null } = where;
  const revised = await revise(lane, target.runId, text, { via: "typed", language });
  const line = revised.ok ? undefined : revised.line;
  return { handled: true, kind: "revise", ok: revised.ok, ...(line && { line }) };
}

/** What routing needs, to decide whether a turn is offered to the lane. */
export function context(lane: Lane, { front, ...hold }: Hold & Pick<Front, "front">) {
  const live = [...lane.runs.values()].filter(({ state }) => isLive(state)).map(({ id }) => id);
  const [pending] = liveQuestions(lane, hold);
  return {
    live,
    pending: pending ? { kind: pending.kind } : null,
    turnGate: pending !== undefined || live.length > 0 || deliveredRuns(lane, front).length > 0,
    editor: editorTarget(lane) !== null,
    changing: planToChange(lane) !== undefined,
  };
}

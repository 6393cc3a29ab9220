/**
 * NAME     step: what video editing does with the words of a spoken turn
 * PURPOSE  They are offered to the edit in hand before they can be a command, and ask for a new edit only once their lane is
 *          known. So an edit never becomes a screen-control run.
 * SCOPE    createVideoStep
 */
import { spokenTarget } from "#main/editing/gates/spoken-turns/spoken-target.ts";
import { isNewEditAsk } from "#main/editing/gates/video-turn/index.ts";
import { EDIT_QUESTION_LINES, QUESTION_LINES } from "#main/jobs/voice-video/question-lines.ts";
import {
  classifyTalkIntent,
  normalize,
  VIDEO_INTENT,
} from "#main/moxel/routing/talk-intent/index.ts";
import type { Handled, RoutedTurn, Step } from "#main/moxel/routing/turn/routed-turn.ts";
import { readCardAnswer } from "#main/moxel/routing/turn/turn-offers.ts";
import { createLog } from "#main/shared/log.ts";
import { studioStep } from "#page/lib/common/studio-words.ts";
import type { EditingLane } from "./lane.ts";
import { openEdit, type OpenEditDeps } from "./open-edit.ts";
import { FINAL_CUT, type VideoDeps, type VideoTurns } from "./video-turns.ts";

const log = createLog("talk");

const FINAL_CUT_RE = /^com\.apple\.finalcut(?:trial|app)?$/i;
const LANE_TURN: Handled = { route: "lane", reason: "lane-turn" };
const EDIT_COMMAND: Handled = { route: "lane", reason: "edit-command" };

export interface VideoStepDeps extends VideoDeps, OpenEditDeps {
  /** Returns true if the words ask to learn the user's editing style. */
  learnStyle: (words: string) => boolean;
  /** Takes "stop the edit" and the like while the lane has no edit in hand. */
  editCommand: (turn: RoutedTurn) => Promise<boolean>;
}

export function createVideoStep(deps: VideoStepDeps, video: VideoTurns): Step {
  const offers: readonly Step[] = [
    (turn) => pressInStudio(turn, deps),
    (turn) => offerToLane(turn, deps, video),
    ({ question }) => (deps.learnStyle(question.words) ? { route: "learn-style" } : null),
    (turn) => openLastEdit(turn, deps),
    (turn) => offerToStudio(turn, deps, video),
    async (turn) => ((await deps.editCommand(turn)) ? EDIT_COMMAND : null),
  ];
  return async (turn) => {
    turn.claim = (placed) => takeRequest(placed, video);
    const answered = await answerQuestion(turn, deps);
    // Otherwise, a "cancel" for the agent's card would stop the edit that is being made.
    if (answered || !turn.question.words || readCardAnswer(turn, deps.neighbours)) return answered;
    for (const offer of offers) {
      if (turn.isStale() || turn.question.signal.aborted) return null;
      const handled = await offer(turn);
      if (handled) return handled;
    }
    return null;
  };
}

function takeRequest(
  { question, verdict, app, scene }: RoutedTurn,
  video: VideoTurns,
): Handled | null {
  const { words } = question;
  // The router model may have moved the turn out of the video lane.
  if (question.given || verdict.regexIntent === VIDEO_INTENT) return null;
  const isEdit =
    verdict.intent === VIDEO_INTENT ||
    (verdict.intent === "task"
      ? video.isVideoTask(words, { app }) || video.keptEditFor(words, { app }) !== null
      : video.isVideoTurn(words, { app }));
  if (!isEdit) return null;
  video.toVideoTeam(words, { scene, turnId: question.id });
  return { route: "video-team", reason: verdict.reason };
}

// ---- the edit in hand

/** What the words would mean to the agent's consent prompt. */
function readAsPromptAnswer(
  { question: { words } }: RoutedTurn,
  { neighbours: { agentCards } }: Pick<VideoDeps, "neighbours">,
) {
  const promptWaiting = !!agentCards?.pending();
  return {
    promptWaiting,
    promptAnswer: (promptWaiting && agentCards?.matchConsentPhrase(words)) || null,
    /** The words are the card's own "allow once". */
    cardWords: normalize(words).text === "allow once",
  };
}

async function answerQuestion(turn: RoutedTurn, deps: VideoDeps): Promise<Handled | null> {
  const { editing: lane } = deps;
  const { question, heldSince } = turn;
  const { words } = question;
  const { pending } = lane.context({ front: null, heldSince });
  if (!pending) return words ? explainOverlap(turn, deps) : null;

  const { kind } = pending;
  const { promptAnswer: prompt, ...card } = readAsPromptAnswer(turn, deps);
  const target = spokenTarget({
    ...card,
    prompt,
    lane: lane.answerIn(words, kind, { named: false }),
    laneNamed: lane.answerIn(words, kind, { named: true }),
  });
  if (target === "which") return sayWhich(lane, kind);
  if (target === "lane") {
    const answer = await lane.answer(words, { heldSince }).catch((error: unknown) => {
      log.warn("the editing lane could not take an answer:", error);
      return null;
    });
    if (turn.isStale()) return null;
    if (answer?.handled) return LANE_TURN;
  }
  // This hold was the question's one chance by voice, unless the words were meant for the prompt.
  if (target !== "prompt") lane.forgo({ heldSince });
  return null;
}

/** A question that the hold overlapped is never answered by it, though the user may have meant to. */
function explainOverlap(turn: RoutedTurn, deps: VideoDeps): Handled | null {
  const { editing: lane } = deps;
  const question = lane.overlapped({ heldSince: turn.heldSince });
  if (!question) return null;
  const heardKind = question.heard ? question.kind : "";
  const { promptAnswer, cardWords } = readAsPromptAnswer(turn, deps);
  if (promptAnswer && !cardWords) return sayWhich(lane, heardKind);

  const answer = (named: boolean) => lane.answerIn(turn.question.words, question.kind, { named });
  if (answer(false) !== "yes" || answer(true) === "yes") return null;
  lane.sayVideoLine(EDIT_QUESTION_LINES.how.get(heardKind) ?? QUESTION_LINES.sayCard);
  return LANE_TURN;
}

function sayWhich(lane: EditingLane, kind: string): Handled {
  lane.sayVideoLine(EDIT_QUESTION_LINES.which.get(kind) ?? QUESTION_LINES.whichCard);
  return LANE_TURN;
}

/** "Play it" over the Edit Studio means the edit there, not the movie of an earlier one. */
function pressInStudio({ question }: RoutedTurn, { studio }: VideoDeps): Handled | null {
  if (studio.inFront()?.mode !== "editor") return null;
  const step = studioStep(normalize(question.words).text);
  if (!step) return null;
  studio.step(step);
  return { route: "studio-step", reason: "studio-front" };
}

async function offerToLane(
  turn: RoutedTurn,
  deps: VideoDeps,
  video: VideoTurns,
): Promise<Handled | null> {
  const { editing: lane, studio } = deps;
  const { question, scene } = turn;
  const { words } = question;
  const view = laneView(turn);
  const { turnGate, live, pending, editor, changing } = lane.context(view);
  // A delivered edit takes a change only over its editor, not in any app on a later day.
  const isAboutEdit = turnGate && (view.finalCutFront || live.length > 0 || pending !== null);
  // An edit that was kept out of Final Cut goes there whenever the user says so.
  const isForFinalCut = studioStep(normalize(words).text) === "final-cut";
  if (!isAboutEdit && !editor && !changing && !isForFinalCut) return null;

  const { handled, kind } = await lane.turn(words, {
    ...view,
    ...readAsPromptAnswer(turn, deps),
    scene,
    turnId: question.id,
    elsewhere: video.isElsewhere(turn.app),
    planInStudio: studio.inFront()?.mode === "plan",
  });
  if (!handled) return null;
  log.debug(`editing lane turn=${kind} (routing skipped)`);
  return LANE_TURN;
}

/** `front` is the project that Final Cut Pro shows. */
function laneView({ app, scene, heldSince }: RoutedTurn) {
  const finalCutFront = FINAL_CUT_RE.test(app);
  const front = (finalCutFront && (scene?.docTitle || scene?.windowTitle)) || null;
  return { front, finalCutFront, heldSince };
}

async function openLastEdit(turn: RoutedTurn, deps: VideoStepDeps): Promise<Handled | null> {
  const isTried = deps.editing.context(laneView(turn)).editor;
  const line = await openEdit(turn.question.words, deps, { isTried });
  if (line === null) return null;
  if (line === "") return LANE_TURN;
  if (!turn.isStale()) deps.editing.sayVideoLine(line);
  return { route: "lane", reason: "no-editor-edit" };
}

function offerToStudio(
  { question }: RoutedTurn,
  { studio }: VideoDeps,
  video: VideoTurns,
): Handled | null {
  const { words } = question;
  if (!studio.inFront() || isNewEditAsk(words, { studioFront: false })) return null;
  if (isNewEditAsk(words, { studioFront: true })) {
    video.toVideoTeam(words, { turnId: question.id });
    return {};
  }

  const isChange =
    studioStep(normalize(words).text) !== null ||
    video.isVideoTurn(words, { studioFront: true }) ||
    (classifyTalkIntent(words, { app: FINAL_CUT }).intent === "task" &&
      video.isVideoTask(words, { studioFront: true }));
  if (!isChange) return null;
  studio.ask(words, "voice").catch((error: unknown) => log.warn("Studio ask failed:", error));
  return { route: "studio-change", reason: "studio-front" };
}

/**
 * NAME     routing-rig: the routing steps over stand-in features
 * PURPOSE  Tests and the benchmark send words through the real list and see where they went.
 * SCOPE    createRoutingRig, and the stand-ins for its neighbours, which read words by the rules that ship.
 */
import { openPermit } from "#main/agents/gates/open-target/index.ts";
import {
  matchCardAnswer,
  matchConsentPhrase,
  spokenAnswerCounts,
} from "#main/agents/cua/consent/spoken-consent.ts";
import { answerFor } from "#main/editing/lane/spoken-turns/answers.ts";
import { createVideoForRouting } from "#main/main-impl/video/turns/index.ts";
import type { EditingLane, Studio } from "#main/main-impl/video/turns/lane.ts";
import type { VideoStepDeps } from "#main/main-impl/video/turns/step.ts";
import { hostOf, isBrowser, isCallApp, isMeetingHost } from "#main/notetaker/call-apps/index.ts";
import type { TurnRoute } from "#main/moxel/talk/answer-turn.ts";
import type { CommitResult } from "#main/moxel/talk/talk-mode/types.ts";
import type { Question } from "#main/moxel/question/question.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import { createTurnState } from "#main/moxel/talk/turn-state.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { AgentCards, Neighbours, Notetaker } from "#main/moxel/routing/neighbours.ts";
import { createWordRules } from "#main/moxel/routing/steps/classify.ts";
import { createOwnSteps, type OwnStepsDeps } from "#main/moxel/routing/steps/index.ts";
import { noVideo } from "#main/moxel/routing/steps/no-video.ts";
import { createTurnRouter } from "#main/moxel/routing/turn/commit-turn.ts";
import type { TurnScene } from "#main/moxel/routing/turn/routed-turn.ts";
import { createTestBargeIn } from "./question.ts";

/**
 * Any dependency of the routing or video steps can be replaced here. The editing lane and the
 * studio are left out of the video part because they come in through `neighbours`.
 */
export interface RigOptions
  extends
    Partial<Omit<OwnStepsDeps, "neighbours">>,
    Partial<Omit<VideoStepDeps, "editing" | "studio" | "neighbours">> {
  clock: Clock;
  /** With an editing lane, the video feature is on. */
  neighbours?: Partial<Neighbours> & { editing?: EditingLane; studio?: Studio };
  front?: Partial<TurnScene>;
  /** The router model's answer. Without one, the router model is off. */
  lane?: [choice: string, confidence: number];
  /** The reply to the do-or-ask check. `knows`: it was told what was said before. */
  check?: string | ((knows: boolean) => string);
  usualLanguage?: string;
  /** A packaged build asks the router model less. */
  isPackaged?: boolean;
}

export function createRoutingRig({
  front,
  lane,
  check = "ASK",
  usualLanguage = "en",
  isPackaged = false,
  ...given
}: RigOptions) {
  const { clock } = given;
  // The editing lane and studio are taken out here, since they feed the video feature and are not
  // neighbours themselves.
  const { editing, studio = CLOSED_STUDIO, ...others } = given.neighbours ?? {};
  /** What the user would notice, in order. */
  const did: string[] = [];
  /** The models that were sent the words. */
  const asked: string[] = [];
  const answers: (TurnRoute & Pick<Question, "given">)[] = [];
  // One turn state is shared by the barge-in, which gets it below, and by `hear`, which compares
  // its talkTurnGen.
  const state = createTurnState();
  const questions = createQuestions(clock);
  const rules = createWordRules(clock, questions, () => usualLanguage);
  const scene = { app: "", appName: "", url: "", windowTitle: "", docTitle: "", ...front };
  // Entries in `did` begin with how the user would notice them: say, card, notice, ack, answer or
  // end.
  const say = (line: string) => void did.push(`say ${line}`);

  // Video starts as noVideo, because the video feature needs this object before it can be built
  // itself.
  const neighbours: Neighbours = { video: noVideo(say), ...others };
  const video = createVideoForRouting({
    editing: editing ?? standInEditing(),
    studio,
    peekScene: () => scene,
    now: () => clock.now(),
    isOwnApp: () => false,
    isQuietApp: (app) => app === "com.apple.finder",
    openPermit: (words, app) => openPermit(words, { front: app, defaultBrowser: "Safari" }),
    isVideoOn: () => true,
    isStudioAllowed: () => true,
    isRunLive: () => false,
    tellVideoOff: (line) => did.push(`card ${line}`),
    notice: (line) => void did.push(`notice ${line}`),
    learnStyle: () => false,
    editCommand: async () => false,
    ...given,
    neighbours,
  });
  // Done before createOwnSteps receives the neighbours. It also replaces a `video` that the test
  // passed in.
  if (editing) neighbours.video = video.requests;
  const router: OwnStepsDeps["router"] = {
    isEnabled: () => !!lane,
    skipsRoutingLanes: () => isPackaged,
    // Returns the test's choice and confidence whatever the words are, and notes that the router
    // model was asked.
    async decideSafe() {
      asked.push("router");
      const answers = { lane: { choice: lane?.[0], confidence: lane?.[1] } };
      return { model: "stand-in", answers, usage: null };
    },
  };
  const steps = createOwnSteps({
    say,
    rules,
    router,
    createProvider: () => ({
      ready: true,
      // The whole reply arrives as one token and is also returned. A `check` function is told
      // whether the prompt carried a history, so a test can answer differently with and without
      // context.
      async stream({ onToken, prompt }) {
        asked.push("do-or-ask");
        const reply = typeof check === "string" ? check : check(prompt?.history !== undefined);
        onToken?.(reply);
        return reply;
      },
    }),
    async answerTurn(question, route) {
      // The reply and its lane are written on the question's record, so that a later question can
      // find what was answered before.
      Object.assign(questions.answering(question), { written: "An answer.", lane: route.intent });
      did.push(`answer ${route.intent}`);
      answers.push({ ...route, given: question.given });
      // Only these fields are filled. The double cast hides the rest from the type checker, so a
      // step that reads another field gets undefined.
      return {
        text: "An answer.",
        beats: [],
        task: null,
        claimed: false,
      } as Partial<CommitResult> as CommitResult;
    },
    turnSourcesStep: async ({ intent }) => ({ intent }),
    stageAck: (intent) => void did.push(`ack ${intent}`),
    stageSelectionUnread: () => false,
    steerSession: () => false,
    walkStopTurn: () => false,
    liveWalk: () => null,
    otherWorkUnderWay: () => false,
    stopRuns: () => {},
    changeRun: async () => false,
    keepWalkGoal: () => {},
    cancelFolderRead: () => {},
    releaseRun: () => {},
    markTurn: () => {},
    log: () => {},
    ...given,
    neighbours,
  });
  // Replaces the step after creation, so with an editing lane this one wins over what
  // createOwnSteps made.
  if (editing) steps.video = video.step;
  const routeTurn = createTurnRouter({
    steps,
    peekScene: () => scene,
    peekRegionBox: () => null,
    // Empty parts are dropped: the marks "a", undefined and "b" are noted as "end a b".
    endHandledTurn: (...mark) => void did.push(["end", ...mark].filter(Boolean).join(" ")),
  });

  /** Begins a newer turn, as a hold does. */
  function supersede() {
    // Every question gets the same id, so turns are told apart by their record or by talkTurnGen,
    // not by id.
    const question = questions.open({ by: "keys", id: "turn-1" });
    questions.begin(question);
    return question;
  }
  // Registered before the rig is returned, so the barge-in runs for the first question too.
  questions.onBegin(createTestBargeIn({ turn: state }));

  /** `isStopped`: the user pressed Stop before the words had been heard. */
  async function hear(
    words: string,
    {
      isStopped = false,
      isIncomplete = false,
      overApp = null,
    }: { isStopped?: boolean; isIncomplete?: boolean; overApp?: string | null } = {},
  ): Promise<string[]> {
    // The words are added once the question has begun, as they are known only after the hold.
    const question = Object.assign(supersede(), { words });
    if (isStopped) questions.stop();
    // Emptied after the new turn has begun and any stop is done, so the result lists only what
    // routing did. `asked` and `answers` are not emptied and grow over several calls.
    did.length = 0;
    // Read after this turn has begun. A change of talkTurnGen while routeTurn is waiting, as when
    // a test supersedes the turn, then makes isStale true.
    const gen = state.talkTurnGen;
    // The hold is given as 2000 ms long and ending now: with the clock at 10000 it began at 8000.
    // The test clock does not have to move.
    await routeTurn({
      question,
      isIncomplete,
      isStale: () => gen !== state.talkTurnGen,
      heldSince: clock.now() - 2000,
      releasedAt: clock.now(),
      durationMs: 2000,
      overApp,
      logTurn: null,
    });
    // A copy, because the next call empties `did` itself.
    return [...did];
  }
  return {
    hear,
    supersede,
    stop: () => questions.stop(),
    did,
    asked,
    answers,
    steps,
    state,
    rules,
    router,
    neighbours,
    video: video.turns,
  };
}

/**
 * Declared below its use as a default, which works because the default is read only when a rig is
 * created.
 */
const CLOSED_STUDIO: Studio = {
  inFront: () => null,
  isOpen: () => false,
  ask: async () => {},
  step() {},
};

/** An editing lane with no edit and no question. `calls` lists what it was asked to do. */
export function standInEditing(
  given: Partial<EditingLane> = {},
): EditingLane & { calls: string[] } {
  const calls: string[] = [];
  // Notes the call, then returns the result through the comma operator, so each member stays one
  // expression. A function passed in `given` replaces the whole member and is not listed in
  // `calls`.
  const record = <Result>(call: string, result: Result): Result => (calls.push(call), result);
  return {
    calls,
    context: () => ({
      live: [],
      pending: null,
      turnGate: false,
      editor: false,
      changing: false,
    }),
    answer: async () => record("answer", { handled: true }),
    forgo: () => record("forgo", undefined),
    overlapped: () => null,
    repliesToPrice: () => false,
    turn: async (_words, { front }) => record(`turn ${front}`, { handled: true }),
    typedCommand: async () => ({ handled: false }),
    typedChange: async () => ({ handled: false }),
    enter: async ({ entry }) => record(`enter ${entry}`, { ok: true }),
    revise: async (runId) => record(`revise ${runId}`, { ok: true }),
    editorTarget: () => null,
    showInEditor: async (runId) => record(`show ${runId}`, { ok: true }),
    keptInEditor: () => false,
    // Each line is its own key, so a test sees which line was chosen without depending on its
    // wording.
    linesOf: () => ({
      off: "off",
      typed: "typed",
      editorRefused: "editorRefused",
      editorOffOpen: "editorOffOpen",
      noEditorEdit: "noEditorEdit",
    }),
    sayVideoLine: (line) => record(`say ${line}`, undefined),
    // Reads the answer by the shipped rules, which take the kind before the words.
    answerIn: (words, kind, options) => answerFor(kind, words, options),
    ...given,
  };
}

/** A Notetaker that is not recording. */
export function standInNotetaker(given: Partial<Notetaker> = {}): Notetaker {
  // The recording is faked, but apps and hosts are recognised by the real functions.
  return {
    isRecording: () => false,
    notesByVoice() {},
    noticeAnswerBySpeech: () => false,
    isCallApp,
    isBrowser,
    hostOf,
    isMeetingHost,
    ...given,
  };
}

/** The agent's cards, with one that asks. */
export function standInCards(
  prompt: ReturnType<AgentCards["pending"]>,
  given: Partial<AgentCards> = {},
): AgentCards {
  // The same prompt stays pending however often it is answered, since answer() does nothing. Pass
  // `given` to record answers or to let the card close.
  return {
    pending: () => prompt,
    matchConsentPhrase,
    matchCardAnswer,
    spokenAnswerCounts,
    answer() {},
    answerInWords: () => false,
    ...given,
  };
}

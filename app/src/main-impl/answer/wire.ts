/**
 * NAME     wire: sets up typed questions and their answers
 * PURPOSE  Sends a typed question to the model with a picture and a list of the controls of the app in front.
 * SCOPE    The `answer` feature.
 */
import { type PageQuestion, registerAnswerIpc } from "#main/answer/ipc/answer.ts";
import { createAnswerLane, type OnAnswer, type TypedTurnParts } from "#main/answer/lane.ts";
import type { Question, ScreenPicture } from "#main/moxel/question/question.ts";
import { TALK_CAPTURE_EDGE } from "#main/moxel/talk/turn-view.ts";
import { platform } from "#main/platform/index.ts";
import { withFailover } from "#main/providers/provider-failover.ts";
import type { CaptureMeta } from "#main/screen/capture/screen.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { createTaskTagHold } from "#page/lib/moxel/script/task-tag-hold.ts";
import {
  bindTypedWords,
  routeTyped,
  type TypedRecord,
} from "#page/lib/moxel/script/typed-words.ts";
import type { Core } from "../core/contract.ts";
import { createParts } from "../core/parts.ts";
import { keepLeftQuestion } from "../home/left-question.ts";
import { createScreenNotice } from "../screen/screen-notice.ts";
import type { Answer, AnswerParts } from "./contract.ts";
import { tellTypedFailure } from "./failure-telling.ts";
import { createOwnWindow } from "./own-window.ts";
import { createTypedRecords, listControls } from "./typed-record.ts";

/** Words that are not sent within this time are a draft that was left in the box. */
const TYPING_MAX_MS = 60_000;

const RESIDENT_PHASES = { "first-word": "composing", failed: "error", ended: "done" } as const;

export function wire(core: Core): Answer {
  const { state, send, clock, models } = core;
  const { scenes, residentFeed } = core.overlays;
  const parts = createParts<AnswerParts>("answer", {
    stopWalk: () => false,
    answerCard: () => null,
    attachedFor: async () => [],
    questionEnded: () => {},
  });
  let record: TypedRecord | null = null;
  const ownWindow = createOwnWindow(core);
  const records = createTypedRecords(core, (question) =>
    ownWindow.leaveOut(() => captureWork(core, question)),
  );
  const typedParts = createParts<Partial<TypedTurnParts>>("typedParts", {});
  typedParts.contribute({
    captureAskPicture: (question) => captureWork(core, question),
    noticeScreenPermissionOnce: createScreenNotice(send, () => platform().id, state),
    screenInventory: listControls,
    frameLight: (image) => scenes.frameLight(image),
    framePage: (image, resizeScale) => scenes.framePage(image, resizeScale),
    createTaskTagHold,
    bindTypedWords: (feature, words) => bindTypedWords(record, feature, words, clock.now()),
    questionEnded: parts.questionEnded,
    heard: (source, words) => residentFeed.heard(source, words),
    tellTypedFailure: (error) => tellTypedFailure(error, core),
  });
  const { answerLane: lane, onAnswer } = createAnswerLane({
    questions: core.questions,
    send,
    clock,
    state,
    poke: () => core.tick.poke(),
    turnLog: core.turnLog,
    settings: () => core.settings.getSettings(),
    createProvider: (settings) =>
      withFailover(models.createProvider, settings, { packaged: isRealPackaged() }),
    parts: typedParts,
  });
  const answerLane: Answer["answerLane"] = (feature, words, options) =>
    lane(feature, words, { question: records.asked(words ?? ""), ...options });
  core.questions.onBegin(({ by }) => {
    if (by !== "typing") parts.folderAsk?.cancel();
  });
  onAnswer((moment) => residentFeed.turn(RESIDENT_PHASES[moment], { src: "typed" }));
  core.onAccountMove("forget", () => {
    record = null;
  });
  registerChannels(core, {
    answerLane,
    onAnswer,
    parts,
    typing(isTyping) {
      if (isTyping) records.boxOpened();
      ownWindow.typing(isTyping);
    },
  });

  return {
    askTyped(raw, queued) {
      if (parts.stopWalk(raw)) return undefined;
      record = { raw, at: clock.now() };
      const { feature, text } = routeTyped(raw);
      const lane = feature === "ask" ? "ask" : "moxel";
      parts.folderAsk?.cancel();
      const question = queued ?? records.asked(text);
      if (!queued) core.questions.begin(question);
      const asked = { question, ...(queued && ({ waited: true } as const)) };
      if (parts.folderAsk?.takes(text)) return parts.folderAsk.ask(lane, text, asked);
      return answerLane(lane, text, asked);
    },
    boxOpened: records.boxOpened,
    recordTyped: (raw) => records.asked(routeTyped(raw).text),
    answerLane,
    onAnswer,
    typedParts,
    parts,
  };
}

function registerChannels(
  core: Core,
  {
    answerLane,
    onAnswer,
    parts,
    typing,
  }: Pick<Answer, "answerLane" | "onAnswer"> & {
    parts: AnswerParts;
    typing: (isTyping: boolean) => void;
  },
): void {
  const { channels, clock, fromTrustedFrame, state } = core;
  /** When the first letter in the window's box was typed. 0 if there is none, or if that is not known. */
  let typedSince = 0;
  core.status.contribute({ typingInWindow: () => clock.now() - typedSince < TYPING_MAX_MS });
  registerAnswerIpc({
    channels,
    fromTrustedFrame,
    typing(isTyping) {
      typedSince = isTyping ? clock.now() : 0;
      typing(isTyping);
    },
    cancelFolderRead: () => parts.folderAsk?.cancel(),
    keepQuestion: createQuestionKeeper(core, onAnswer),
    async takeTyped(feature, text) {
      const since = typedSince || clock.now();
      typedSince = 0;
      if (await parts.answerCard(text, since)) return true;
      return (await parts.folderAsk?.ask(feature, text)) === true;
    },
    answerLane,
    getActiveRun: () => state.activeRun,
    getCueRun: () => state.cueRun,
    setCueRun: (run) => {
      state.cueRun = run;
    },
  });
}

/** For the main window's questions. One that a sign-out leaves unanswered goes back into its box. */
function createQuestionKeeper(
  core: Core,
  onAnswer: OnAnswer,
): (question: PageQuestion) => () => void {
  /** The last question, until its answer begins. */
  let unanswered: PageQuestion | null = null;
  const forget = (): void => {
    unanswered = null;
  };
  onAnswer(forget);
  keepLeftQuestion({
    ...core,
    unanswered: () => unanswered,
    forget,
    giveBack({ feature, text }) {
      const question = feature === "moxel" ? `@moxel ${text}` : text;
      // Later than `auth:changed`, at which the page may empty the box.
      queueMicrotask(() => core.send("answer:left", { question }));
    },
  });
  return (question) => {
    unanswered = question;
    return () => {
      // If the folder's documents are sent with the question, its answer has yet to begin.
      if (unanswered === question && !core.state.busy) unanswered = null;
    };
  };
}

/** Without a question, takes the pointer's display. */
async function captureWork(
  { shell, settings, screen }: Core,
  question?: Question,
): Promise<ScreenPicture | null> {
  const display =
    question?.work?.display ??
    shell.screen.getDisplayNearestPoint(shell.screen.getCursorScreenPoint());
  const { longestEdge = TALK_CAPTURE_EDGE, ...quality } = settings.getSettings().capture ?? {};
  const meta: Partial<CaptureMeta> = {};
  const sized = { ...quality, displayId: display.id, longestEdge, downscale: true, meta } as const;
  const image = await screen.captureScreenshot(sized);
  const { imageWidth = 0, imageHeight = 0, resizeScale = 1 } = meta;
  return image ? { image, imageWidth, imageHeight, resizeScale, display } : null;
}

/**
 * NAME     wire: connects task offers, stops and the rewrite to spoken and typed turns
 * PURPOSE  A request to do something is started, declined in one true sentence, or referred to Settings.
 * SCOPE    The `tasks` feature.
 */
import type { VoiceTaskMessage } from "#bridge/types/say.ts";
import { openPermit } from "#main/agents/gates/open-target/index.ts";
import { isStopDuringRun } from "#main/moxel/gates/after-stop/index.ts";
import { TASK_SETTINGS_ACTION } from "#main/moxel/gates/task-offer.ts";
import { folderSource } from "#main/moxel/gates/turn-sources/index.ts";
import type { ComputerAgent } from "#main/moxel/routing/tasks/agent.ts";
import type { FrontDeps } from "#main/moxel/routing/tasks/bring-forward.ts";
import { JOB_RESUME_DELAY_MS, offerJobResume } from "#main/moxel/routing/tasks/job-resume.ts";
import { createRunApprovals } from "#main/moxel/routing/tasks/run-approvals.ts";
import { createRunItOffers, type OfferDeps } from "#main/moxel/routing/tasks/run-it-offer.ts";
import { TASK_LINES } from "#main/moxel/routing/tasks/lines.ts";
import { createTaskDelivery } from "#main/moxel/routing/tasks/task-delivery.ts";
import { createTaskSteps } from "#main/moxel/routing/tasks/spoken-task-steps.ts";
import { createStops, liveRuns } from "#main/moxel/routing/tasks/stop-and-after.ts";
import {
  createSwitchOffCards,
  type SwitchOffCards,
  VIDEO_SETTINGS_ACTION,
} from "#main/moxel/routing/tasks/switch-off-cards.ts";
import { createTypedTasks } from "#main/moxel/routing/tasks/typed-task-turn.ts";
import { platform } from "#main/platform/index.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { onAccountLeft } from "../account/account-left.ts";
import type { Core } from "../core/contract.ts";
import { actingOff } from "../input/accessibility-prompt.ts";
import type { Needs } from "../wires.ts";
import type { Tasks } from "./contract.ts";
import { wireRewrite } from "./rewrite.ts";

const log = createLog("tasks");

export const needs = [
  "answer",
  "tts",
  "talk",
  "home",
  "hold",
  "walkthrough",
  "routing",
  "agent",
] as const;
type Features = Needs<typeof needs>;

export function wire(core: Core, features: Features): Tasks {
  const { clock, settings } = core;
  const { answer, talk, home, hold, routing } = features;
  const { spokenWalk } = features.walkthrough;
  const { fleet } = core.overlays;
  const { sessions } = features.agent;
  let agent: ComputerAgent | null = null;

  const notice = (message: string) => core.send("notice", { message, kind: "warning" });
  const delivery = createTaskDelivery({
    clock,
    push: (message) => pushTask(core, message),
    notStarted: () => notice(TASK_LINES.notStarted),
  });
  const switchOff = wireSwitchOffCards(core, features);
  function replyTyped(text: string): void {
    if (text) core.send("answer:token", { text });
    core.send("answer:done", { text });
    if (text) answer.typedParts.deliver?.({ text });
  }
  const rewrite = wireRewrite(core, features, replyTyped, delivery.send, switchOff);
  const approvals = createRunApprovals(clock);
  const offerDeps: OfferDeps = {
    ...frontAccess(core, features),
    lastApp: () => core.screen.frontApps.last().id,
    approvals,
    sendVoiceTask: delivery.send,
    withdrawVoiceTask: () =>
      fleet.forEachMoxelOverlay((win) =>
        fleet.tellOverlay(win, "overlay:voice-task-answer", { accept: false }),
      ),
    agent: () => agent,
    mayBeVideo: (task, app) => routing.parts.video.mayBeMeant(task, app),
    settings: () => settings.getSettings(),
    isRunning: () => liveRuns(sessions).length > 0,
    displayOf: (window) => displayOf(core, window),
    notice,
    actingOff,
  };
  const offers = createRunItOffers(offerDeps);
  const withdrawTask = () => {
    delivery.clear();
    return offers.withdraw();
  };
  const stops = createStops({
    clock,
    sessions,
    withdrawTask,
    withdrawRewrite: rewrite.withdraw,
    agent: () => agent,
    isTakingNotes: () => routing.parts.notetaker?.isRecording() === true,
    language: () => routing.rules.language(),
    guidedAt: () => (spokenWalk.walkLive() && spokenWalk.walkSession()?.ts) || 0,
  });
  const shared = {
    ...offers,
    ...stops,
    ...switchOff,
    neighbours: routing.parts,
    clearInk() {
      const how = { keepAct: core.busy.task() }; // the pointer of a task that is acting
      fleet.forEachMoxelOverlay((win) => fleet.tellOverlay(win, "overlay:clear", how));
    },
  };

  routing.steps.contribute(
    createTaskSteps({
      ...shared,
      lastApp: offerDeps.lastApp,
      sayTurnLine: talk.sayTurnLine,
      markTurn: (fields, logTurn) => core.turnLog.mark(fields, logTurn),
    }),
  );
  const typed = createTypedTasks({
    ...shared,
    clock,
    rules: routing.rules,
    otherWorkUnderWay: () => routing.parts.otherWorkUnderWay(),
    peekScene: () => core.screen.sceneReads.peek(),
    createProvider: () => core.models.createProvider(settings.getSettings()),
    giveBack: home.giveBackTyped,
    answer(text, { card }) {
      replyTyped(text);
      if (card) answer.typedParts.showTypedAnswer?.(text);
    },
  });
  answer.typedParts.contribute({
    typedTaskTurn: typed.typedTaskTurn,
    typedTaskVerdict: typed.typedTaskVerdict,
  });
  home.parts.contribute({
    async stopRuns(words, how) {
      const line = await typed.typedStop(words, how);
      if (!line) return;
      core.cards.questionAsked({ mayAnswer: true }); // or an earlier answer would come back after this line
      answer.typedParts.showTypedAnswer?.(line);
    },
  });

  hold.parts.contribute({
    hearLateStop(words) {
      if (isStopDuringRun(words)) stops.stopRunsByVoice(words);
    },
  });
  core.busy.contribute({ task: () => liveRuns(sessions).length > 0 });
  routing.parts.contribute({
    agentCards: features.agent.cards,
    stopRuns: () => void stops.stopRunsByVoice("stop"),
    changeRun: stops.changeRun,
    tellVideoOff: switchOff.tellVideoOff,
    otherWorkUnderWay: () =>
      (attempt(() => features.agent.cards.isAsking() || stops.isNoteLive()) ?? true) ||
      [
        core.busy.task,
        sessions.inputBusy,
        () => core.busy.edit() || routing.parts.video.isLive(),
        core.busy.export,
      ].some((check) => attempt(check)),
  });

  onAccountLeft(core, () => {
    withdrawTask();
    rewrite.withdraw();
    stops.forget();
  });
  core.onStartup("home", () => {
    clock.after(JOB_RESUME_DELAY_MS, () => {
      offerJobResume(offerDeps).catch((error: unknown) =>
        log.warn("the resume offer failed:", error),
      );
    });
  });

  const { takeRunItApproval, takeWithdrawal, takeJobApproval, takeRunFolder } = approvals;
  return {
    takeRunItApproval,
    takeWithdrawal,
    takeJobApproval,
    takeRunFolder,
    renewApproval: (run) => approvals.approve(run),
    sendVoiceTask: delivery.send,
    isRunItTurn: offers.isRunItTurn,
    stopRunsByVoice: stops.stopRunsByVoice,
    takeProgress: stops.takeProgress,
    keepProgress: stops.keepProgress,
    useAgent(given) {
      hold.parts.contribute({ runHold: given.runHold });
      given.onRunEnd(stops.runEnded);
      agent = given;
    },
  };
}

/** Every overlay is told, and the one with Moxel starts the task. Returns false if that one can't receive it now. */
function pushTask({ overlays: { fleet } }: Core, message: VoiceTaskMessage): boolean {
  const home = fleet.ensureMoxelOverlay();
  if (!home || !fleet.tellOverlay(home, "overlay:voice-task", message)) return false;
  fleet.forEachMoxelOverlay((win) => {
    if (win !== home) fleet.tellOverlay(win, "overlay:voice-task", message);
  });
  return true;
}

function frontAccess({ clock, screen }: Core, { routing }: Features): FrontDeps {
  const ownIds = () => (platform().apps.ownIds() ?? []).map((id) => id.toLowerCase());
  return {
    clock,
    ownIds,
    ownPid: process.pid,
    readFront: () => screen.axReader.readFrontmost(),
    findLastApp: async () => (await screen.frontApps.findLast()).id,
    fileManager: platform().id === "windows" ? "explorer.exe" : "com.apple.finder",
    openPermit: (task, front = "") =>
      openPermit(task, { ...routing.defaultApps(), folderSource, front }),
  };
}

/** Found as the run's own target is, because the two must agree. */
function displayOf({ shell, screen }: Core, window: Box | null): number | null {
  const at = window ?? { ...shell.screen.getCursorScreenPoint(), w: 1, h: 1 };
  return screen.displayForWindow(at)?.id ?? null;
}

function wireSwitchOffCards(core: Core, { tts }: Features): SwitchOffCards {
  const { cards, window } = core;
  cards.onButton(TASK_SETTINGS_ACTION.id, () => window.present(TASK_SETTINGS_ACTION.page));
  cards.onButton(VIDEO_SETTINGS_ACTION.id, () => window.present("video"));
  return createSwitchOffCards({
    ...cards,
    speak: (line, lang) => void tts.speech.playTtsForText(line, null, { language: lang }),
  });
}

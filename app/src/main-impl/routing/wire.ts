/**
 * NAME     wire: connects the routing steps to the hold, the talk engine and typed questions
 * PURPOSE  The words of every spoken turn reach their lane.
 * SCOPE    The `routing` feature.
 */
import {
  createTypedIntent,
  createWordRules,
  warmUpRules,
} from "#main/moxel/routing/steps/classify.ts";
import { createOwnSteps } from "#main/moxel/routing/steps/index.ts";
import { noVideo } from "#main/moxel/routing/steps/no-video.ts";
import type { WalkthroughDeps } from "#main/moxel/routing/steps/walkthrough.ts";
import { smallTalkKind, smallTalkLead } from "#main/moxel/routing/talk-intent/index.ts";
import { createTurnRouter } from "#main/moxel/routing/turn/commit-turn.ts";
import type { Steps } from "#main/moxel/routing/turn/routed-turn.ts";
import { createTurnOffers } from "#main/moxel/routing/turn/turn-offers.ts";
import { attempt } from "#main/shared/errors.ts";
import { logDebugLine } from "#main/shared/log.ts";
import type { Core } from "../core/contract.ts";
import { createParts } from "../core/parts.ts";
import type { Walkthrough } from "../walkthrough/contract.ts";
import type { Needs } from "../wires.ts";
import type { DefaultApps, Routing, RoutingParts } from "./contract.ts";
import { wireFolders } from "./folders.ts";

export const needs = [
  "answer",
  "knowledge",
  "input",
  "talk",
  "hold",
  "walkthrough",
  "stt",
] as const;

/** After the microphone has opened, while the user is still speaking. */
const WARM_UP_DELAY_MS = 400;

export function wire(core: Core, features: Needs<typeof needs>): Routing {
  const { answer, input, talk, hold, walkthrough, stt } = features;
  const { clock, models, settings, screen } = core;
  const say = (line: string): void => talk.sayTurnLine(line, "en");
  const parts = createParts<RoutingParts>("routing", {
    video: noVideo(say),
    otherWorkUnderWay: () => core.busy.task() || core.busy.edit() || core.busy.export(),
    stopRuns: () => {},
    changeRun: async () => false,
    tellVideoOff: (message) => core.send("notice", { message }),
  });
  const defaultApps = () => readDefaultApps(core.shell);
  const rules = createWordRules(clock, core.questions, () => stt.sttPin() ?? stt.languagePrior());
  const folders = wireFolders(core, features, parts);

  const steps = createParts<Steps>(
    "routing.steps",
    createOwnSteps({
      ...walkthroughAccess(walkthrough),
      clock,
      rules,
      say,
      neighbours: parts,
      router: models.routerModel,
      createProvider: () => models.createProvider(settings.getSettings()),
      releaseRun: () => hold.parts.runHold?.release(),
      otherWorkUnderWay: parts.otherWorkUnderWay,
      stopRuns: parts.stopRuns,
      changeRun: parts.changeRun,
      cancelFolderRead: folders.cancelFolderRead,
      turnSourcesStep: talk.turnSourcesStep,
      stageSelectionUnread: talk.stageSelectionUnread,
      stageAck: talk.stageAck,
      answerTurn: talk.answerTurn,
      markTurn: (fields, logTurn) => core.turnLog.mark(fields, logTurn),
      log: logDebugLine,
    }),
  );
  const routeTurn = createTurnRouter({
    steps,
    peekScene: () => screen.sceneReads.peek(),
    peekRegionBox: talk.peekTalkRegionBoxDip,
    endHandledTurn: hold.endHandledTurn,
  });
  hold.parts.contribute({ routeTurn });

  const { stopRuns, changeRun } = parts;
  const offers = createTurnOffers({ neighbours: parts, stopRuns, changeRun });
  answer.parts.contribute({
    answerCard(words, typedSince) {
      const app = screen.sceneReads.peek()?.app ?? "";
      const times = { heldSince: typedSince, releasedAt: clock.now() };
      const said = { question: { words }, ...times, app, isTyped: true };
      const answered = offers.recordingConsent(said) ?? offers.cardAnswer(said);
      return answered && Promise.resolve(answered);
    },
  });
  const typedIntent = createTypedIntent({ rules, router: models.routerModel, clock });
  answer.typedParts.contribute({
    typedIntent: (question) => typedIntent(question, screen.lastRead()?.app ?? ""),
  });
  core.overlays.parts.contribute({ smallTalkKind, smallTalkLead });
  core.onStartup("home", () => void warmUpRules(clock));
  input.onChordPressed((chord) => {
    if (chord === "talk") clock.after(WARM_UP_DELAY_MS, () => void warmUpRules(clock));
  });
  return { rules, routeTurn, steps, defaultApps, parts };
}

function readDefaultApps({ app }: Core["shell"]): DefaultApps {
  const appThatOpens = (url: string): string | null =>
    attempt(() => app.getApplicationNameForProtocol(url))?.replace(/\.app$/, "") || null;
  return {
    defaultBrowser: appThatOpens("https://example.com"),
    defaultMail: appThatOpens("mailto:"),
  };
}

function walkthroughAccess({ guide, spokenWalk }: Walkthrough) {
  const steering: WalkthroughDeps = {
    steerSession: (how) => guide.live() !== null && guide.hears(how) && guide.steer(how),
    walkStopTurn: (words) => spokenWalk.walkStopTurn(words),
    liveWalk: () => (spokenWalk.walkLive() ? spokenWalk.walkSession() : null),
  };
  return {
    ...steering,
    keepWalkGoal(goal: string): void {
      const walk = spokenWalk.walkSession();
      if (walk) spokenWalk.begin(goal, walk.titles);
    },
  };
}

/**
 * NAME     steps: builds the routing steps that belong to routing itself
 * PURPOSE  The app, the tests and the benchmark run the same list.
 * SCOPE    createOwnSteps. The order is in turn/routed-turn.ts; the task features add their own steps.
 */
import type { ProviderHandle } from "#main/providers/index.ts";
import type { RouterModel } from "#main/providers/ixo/index.ts";
import type { Clock } from "#main/shared/clock.ts";
import { ROUTING_LINES } from "../lines.ts";
import type { Neighbours } from "../neighbours.ts";
import type { Steps } from "../turn/routed-turn.ts";
import type { TurnLines } from "../turn/turn-lines.ts";
import { createTurnOffers, type TurnOffersDeps } from "../turn/turn-offers.ts";
import { type AnswerDeps, answerStep, createAcknowledge } from "./answer.ts";
import { classifyStep, type WordRules } from "./classify.ts";
import { modelChecksStep } from "./model-checks.ts";
import { noVideoStep } from "./no-video.ts";
import { notesStep } from "./notes.ts";
import { secretsStep } from "./secrets.ts";
import { sourcesStep, type SourcesStepDeps } from "./sources.ts";
import { type WalkthroughDeps, walkthroughStep } from "./walkthrough.ts";

export interface OwnStepsDeps
  extends
    SourcesStepDeps,
    WalkthroughDeps,
    Pick<TurnLines, "stageAck">,
    Pick<TurnOffersDeps, "stopRuns" | "changeRun">,
    Pick<AnswerDeps, "answerTurn" | "markTurn" | "keepWalkGoal"> {
  clock: Clock;
  neighbours: Neighbours;
  rules: WordRules;
  router: Pick<RouterModel, "isEnabled" | "skipsRoutingLanes" | "decideSafe">;
  createProvider: () => Pick<ProviderHandle, "ready" | "stream">;
  /** Lets a run that was paused for the hold go on. */
  releaseRun: () => void;
  otherWorkUnderWay: () => boolean;
  /** Says an English line on the turn. */
  say: (line: string) => void;
  log: (line: string) => void;
}

export function createOwnSteps(deps: OwnStepsDeps): Steps {
  const acknowledge = createAcknowledge(deps.stageAck);
  return {
    ...createTurnOffers(deps),
    // Applies until the video feature contributes its own.
    video: noVideoStep(deps.say),
    releaseRun() {
      deps.releaseRun();
      return null;
    },
    secrets: secretsStep(deps.say),
    walkthrough: walkthroughStep(deps),
    notes: notesStep(deps),
    classify: classifyStep(deps),
    sources: sourcesStep(deps),
    modelChecks: modelChecksStep({ ...deps, acknowledge }),
    claim: (turn) => turn.claim?.(turn) ?? null,
    // Applies until a feature that can run tasks contributes its own step.
    task({ verdict }) {
      if (verdict.intent !== "task") return null;
      deps.say(ROUTING_LINES.noTasks);
      return { route: "task-unavailable", reason: verdict.reason };
    },
    answer: answerStep({ ...deps, acknowledge }),
  };
}

/**
 * NAME     commit-turn: takes the words of a spoken turn through the routing steps
 * PURPOSE  The first step that takes the words ends the turn, and a superseded turn does nothing more.
 * SCOPE    createTurnRouter, which makes the hold's `routeTurn`
 */
import type { EndHandledTurn, HeardTurn } from "#main/moxel/talk/hold/heard-turn.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import {
  type Handled,
  type RoutedTurn,
  STEP_ORDER,
  type StepName,
  type Steps,
  type TurnScene,
} from "./routed-turn.ts";

const log = createLog("talk");

/** Skipping one of these would send the words to the wrong place, so its failure fails the turn. */
const ESSENTIAL: ReadonlySet<StepName> = new Set([
  "secrets",
  "classify",
  "claim",
  "task",
  "answer",
]);

export interface TurnRouterDeps {
  /** Read at each turn. A name without a step is skipped. */
  steps: Steps;
  peekScene: () => TurnScene | null;
  peekRegionBox: () => RoutedTurn["regionBox"];
  endHandledTurn: EndHandledTurn;
}

export function createTurnRouter(deps: TurnRouterDeps): (heard: HeardTurn) => Promise<void> {
  return async function routeTurn(heard) {
    const turn = openTurn(heard, deps);
    const { signal } = turn.question;
    if (!turn.question.words) {
      // Silence still uses up a waiting question's one chance. The hold ends the turn.
      await runStep("video", turn, deps.steps);
      return;
    }
    if (signal.aborted) return deps.endHandledTurn("cancelled");
    for (const name of STEP_ORDER) {
      const handled = await runStep(name, turn, deps.steps);
      if (turn.isStale() || turn.result === null) return;
      if (turn.result) continue; // the engine has ended the turn
      if (handled) return deps.endHandledTurn(handled.route, handled.reason);
      if (signal.aborted) return deps.endHandledTurn("cancelled");
    }
  };
}

function openTurn(heard: HeardTurn, deps: TurnRouterDeps): RoutedTurn {
  const scene = attempt(deps.peekScene) ?? null;
  return {
    ...heard,
    scene,
    app: scene?.app ?? "",
    regionBox: attempt(deps.peekRegionBox) ?? null,
    verdict: { intent: "general", confidence: 0, reason: "fallback" },
  };
}

async function runStep(name: StepName, turn: RoutedTurn, steps: Steps): Promise<Handled | null> {
  try {
    return (await steps[name]?.(turn)) ?? null;
  } catch (error) {
    if (ESSENTIAL.has(name)) throw error;
    log.warn(`routing step ${name} failed:`, error);
    return null;
  }
}

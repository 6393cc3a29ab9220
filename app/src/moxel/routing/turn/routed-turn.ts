/**
 * NAME     routed-turn: the order of the routing steps, and the record that they share
 * PURPOSE  A feature adds a step under its name and never edits the code that runs the steps.
 * SCOPE    STEP_ORDER, RoutedTurn, Step. commit-turn.ts runs the list; `routing.steps.contribute` fills it.
 */
import type { HeardTurn } from "#main/moxel/talk/hold/heard-turn.ts";
import type { CommitResult, WalkState } from "#main/moxel/talk/talk-mode/types.ts";
import type { AxScene } from "#main/screen/ax/reader/types.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import type { DoOrAskOutcome } from "../do-or-ask.ts";
import type { TalkLaneDecision } from "../ixo-routes/index.ts";
import type { TalkIntentVerdict, TalkReason } from "../talk-intent/index.ts";
import type { RewriteCandidate } from "./turn-selection.ts";

export const STEP_ORDER = [
  // Offers to whatever is waiting for these words.
  "recordingConsent",
  "video",
  "cardAnswer",
  // Commands. No model has seen the words yet.
  "stopRuns",
  "releaseRun",
  "secrets",
  "afterStop",
  "walkthrough",
  "notes",
  // Choosing the lane.
  "classify",
  "sources",
  "rewrite",
  "modelChecks",
  // The lanes.
  "claim",
  "task",
  "answer",
  // After the answer: `result` is set, and the turn has already ended.
  "modelTask",
] as const;
export type StepName = (typeof STEP_ORDER)[number];

export type TurnScene = Pick<AxScene, "app" | "appName" | "url" | "windowTitle" | "docTitle">;

export interface RoutedTurn extends HeardTurn {
  /** The latest read of the app in front. Routing never waits for a new one. */
  readonly scene: TurnScene | null;
  /** Its bundle id, or empty. */
  readonly app: string;
  /** The area that the user selected for this turn, in global points. */
  readonly regionBox: Box | null;

  /** The lane as it now stands. Means nothing before `classify`. */
  verdict: TalkIntentVerdict;
  /** The live walkthrough, and whether the words resume it. */
  walk?: WalkState;
  walkResume?: true;
  /** The router model's decision, requested by `classify` and awaited by `modelChecks`. */
  routerDecision?: Promise<TalkLaneDecision | null>;
  /** Set if the do-or-ask check was asked. `reason` is the one that the rules gave. */
  check?: { outcome: DoOrAskOutcome; reason: TalkReason };
  /** The folder that a task makes something from. */
  makeFrom?: { folder: UnknownRecord };
  candidate?: RewriteCandidate;
  /** Set by a step that takes the turn only once its lane is known, and then only some turns. */
  claim?: Step;
  acknowledged?: true;
  /** Null when the answer was cancelled. */
  result?: CommitResult | null;
}

/** A step took the turn. `route` and `reason` go to the turn log. */
export interface Handled {
  readonly route?: string;
  readonly reason?: string;
}

/** Returns null to pass the turn on. A step that acts after an await checks `turn.isStale()` first. */
export type Step = (turn: RoutedTurn) => Handled | null | Promise<Handled | null>;
export type Steps = Partial<Record<StepName, Step>>;

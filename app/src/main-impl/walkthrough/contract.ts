/**
 * NAME     contract: guided walkthroughs
 * PURPOSE  Features can start, steer and stop a walkthrough on the user's screen.
 * SCOPE    Types only; the `walkthrough` feature.
 */
import type { Workflows } from "#main/moxel/walkthrough/cross-app-workflow.ts";
import type { CompanionSession, PlanNext, SessionRegistry } from "#main/moxel/walkthrough/index.ts";
import type { Ask } from "#main/moxel/walkthrough/planner.ts";
import type { Parts } from "../core/parts.ts";
import type { LearnedSkills } from "./arm-records.ts";
import type { Observe } from "./observe.ts";
import type { SpokenWalk } from "./spoken-walk.ts";
import type { Guide } from "./start-session.ts";
import type { WorkflowTape } from "./workflow-tape.ts";

export interface Walkthrough extends Planning, OnScreen {}

export interface Planning {
  readonly sessions: SessionRegistry & {
    /** Registers a session and records its pace, its log and the skill it teaches. Call before it starts. */
    enrol(session: CompanionSession): void;
  };
  /** A session's `planNext`. */
  readonly planStep: PlanNext;
  /** Sends one short request with a gateway prompt. */
  readonly moxelAsk: Ask;
  readonly parts: Parts<WalkthroughParts>;
}

export interface OnScreen {
  readonly guide: Guide;
  readonly spokenWalk: SpokenWalk;
  readonly workflows: Workflows;
  readonly workflowObs: Observe["workflowObs"];
  readonly workflowTape: WorkflowTape;
}

export interface WalkthroughParts {
  /** An agent run is showing its own steps, so a workflow's tape must wait. */
  runTapeUp: () => boolean;
  learnedSkills?: LearnedSkills;
}

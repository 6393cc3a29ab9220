/**
 * NAME     types: what a guided walkthrough sees, plans and shows
 * PURPOSE  Types shared by the session, planner, painter and records.
 * SCOPE    types only
 */
import type { SceneBeat } from "#bridge/types/overlay.ts";
import type { Point } from "#main/shell/contract.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import type { GroundTarget } from "../grounding/ax-ground/index.ts";

/** One observation of the frontmost app. */
export interface CompanionObservation {
  /** The app's identifier. */
  app: string;
  url: string;
  /** In global points. */
  targets: readonly (GroundTarget & { value?: string })[];
  cursorPos: Point | null;
  scale: number;
  windowBounds: Box | null;
}

/** An observation as a session keeps it. */
export interface SeenObservation extends CompanionObservation {
  /** Changes with the app's content, not its position. Null forces a plan at the next poll. */
  hash: string | null;
}

/** A step, ready to be painted. One that the user went back to has only its title until it is planned again. */
export interface StepScene {
  title: string;
  beats?: readonly SceneBeat[];
  targetLabel?: string;
}

export interface CompletedStep {
  title: string;
  /** Epoch milliseconds. */
  at: number;
}

/** Passages of the user's documents that are relevant to the goal. */
export interface RagDocs {
  text: string;
  sources: readonly { path: string }[];
}

export interface PlanContext {
  goal: string;
  currentStep: StepScene | null;
  completed: readonly CompletedStep[];
  observation: SeenObservation | null;
  /** How many steps are done. */
  stepIndex: number;
  stepBudget: number;
  ragDocs: RagDocs | null;
  signal: AbortSignal;
  turnId: string;
  /** What the user said: the next step, or this one once more. */
  voiceHint?: "advance" | "restate";
}

export type HoldReason =
  | "no-ask"
  | "aborted"
  | "ask-failed"
  | "unparseable"
  | "empty-scene"
  | "unknown-action";

export type PlanAnswer =
  | { action: "advance" | "restate"; scene: StepScene }
  /** Without a reason, the model itself chose to wait. */
  | { action: "hold"; reason?: HoldReason; detail?: string }
  | { action: "end"; reason?: string };

/** Null: the session ended meanwhile. */
export type PlanNext = (context: PlanContext) => Promise<PlanAnswer | null>;

/** What pages and overlays may know of a session. */
export interface CompanionSnapshot {
  id: string;
  goal: string;
  status: "active" | "paused" | "done";
  createdAt: number;
  currentStep: StepScene | null;
  stepsCompleted: readonly CompletedStep[];
  stepIndex: number;
  stepBudget: number;
  /** The length of the documents' text and their number, never the text. */
  ragDocsMeta: { bytes: number; sources: number } | null;
}

/**
 * NAME     types: what a guided walkthrough sees, plans and shows
 * PURPOSE  the session, its planner, its painter and its records speak of the same things
 * SCOPE    types only
 */
import type { SceneBeat } from "#bridge/types/overlay.ts";
import type { AxBounds } from "#main/screen/ax/reader/types.ts";
import type { Point } from "#main/shell/contract.ts";
import type { GroundTarget } from "../grounding/ax-ground/index.ts";

/** One look at the app in front. */
export interface CompanionObservation {
  /** Its identifier. */
  app: string;
  url: string;
  /** In global points. */
  targets: readonly (GroundTarget & { value?: string })[];
  cursorPos: Point | null;
  scale: number;
  windowBounds: AxBounds | null;
}

/** An observation as a session keeps it. */
export interface SeenObservation extends CompanionObservation {
  /** Changes with what the app shows, not with where it stands; null asks for a plan at the next look. */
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
  /** Ms since 1970. */
  at: number;
}

/** Passages of the user's documents that bear on the goal. */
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
  /** Without a reason the model itself wants to wait. */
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

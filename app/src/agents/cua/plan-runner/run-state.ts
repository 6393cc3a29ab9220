/**
 * NAME     run-state: what the steps of one run share
 * SCOPE    createRunState, for the run in index.ts
 */
import type { AxFrontmostRead } from "#main/screen/ax/reader/types.ts";
import type { AxReader } from "#main/screen/ax/reader/index.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { Launcher } from "../launcher.ts";
import type { PlanStep } from "../plans/plan-step.ts";
import type { PlanRunOptions } from "./types.ts";

export interface PlanRunnerDeps {
  clock: Clock;
  ax: Pick<AxReader, "readFront" | "readFrontmost" | "readFrontmostScene">;
  /** Whether Agent Mode lets the agent act. */
  isArmed: () => boolean;
  launcher: Launcher;
}

export interface RunState {
  readonly deps: PlanRunnerDeps;
  readonly options: PlanRunOptions;
  /** The latest usable read of the app in front. */
  front: AxFrontmostRead | null;
  /** The app that the run works in. Null until it is known, and after a step that opens another. */
  pid: number | null;
  /** What was in front when a step opened a web page or another app. */
  left: { pid: number | null; targets: AxFrontmostRead["targets"] | null } | null;
  prev: PlanStep | null;
  isReplanned: boolean;
}

export const createRunState = (deps: PlanRunnerDeps, options: PlanRunOptions): RunState => ({
  deps,
  options,
  front: null,
  pid: options.pid === process.pid ? null : (options.pid ?? null), // never Ottervale itself
  left: null,
  prev: null,
  isReplanned: false,
});

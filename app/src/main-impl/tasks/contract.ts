/**
 * NAME     contract: tasks, from the user's words to an approved run
 * PURPOSE  The computer-use agent plugs in here as a whole, and takes the user's consent from here.
 * SCOPE    Types only; the `tasks` feature.
 */
import type { ComputerAgent } from "#main/moxel/routing/tasks/agent.ts";
import type { ApprovalTakers, RunPlace } from "#main/moxel/routing/tasks/run-approvals.ts";
import type { RunItOffers } from "#main/moxel/routing/tasks/run-it-offer.ts";
import type { TaskDelivery } from "#main/moxel/routing/tasks/task-delivery.ts";
import type { Stops } from "#main/moxel/routing/tasks/stop-and-after.ts";

export interface Tasks
  extends
    ApprovalTakers,
    Pick<RunItOffers, "isRunItTurn">,
    Pick<Stops, "stopRunsByVoice" | "takeProgress" | "keepProgress"> {
  /** Carries the consent to a planned run over to the screen-control run that finishes its task. */
  readonly renewApproval: (run: RunPlace) => void;
  readonly sendVoiceTask: TaskDelivery["send"];
  /** Call once. Until then, every task is declined. */
  readonly useAgent: (agent: ComputerAgent) => void;
}

/**
 * NAME     agent: what tasks need of the computer-use agent
 * PURPOSE  The agent is present or absent as a whole. Without it, a task is declined in one sentence.
 * SCOPE    Types only. The agent's wire hands its implementation to `tasks.useAgent`.
 */
import type { TalkHold } from "#main/agents/cua/interruptions/talk-hold.ts";
import type { NeedsYouWait } from "#main/agents/gates/needs-you-wait.ts";
import type { RunEnd } from "#main/moxel/gates/after-stop/index.ts";
import type { CardText } from "#main/agents/cua/screen-control/computer-cards.ts";
import type { TaskRecord } from "#main/agents/cua/task-record/index.ts";
import type { AgentCards } from "../neighbours.ts";

export interface ComputerAgent {
  readonly cards: AgentCards & AgentAsks;
  readonly apps: AgentApps;
  readonly needsYouWait: Pick<
    NeedsYouWait,
    "waiting" | "closesFor" | "close" | "quietNext" | "keepsNote"
  >;
  /** Pauses a live run while the user speaks. */
  readonly runHold: RunHold;
  /** An approved task is being planned, or waits for an answer before its run begins. */
  isStarting(): boolean;
  /** The account's newest job that never ended, if it is recent enough to pick up. */
  unfinishedJob(): UnfinishedJob | null;
  onRunEnd(listener: (end: TaskEnd) => void): void;
}

/** How a run of a task ended. */
export interface TaskEnd extends RunEnd {
  /** What was done of the task, for a run that carries on with it. */
  progress?: TaskRecord | undefined;
}

export type RunHold = Pick<TalkHold, "hold" | "keysUp" | "typing" | "release">;

export interface AnswerLabels {
  approve: string;
  deny: string;
}

export interface AgentAsks {
  /** Resolves true only on a yes. One question at a time: a second one resolves false at once. */
  askAgentCard(card: CardText | string, timeoutMs: number, labels: AnswerLabels): Promise<boolean>;
  /** Shows the job's checkboxes too. `permits` are the ticked ones. */
  askJobCard(
    text: string,
    timeoutMs: number,
    labels: AnswerLabels,
  ): Promise<{ yes: boolean; permits: readonly string[] }>;
  /** Takes down the open question. */
  resolveAgentCardAsk(yes: false): unknown;
  /** A question is open, so the next one would get no card. */
  isOpen(): boolean;
  /** A card or a consent prompt waits for its answer, whether or not it has been painted. */
  isAsking(): boolean;
}

/** `bundle` is null only when this computer surely has no such app. */
export interface FoundApp {
  name: string;
  bundle: string | null;
}

export interface AgentApps {
  /** Resolves null when the search could not tell. */
  resolveApp(name: string): Promise<FoundApp | null>;
  activateApp(id: string): Promise<boolean>;
  /** Every id under which the app can appear in front, in lower case. */
  appIdsFor(id: string): readonly string[] | null;
}

export interface UnfinishedJob {
  id: string;
  task: string;
  /** App ids. The job starts in the first. */
  apps: readonly string[];
  boxMs: number;
  /** Null when it cannot be shown whole. */
  resumeCardText: string | null;
  inScope(app: string): boolean;
  /** Records the job as ended, so that it is never offered again. */
  decline(): void;
}

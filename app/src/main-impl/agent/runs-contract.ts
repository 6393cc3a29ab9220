/**
 * NAME     runs-contract: the agent's runs, from a page's request to their end
 * PURPOSE  The agent acts only through its channels. Other features can learn how a run ended.
 * SCOPE    Types only; the `agentRuns` feature.
 */
import type { TaskEnd } from "#main/moxel/routing/tasks/agent.ts";
import type { Subscribe } from "../core/events.ts";

export interface AgentRunsFeature {
  readonly onRunEnd: Subscribe<[end: TaskEnd]>;
}

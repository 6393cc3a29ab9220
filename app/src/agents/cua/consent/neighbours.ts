/**
 * NAME     neighbours: what the agent's cards need of other features
 * PURPOSE  Each of them is present or absent as a whole. The agent's cards work without any.
 * SCOPE    Types only. A feature contributes its part to `agent.parts`.
 */

/** Read each member at every use: a feature may start after the agent. */
export interface CardNeighbours {
  /** A recording reminds the user to let everyone know, and waits for the answer. */
  isRecordingAsking: () => boolean;
  /** Returns null for a plan that isn't the editing lane's own. */
  lanePlan?: (task: string, plan: readonly unknown[]) => LanePlan | null;
}

export interface LanePlan {
  /** As its card names it. */
  editor: string;
  /** The editor that was brought to the front for the plan. Null while there is none. */
  app: string | null;
}

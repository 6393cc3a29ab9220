/**
 * NAME     neighbours: the other features that ask the user something on the card surface
 * PURPOSE  Each of them is present or absent as a whole. The agent's cards work without any.
 * SCOPE    Types only. A feature contributes its interface to `agent.parts`.
 */

/** Read each member at every use: a feature may start after the agent. */
export interface CardNeighbours {
  recordingConsent?: RecordingConsentCard;
  /** An edit's question that has waited behind the agent's can be shown now. */
  freeLaneCards: () => void;
  /** Returns null for a plan that isn't the editing lane's own. */
  lanePlan?: (task: string, plan: readonly unknown[]) => LanePlan | null;
}

export interface LanePlan {
  /** As its card names it. */
  editor: string;
  /** The editor that was brought to the front for the plan. Null while there is none. */
  app: string | null;
}

/** The Notetaker's card that reminds the user to let everyone know. It goes before every other question. */
export interface RecordingConsentCard {
  /** True while it is on screen. */
  holds(): boolean;
  /** Shows the card if it is due but was lost. Returns true if it is up. */
  put(): boolean;
  /** Calls back with true once the card does not hold the screen, or with false after `waitMs`. */
  whenFree(callback: (isFree: boolean) => void, waitMs: number): void;
}

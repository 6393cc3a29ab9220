/**
 * NAME     resident: the live signals that the character on the primary display reacts to
 * PURPOSE  Moxel reacts to what the system is doing without receiving the user's words.
 * SCOPE    types only
 * NOTES    `at` is the wall clock in ms.
 */
export type TurnPhase = "listen" | "release" | "heard" | "composing" | "done" | "error";
/** The talk chord, a typed question, or the hands-free conversation. */
export type TurnSource = "chord" | "typed" | "conversation";

export type TurnStep =
  | { phase: Exclude<TurnPhase, "heard"> }
  | {
      phase: "heard";
      /** Only the category of small talk: "thanks", "joke" … */
      kind: string | null;
      /** Nothing was heard. */
      empty: boolean;
      /** The utterance starts with a greeting and continues with something else. */
      lead: boolean;
    };
export type TurnMessage = TurnStep & {
  v: 1;
  src: TurnSource;
  /** The same for every phase of a turn, and higher for the next. */
  seq: number;
  at: number;
};

/** How loud the user speaks while the talk chord is held. */
export interface UserLevelMessage {
  v: 1;
  /** 0 to 1. */
  level: number;
  speaking: boolean;
  seq: number;
  at: number;
}

export type JobSignal =
  | { kind: "state"; runId: string; state: string; from?: string }
  | { kind: "progress"; runId: string; done: number; total: number }
  | { kind: "delivered"; runId: string; gaps: boolean; movie: boolean; state?: string }
  | {
      kind: "stage";
      jobId: string;
      stage: { id: string; step: "start" | "done" | "skipped" | "failed" };
    };
export type JobMessage = JobSignal & { v: 1; at: number };

/** Suspends all of Moxel's animation. */
export interface RestMessage {
  asleep: boolean;
}

/** Asks the overlay to play Team Moxel's welcome. Its answer carries the same token. */
export interface TeamWelcomeAsk {
  v: 1;
  voice: boolean;
  why: "first-run" | "replay";
  token?: string;
}

/** Asks Moxel to wave. "first" is an account's first hello. */
export interface ResidentGreet {
  v: 1;
  kind: "first" | "start";
}

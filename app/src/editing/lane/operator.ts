/**
 * NAME     operator: what the lane asks of the Operator, which takes the steps inside an editor
 * NOTES    Types only.
 */
import type { FinishResult } from "#main/editing/resolve/finish/index.ts";
import type { EditLuts } from "#main/editing/resolve/finish/luts.ts";
import type { Yes } from "#main/jobs/runner/types.ts";
import type { UnknownRecord } from "#main/shared/values.ts";

/** Names, files and folders that the steps are made from. */
export interface StepArgs {
  /** A Final Cut Pro project by its name, or a Premiere Pro project by its file. */
  project?: string | undefined;
  sequence?: string | undefined;
  timeline?: string | undefined;
  file?: string | undefined;
  name?: string;
  /** Where the steps may write. */
  out_dir?: string;
  /** Where a timeline that is read back is exported to. */
  dir?: string;
  jobDir?: string | undefined;
  captions?: readonly string[];
  /** What DaVinci Resolve does after the import. */
  then?: readonly string[];
  render?: "auto";
}

/** What the steps' result is held to. */
export interface StepExpect {
  /** Exact times. */
  frameDuration?: string;
  duration?: string;
  durationFrames?: number;
  rate?: string;
  file?: string | undefined;
  timeline?: string | undefined;
  luts?: EditLuts;
  /** The recordings that hold the voice. */
  voices?: readonly (string | undefined)[];
}

/** Steps inside an editor, which the user starts on their own card. */
export interface OperatorNeed {
  runId: string;
  jobId: string | undefined;
  offerId: string;
  recipe: string;
  /** Bundle id of the Final Cut Pro that holds the project. */
  bundleId: string | undefined;
  args: StepArgs;
  /** How the steps' result is judged. */
  post: string;
  expect: StepExpect;
}
export interface OperatorHooks {
  /** A timeline is in DaVinci Resolve, and who makes its movie is known. */
  onRender?: (by: "resolve" | "user") => void;
  /** The user's tap has started the steps. */
  onSession?: (sessionId: string) => void;
  /** The card is on screen. */
  onOffered?: () => void;
  /**
   * What proves the steps, in place of the Operator's own look. `ended`: how they ended. A timeline that is read back with
   * the signal is read on a card of its own meanwhile.
   */
  evidence?: (
    post: string,
    context: { signal: AbortSignal; ended?: string },
  ) => Promise<UnknownRecord | null>;
}

/** How the steps of an offer ended, as they were judged. */
export interface OfferAnswer {
  status: "ok" | "declined" | "blocked" | "unverified" | "failed" | "timeout" | "stopped";
  why: string | null;
  /** Null when nobody tapped the card: then nothing has reached the editor. */
  consent: { via: Yes } | null;
  /** Of an editor other than Final Cut Pro. */
  evidence?: StepEvidence;
  /** Why the steps were not offered, in English. */
  line?: string;
  /** How many parts of the steps did not run. */
  left?: number;
}

export interface StepEvidence extends MovieFacts {
  file_name?: string | null;
  finish?: FinishResult;
}
export interface MovieFacts {
  duration_s?: number | null;
  fps?: string | null;
  bytes?: number | null;
}

export interface MovieAsk {
  dir: string | undefined;
  name: string | undefined;
  /** When its export was offered. */
  since: number | undefined;
  expect: StepExpect;
  /** 0 looks once, also for a movie of before a restart. */
  timeoutMs?: number;
}
export type MovieSeen =
  | { status: "unverified" }
  | { status: "verified"; file: string; evidence: MovieFacts };

export interface MovieChecksAsk {
  file: string;
  /** A loudness that the movie is held to. */
  level?: string | null;
  revision?: number | null;
  loudness?: true;
}
export interface MovieCheck {
  id: string;
  status: "passed" | "failed" | "unmeasured";
  what: string;
  /** What to say when it isn't met. */
  line?: string | null;
}

/** A call that fails is no answer. */
export interface LaneOperator {
  offer: (need: OperatorNeed, hooks: OperatorHooks) => Promise<OfferAnswer>;
  /** Whether the card would go up now. It shows nothing. */
  check: (need: StepCheck) => Promise<{ ok: true } | { ok: false; why: string }>;
  withdraw: (offerId: string) => void;
  vetoSession: (sessionId: string) => void;
  isBusy: () => boolean;
  /** The movie that an export left in a folder, as it was last verified. */
  renderWatch: (request: MovieAsk) => Promise<MovieSeen>;
  /** A verified movie's checks. */
  renderQc: (request: MovieChecksAsk) => Promise<{ checks: MovieCheck[] }>;
}
export type StepCheck = Pick<OperatorNeed, "runId" | "recipe" | "bundleId" | "args">;

/**
 * NAME     run: one dictation, and what may follow what in it
 * PURPOSE  All that is known of a dictation stands in one record, and its state changes only through the table.
 * SCOPE    Run, newRun and what changes or reads one, for dictation/session.ts.
 */
import type { DictationEngine, StopOptions } from "#main/dictation/dictation-engine/index.ts";
import { type Deferred, deferred } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import { createStep } from "#main/shared/steps.ts";

type RunState = "waiting" | "queued" | "listening" | "typing" | "over";
type RunEvent = "turn" | "stop" | "end";

/** Two engines must not type at one caret, so a run has its turn once the previous one has typed everything. */
export const step = createStep<RunState, RunEvent>(createLog("dictation"), "run", {
  /** The microphone is open, and its sound is kept. */
  waiting: { turn: "listening", stop: "queued" },
  /** All has been said before the run had its turn. */
  queued: { turn: "typing", end: "over" },
  listening: { stop: "typing" },
  typing: { end: "over" },
  over: {},
});

export interface Run {
  state: RunState;
  /** Types speech that was kept, and the user expects all of it. */
  readonly isRetry: boolean;
  /** See `hasNoField`. */
  isInsisted: boolean;
  readonly begunAt: number;
  /** When the run began to listen, or speech in it began or ended. */
  spokenAt: number;
  /** Aborted when the speaker's account is left. Nothing more is typed then. */
  readonly forgotten: AbortController;
  /** What was said before there was an engine. */
  readonly frames: Uint8Array[];
  engine: DictationEngine | null;
  stoppedBy: StopOptions;
  /** Resolves once everything is typed. */
  readonly typed: Deferred<void>;
  heard: "nothing" | "noise" | "words";
  /** The user knows why nothing was heard. */
  isSilenceClear: boolean;
  /** What the user was told of speech that was not typed. */
  told: "kept" | "lost" | null;
  /** No task was at work when the latest words began. A later task waits for them. */
  isBeforeTask: boolean;
}

export function newRun(clock: Pick<Clock, "monotonic">, { isRetry = false } = {}): Run {
  const now = clock.monotonic();
  return {
    state: isRetry ? "queued" : "waiting",
    isRetry,
    isInsisted: false,
    begunAt: now,
    spokenAt: now,
    forgotten: new AbortController(),
    frames: [],
    engine: null,
    stoppedBy: {},
    typed: deferred(),
    heard: "nothing",
    isSilenceClear: isRetry,
    told: null,
    isBeforeTask: true,
  };
}

export const hasMicrophone = ({ state }: Run): boolean =>
  state === "waiting" || state === "listening";

/** `isKnown`: there are words, or the user is told why there are none. */
export function noteHeard(run: Run, isKnown: boolean): void {
  const lasting = run.isRetry ? "noise" : "words";
  if (run.heard !== lasting) run.heard = isKnown ? "words" : "noise";
}

/** The user spoke, or believes so, and nothing was typed. */
export const isUnheard = ({ heard, isSilenceClear, stoppedBy }: Run): boolean =>
  !stoppedBy.discard &&
  !stoppedBy.interrupted &&
  (heard === "noise" || (heard === "nothing" && !isSilenceClear));

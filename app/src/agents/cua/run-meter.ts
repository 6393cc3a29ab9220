/**
 * NAME     run-meter: meters one request of the agent on one run at the gateway
 * PURPOSE  A run is opened, started and settled once, and a slow gateway delays a request by a few seconds at most.
 * SCOPE    createRunMeter, one for each request or segment of a long job
 * NOTES    Metering only: consent and refusals happen elsewhere. The adapter keeps a settle that was not taken.
 */
import { helperDeadline } from "#main/platform/io.ts";
import { abortError } from "#main/providers/human-error.ts";
import type { AgentRuns } from "#main/services/gateway/agent-runs.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import type { RunKind, RunOutcome } from "#main/services/gateway/lanes.ts";
import { sleep, withTimeout } from "#main/shared/async.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import { clamp } from "#page/lib/common/geometry.ts";

export const OPEN_MS = 3000;
export const START_MS = 1500;
/** Covers every repeat. */
export const SETTLE_MS = 3000;
/** Doubled for each further repeat. */
export const SETTLE_RETRY_MS = 300;
const STEPS_MAX = 10_000;

const log = createLog("run-meter");

export interface RunMeter {
  /**
   * Opens the run at the first call. Resolves with undefined if nothing is metered. Rejects with the
   * gateway's refusal, or with an "AbortError".
   */
  runId(signal?: AbortSignal): Promise<string | undefined>;
  /** Resolves with false if nothing may run. */
  started(): Promise<boolean>;
  /** The error with which the gateway refused to start the run, or null. */
  refusal(): unknown;
  /** `steps`: the actions that were carried out. */
  settle(outcome: RunOutcome, steps: number): Promise<void>;
  /** The caller has given up on the run's id. */
  abandon(): void;
}

export interface RunMeterOptions {
  kind: RunKind;
  openMs?: number;
  startMs?: number;
  settleMs?: number;
  settleRetryMs?: number;
  clock?: Clock;
}

type Runs = Pick<AgentRuns, "open" | "start" | "settle">;

/** `runs` is null when signed out, or with a development provider. */
export function createRunMeter(runs: Runs | null, options: RunMeterOptions): RunMeter {
  return runs ? meterOf(runs, options) : UNMETERED;
}

const UNMETERED: RunMeter = {
  runId: async () => undefined,
  started: async () => true,
  refusal: () => null,
  settle: async () => {},
  abandon: () => {},
};

function meterOf(runs: Runs, options: RunMeterOptions): RunMeter {
  const { kind, clock = systemClock } = options;
  const openMs = waitOr(options.openMs, helperDeadline(OPEN_MS));
  const startMs = waitOr(options.startMs, helperDeadline(START_MS));
  const settleMs = waitOr(options.settleMs, helperDeadline(SETTLE_MS));
  const settleRetryMs = waitOr(options.settleRetryMs, SETTLE_RETRY_MS);

  /** The gateway's answer, however late. */
  let opened: Promise<string> | null = null;
  /** What callers wait for. */
  let awaited: Promise<string> | null = null;
  let id: string | null = null;
  let start: Promise<boolean> | null = null;
  let refusal: unknown = null;
  let isStarted = false;
  let isSettled = false;

  function open(): Promise<string> {
    opened = (async () => runs.open({ kind }))().then((runId) => (id = runId));
    const inTime = withTimeout(clock, openMs, opened).then((runId) => {
      if (runId !== null) return runId;
      abandon();
      throw runError();
    });
    inTime.catch(() => {}); // Each caller gets the failure from its own wait.
    return inTime;
  }

  /** Repeats a settle that may be taken a moment later. */
  async function send(runId: string, outcome: RunOutcome, steps: number): Promise<void> {
    const until = clock.monotonic() + settleMs;
    for (let pause = settleRetryMs; ; pause *= 2) {
      try {
        await runs.settle(runId, { outcome, steps });
        return;
      } catch (error) {
        if (!isBusy(error) || clock.monotonic() + pause >= until) {
          log.warn("a run was not settled:", error);
          return;
        }
      }
      await sleep(clock, pause);
    }
  }

  async function settle(outcome: RunOutcome, steps: number): Promise<void> {
    if (isSettled) return;
    isSettled = true;
    if (!opened) return;
    const ending = isStarted ? outcome : "rejected";
    const taken = opened.then(
      (runId) => send(runId, ending, wholeSteps(steps)),
      () => {}, // The run was never opened.
    );
    await withTimeout(clock, settleMs, taken);
  }

  function abandon(): void {
    void settle("rejected", 0);
  }

  return {
    async runId(signal) {
      if (signal?.aborted) throw abortError();
      if (isSettled) throw runError();
      awaited ??= open();
      return signal ? unlessAborted(awaited, signal) : awaited;
    },

    started() {
      if (id === null || isSettled) return start ?? Promise.resolve(false);
      const runId = id;
      start ??= withTimeout(
        clock,
        startMs,
        (async () => runs.start(runId))().then(
          () => true,
          (error: unknown) => {
            refusal = error;
            return false;
          },
        ),
      ).then((taken) => (isStarted = taken === true));
      return start;
    },

    refusal: () => refusal,
    settle,
    abandon,
  };
}

/** Told like any refusal of the gateway. */
const runError = (): GatewayError =>
  new GatewayError(504, "run_unanswered", "This task couldn’t be started. Try again in a moment.");

/** A step of the run is still being charged, or the gateway is overloaded. */
const isBusy = (error: unknown): boolean =>
  error instanceof GatewayError &&
  (error.status === 503 || (error.status === 409 && error.code === "agent_step_in_flight"));

const waitOr = (ms: number | undefined, usual: number): number =>
  ms !== undefined && Number.isFinite(ms) && ms > 0 ? ms : usual;

const wholeSteps = (steps: number): number =>
  Number.isNaN(steps) ? 0 : Math.floor(clamp(steps, 0, STEPS_MAX));

function unlessAborted<T>(work: Promise<T>, signal: AbortSignal): Promise<T> {
  return new Promise((resolve, reject) => {
    const onAbort = (): void => reject(abortError());
    signal.addEventListener("abort", onAbort, { once: true });
    void work.then(resolve, reject).finally(() => signal.removeEventListener("abort", onAbort));
  });
}

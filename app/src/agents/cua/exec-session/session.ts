/**
 * NAME     session: one run that drives input in the user's apps, and its Stop
 * PURPOSE  A Stop wins over the run's own verdict, and the run counts as driving input until it has settled.
 * SCOPE    Exports ExecSession and its types. index.ts registers and starts sessions.
 */
import { endedNeedingYou } from "#main/agents/gates/needs-you/index.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { PlanStep } from "../plans/plan-step.ts";

const log = createLog("agent-session");

/** Selects what a kill switch or a movement of the pointer stops. A rewrite is "typing". */
export type SessionKind = "plan" | "typing" | "computer";
export type SessionStatus = "pending" | "running" | "done" | "failed" | "vetoed";

export interface TapeRow {
  label: string;
  status: string;
}

export interface ExecSessionSnapshot {
  id: string;
  status: SessionStatus;
  tape: TapeRow[];
  /** The number of planned steps. */
  steps: number;
  vetoed: boolean;
  /** The overlay shows Stop exactly while this is true. */
  canVeto: boolean;
  ok: boolean;
  /** The run ended on a step that only the user may take. */
  needsYou?: true;
  /** The run ended on a press whose effect was not seen. */
  unsure?: true;
}

/** What the session reads of a run's last step. */
export interface StepOutcome {
  ok: boolean;
  reason?: string | undefined;
  detail?: unknown;
  /** The app answered the press too late. It may have acted. */
  slow?: true | undefined;
  verify?: string | undefined;
}

export interface RunResult {
  ok: boolean;
  reason?: string | undefined;
  detail?: unknown;
  results?: readonly StepOutcome[];
}

/** What the session gives to its run. */
export interface RunControls {
  readonly signal: AbortSignal;
  /** Updates a row of the tape, and creates it if need be. */
  readonly onStep: (index: number, status: string, label?: string) => void;
}

export type SessionRun<Options extends object = object, Result extends RunResult = RunResult> = (
  plan: readonly PlanStep[],
  options: Options & RunControls,
) => Promise<Result | null>;

export const canVeto = (status: string): boolean => status === "pending" || status === "running";

export interface SessionSeed {
  id: string;
  plan?: readonly PlanStep[] | undefined;
  tape?: readonly Partial<TapeRow>[] | undefined;
  kind?: SessionKind | undefined;
  title?: string | undefined;
  worksIn?: ((pid: number | null) => boolean) | undefined;
  /** Ends typing that is under way. */
  stopTyping: () => unknown;
}

export class ExecSession {
  readonly id: string;
  readonly kind: SessionKind;
  /** What the run does, in the user's words. Empty for a run that is part of something else. */
  readonly title: string;
  /** Whether it may be working in the app of this process now. Null stands for any app. */
  readonly worksIn: (pid: number | null) => boolean;
  readonly plan: readonly PlanStep[];
  readonly tape: TapeRow[];
  status: SessionStatus = "pending";
  result: RunResult | null = null;
  /** False while the run is in flight, also after a Stop. */
  settled = true;
  readonly #stop = new AbortController();
  readonly #stopTyping: () => unknown;
  readonly #listeners = new Set<(snapshot: ExecSessionSnapshot) => void>();
  #done: Promise<void> = Promise.resolve();

  constructor(seed: SessionSeed) {
    const { id, plan = [], tape = [], kind = "plan", title = "", stopTyping } = seed;
    this.id = id;
    this.worksIn = seed.worksIn ?? (() => true);
    this.kind = kind;
    this.title = title;
    this.plan = plan;
    this.tape = tape.map(({ label = "", status = "pending" }) => ({ label, status }));
    this.#stopTyping = stopTyping;
  }

  get signal(): AbortSignal {
    return this.#stop.signal;
  }

  get vetoed(): boolean {
    return this.signal.aborted;
  }

  /** Calls `listener` with a snapshot after every change. Returns a function that removes it. */
  subscribe(listener: (snapshot: ExecSessionSnapshot) => void): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  /** Starts the run once the caller's synchronous work is done, so that the caller can subscribe first. */
  start<Options extends object>(run: SessionRun<Options> | null, options: Options): this {
    if (this.status !== "pending") return this;
    if (typeof run !== "function") {
      this.#settle({ ok: false, reason: "no-runner" });
      return this;
    }
    this.status = "running";
    this.settled = false;
    this.#tell();
    this.#done = this.#drive(run, options);
    return this;
  }

  async #drive<Options extends object>(run: SessionRun<Options>, options: Options): Promise<void> {
    const onStep = (index: number, status: string, label?: string) =>
      this.#updateTape(index, status, label);
    const result = await Promise.resolve()
      .then(() => run(this.plan, { ...options, signal: this.signal, onStep }))
      .catch((error: unknown): RunResult => {
        log.warn("a run failed:", error);
        return { ok: false, reason: "exception", detail: errorMessage(error) };
      });
    this.#settle(result ?? null);
  }

  #settle(result: RunResult | null): void {
    this.result = result;
    this.status = this.vetoed ? "vetoed" : result?.ok === true ? "done" : "failed";
    this.settled = true;
    this.#tell();
  }

  #updateTape(index: number, status: string, label?: string): void {
    while (this.tape.length <= index)
      this.tape.push({ label: `Step ${this.tape.length + 1}`, status: "pending" });
    const row = this.tape[index];
    if (!row) return;
    // Its run reports a stopped step as failed, unless it had worked before the stop.
    const isStopped = this.vetoed && row.status === "vetoed" && status === "failed";
    if (!isStopped) row.status = status;
    if (label) row.label = label;
    this.#tell();
  }

  /** Returns true if this call stopped the session. */
  veto(): boolean {
    if (!canVeto(this.status)) return false;
    this.status = "vetoed";
    this.#stop.abort();
    try {
      this.#stopTyping();
    } catch (error) {
      log.warn("typing could not be stopped:", error);
    }
    const row = this.tape.find(({ status }) => status === "running");
    if (row) row.status = "vetoed";
    this.#tell();
    return true;
  }

  /** Resolves to the result once the run has settled. Never rejects. */
  async done(): Promise<RunResult | null> {
    await this.#done;
    return this.result;
  }

  toJSON(): ExecSessionSnapshot {
    const needsYou = endedNeedingYou(this.result);
    return {
      id: this.id,
      status: this.status,
      tape: this.tape.map(({ label, status }) => ({ label, status })),
      steps: this.plan.length,
      vetoed: this.vetoed,
      canVeto: canVeto(this.status),
      ok: this.result?.ok === true,
      ...(needsYou && { needsYou }),
      ...(!needsYou && endedUnsure(this.result) && { unsure: true }),
    };
  }

  #tell(): void {
    for (const listener of this.#listeners) {
      try {
        listener(this.toJSON());
      } catch (error) {
        log.warn("a listener failed:", error);
      }
    }
  }
}

/** True when the last step may have acted: it was answered too late, or the change that it should make was not seen. */
function endedUnsure(result: RunResult | null): boolean {
  const last = result?.results?.at(-1);
  if (!last || result?.ok === true || last.verify === "confirmed") return false;
  return last.slow === true || last.reason === "ax-timeout" || last.verify === "mismatch";
}

/**
 * NAME     session: guides the user through one task in one app, in their own time
 * PURPOSE  Polls the app every few seconds, plans the next step when it changes, and paints it. The
 *          user's "next", "back" and "again" take priority.
 * SCOPE    CompanionSession
 * NOTES    Reads, plans and paints only through callbacks, and never drives an app. A plan is
 *          committed only if the session was not paused, ended or moved meanwhile; otherwise that
 *          screen is planned again. `pause` lets a pending call finish; `end` aborts it.
 */
import { createHash, randomUUID } from "node:crypto";
import { EventEmitter } from "node:events";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { createStrikeGate } from "#main/shared/gates/strike-gate.ts";
import { errorMessage } from "#main/shared/errors.ts";
import type { ReplayLog } from "./replay.ts";
import { createPaintRecord } from "./paint-record.ts";
import type {
  CompanionObservation,
  CompanionSnapshot,
  CompletedStep,
  PlanAnswer,
  PlanContext,
  PlanNext,
  RagDocs,
  SeenObservation,
  StepScene,
} from "./types.ts";

export const POLL_INTERVAL_MS = 2500;
export const MAX_STEPS = 40;
/** After this long without a screen change, the user is assumed to have left. */
const IDLE_LIMIT_MS = 15 * 60_000;
/** Time to look something up in another app. */
const OFF_APP_GRACE_MS = 2 * 60_000;
/** Polls are seconds apart. After a longer gap, the computer has slept. */
const SLEPT_MS = 60_000;
const STRIKES = 3;

type Lane = "observe" | "plan";

interface SessionEvents {
  start: [];
  pause: [];
  resume: [];
  end: [{ reason: string }];
  /** `index`: how many steps are done now. */
  advance: [{ scene: StepScene; index: number }];
  restate: [{ scene: StepScene }];
  /** The third failure in a row paused it. */
  "error-paused": [{ lane: Lane; cause: string }];
}

export interface SessionOptions {
  /** What the user wants done, in their words. */
  goal?: string;
  /** The id that model calls are metered on. Generated when omitted. */
  turnId?: string;
  ragDocs?: RagDocs | null;
  /** Null when the app in front can't be read. */
  observe?: () => Promise<CompanionObservation | null>;
  planNext?: PlanNext;
  /** `isAgain`: the user knows this step; only its place has changed, or it was hidden. */
  paintScene?: (scene: StepScene, session: CompanionSession, how?: { isAgain: boolean }) => unknown;
  /** Whether the observation is of the app that the session guides through. */
  inScope?: (observation: CompanionObservation) => boolean;
  /** Hides the step while the user is in another app or its control is gone. */
  hideScene?: () => void;
  /**
   * Whether the app is ours. The user may have started the session there, so it does not count as a
   * change.
   */
  isOwnApp?: (app: string) => boolean;
  /** Whether a window of ours stands over the guided app. The step would be drawn on that window. */
  isCovered?: () => boolean;
  /** Whether the overlays are empty and no answer is about to use them. An answer replaces a painted step. */
  isScreenFree?: () => boolean;
  /** A locked screen can't be read, and the app in front is not the user's choice. */
  isScreenLocked?: () => boolean;
  log?: (line: string) => void;
  clock?: Clock;
}

let lastId = 0;

export class CompanionSession extends EventEmitter<SessionEvents> {
  readonly id = String(++lastId);
  readonly turnId: string;
  readonly goal: string;
  readonly ragDocs: RagDocs | null;
  readonly createdAt: number;
  status: CompanionSnapshot["status"] = "active";
  currentStep: StepScene | null = null;
  stepsCompleted: CompletedStep[] = [];
  /** The latest observation of the guided app. */
  lastObservation: SeenObservation | null = null;
  lastChangeAt: number;
  /** 0 while the user is in the guided app. */
  offAppSince = 0;
  /** Set when replay logging is enabled for the session. */
  replayLog: ReplayLog | null = null;

  readonly #options: SessionOptions;
  readonly #clock: Clock;
  readonly #abort = new AbortController();
  readonly #gates = {
    observe: createStrikeGate({ maxStrikes: STRIKES }),
    plan: createStrikeGate({ maxStrikes: STRIKES }),
  };
  readonly #painted = createPaintRecord();
  #stopTimer: () => void = () => {};
  #ticking = false;
  #lookedAt: number;
  /**
   * Incremented by anything that makes a polled plan stale. Only a pause invalidates the user's own
   * commands.
   */
  #moves = 0;
  #pauses = 0;
  /** Serializes the user's commands. */
  #steering: Promise<void> | null = null;
  /** A step that the user has already called done, or skipped, while the next one is being planned. */
  #settled: StepScene | null = null;

  constructor(options: SessionOptions = {}) {
    super();
    this.#options = options;
    this.#clock = options.clock ?? systemClock;
    this.goal = options.goal?.trim() ?? "";
    this.turnId = options.turnId || randomUUID();
    this.ragDocs = options.ragDocs ?? null;
    this.createdAt = this.#clock.now();
    this.lastChangeAt = this.createdAt;
    this.#lookedAt = this.createdAt;
  }

  /** Fires when the session ends. */
  get signal(): AbortSignal {
    return this.#abort.signal;
  }

  start(): void {
    if (this.status !== "active") return;
    this._scheduleTick();
    this.#log("start", { goal: this.goal });
    this.emit("start");
  }

  end(reason: string): void {
    if (this.status === "done") return;
    this.status = "done";
    this.#stopTimer();
    this.#abort.abort();
    this.#log("end", { reason });
    this.emit("end", { reason });
  }

  pause(): void {
    if (this.status !== "active") return;
    this.status = "paused";
    this.#moves += 1;
    this.#pauses += 1;
    this.#stopTimer();
    this.#log("pause");
    this.emit("pause");
  }

  resume(): void {
    if (this.status !== "paused") return;
    this.status = "active";
    this.#gates.observe.reset();
    this.#gates.plan.reset();
    this._scheduleTick();
    this.#log("resume");
    this.emit("resume");
  }

  /** Call when the painted step was lost; the next poll repaints it. */
  paintAgain(): void {
    this.#painted.clear();
  }

  toJSON(): CompanionSnapshot {
    const { id, goal, status, createdAt, currentStep, stepsCompleted, ragDocs } = this;
    return {
      id,
      goal,
      status,
      createdAt,
      currentStep,
      stepsCompleted: [...stepsCompleted],
      stepIndex: stepsCompleted.length,
      stepBudget: MAX_STEPS,
      ragDocsMeta: ragDocs && { bytes: ragDocs.text.length, sources: ragDocs.sources.length },
    };
  }

  planContext(): PlanContext {
    const { goal, currentStep, stepsCompleted, lastObservation, ragDocs, signal, turnId } = this;
    return {
      goal,
      currentStep,
      completed: [...stepsCompleted],
      observation: lastObservation,
      stepIndex: stepsCompleted.length,
      stepBudget: MAX_STEPS,
      ragDocs,
      signal,
      turnId,
    };
  }

  // ---- user commands ----

  /** "Next", and "skip", which does not count the step as done. */
  forceAdvance({ skipCurrent = false }: { skipCurrent?: boolean } = {}): Promise<void> {
    return this.#steer(async () => {
      if (this.status !== "active") return;
      if (skipCurrent) this.#settled = this.currentStep;
      else this.#completeCurrent();
      if (this.#isSpent()) return;
      const answer = await this.#planAs("advance", "force-advance-plan-failed");
      if (answer?.action === "end") this.end(answer.reason ?? "model-done");
      if (!answer || !("scene" in answer)) return;
      this.currentStep = answer.scene;
      await this.#paint(answer.scene, "paint-failed");
      this.emit("advance", { scene: answer.scene, index: this.stepsCompleted.length });
    });
  }

  goBack(): Promise<void> {
    return this.#steer(async () => {
      const last = this.status === "active" ? this.stepsCompleted.pop() : undefined;
      if (!last) return;
      this.currentStep = { title: last.title };
      const answer = await this.#planAs("restate", "go-back-plan-failed");
      if (!answer || !("scene" in answer)) return;
      this.currentStep = answer.scene;
      await this.#paint(answer.scene, "paint-failed");
      this.emit("restate", { scene: answer.scene });
    });
  }

  async repeatStep(): Promise<void> {
    const scene = this.currentStep;
    if (this.status !== "active" || !scene) return;
    await this.#paint(scene, "repeat-paint-failed");
    this.emit("restate", { scene });
  }

  /** Queues commands, so that "next, next" advances two steps. */
  #steer(move: () => Promise<void>): Promise<void> {
    this.#moves += 1;
    const moved = (this.#steering ? this.#steering.then(move) : move()).finally(() => {
      if (this.#steering === moved) this.#steering = null;
    });
    this.#steering = moved;
    return moved;
  }

  /** Returns null when there is no usable plan; the next poll then replans. */
  async #planAs(voiceHint: "advance" | "restate", failed: string): Promise<PlanAnswer | null> {
    const { planNext } = this.#options;
    if (!planNext) return null;
    const pauses = this.#pauses;
    let answer: PlanAnswer | null = null;
    try {
      answer = await planNext({ ...this.planContext(), voiceHint });
    } catch (error) {
      this.#log(failed, { err: errorMessage(error) });
    }
    const isDropped = this.status !== "active" || pauses !== this.#pauses;
    if (isDropped || !answer || failureIn(answer) !== null) this._replanOnNextTick();
    return isDropped ? null : answer;
  }

  // ---- the poll -------------------------------------------------------------------------------------------------------

  _scheduleTick(): void {
    this.#stopTimer();
    if (this.status !== "active") return;
    this.#stopTimer = this.#clock.after(POLL_INTERVAL_MS, () => void this._tick());
  }

  async _tick(): Promise<void> {
    if (this.#ticking) return; // the running tick schedules the next one
    this.#ticking = true;
    try {
      if (this.status === "active") await this.#look();
    } catch (error) {
      this.#log("tick-error", { err: errorMessage(error) });
    } finally {
      this.#ticking = false;
      this._scheduleTick();
    }
  }

  async #look(): Promise<void> {
    const { observe, inScope, isOwnApp, isCovered, isScreenFree, hideScene } = this.#options;
    if (!observe || this.#isAway()) return;
    const { seen, cause } = await attemptLook(observe);
    if (this.status !== "active") return;
    if (!seen) return this.#strike("observe", cause);
    this.#gates.observe.noteSuccess();

    const now = this.#clock.now();
    if (isOwnApp?.(seen.app)) {
      if (isCovered?.()) this.#hideStep();
      return this.#endIfIdle(now);
    }
    if (inScope?.(seen) === false) {
      if (!this.offAppSince) hideScene?.();
      this.offAppSince ||= now;
      if (now - this.offAppSince > OFF_APP_GRACE_MS) this.end("left-app");
      return;
    }
    // Other scenes may have been drawn meanwhile.
    if (this.offAppSince || isScreenFree?.()) this.#painted.clear();
    this.offAppSince = 0;

    const before = this.lastObservation?.hash ?? null;
    const hash = fingerprintOf(seen);
    this.lastObservation = { ...seen, hash };
    if (hash !== before) {
      this.lastChangeAt = now;
      this.#hideLostStep();
      return this.#planFor(before);
    }
    await this.#followControl();
    this.#endIfIdle(now);
  }

  /** Returns whether the screen is locked. No time limit runs then, nor while the computer sleeps. */
  #isAway(): boolean {
    const isLocked = this.#options.isScreenLocked?.() === true;
    const now = this.#clock.now();
    const gap = now - this.#lookedAt;
    this.#lookedAt = now;
    if (isLocked || gap > SLEPT_MS) {
      this.lastChangeAt += gap;
      if (this.offAppSince) this.offAppSince += gap;
    }
    return isLocked;
  }

  async #planFor(prevHash: string | null): Promise<void> {
    const { planNext } = this.#options;
    if (!planNext) return;
    if (this.#steering) return this._replanOnNextTick(prevHash);
    const moves = this.#moves;
    let answer: PlanAnswer | null = null;
    let failure: string | null = null;
    try {
      answer = await planNext(this.planContext());
      failure = answer && failureIn(answer);
    } catch (error) {
      failure = errorMessage(error);
    }
    if (this.status === "done") return;
    if (moves !== this.#moves) return this._replanOnNextTick(prevHash);
    if (failure !== null) {
      this._replanOnNextTick(prevHash);
      return this.#strike("plan", failure);
    }
    this.#gates.plan.noteSuccess();
    if (answer) await this.#commit(answer);
  }

  async #commit(answer: PlanAnswer): Promise<void> {
    if (answer.action === "end") return this.end(answer.reason ?? "model-done");
    if (answer.action === "hold") return this.#followControl();
    const { action, scene } = answer;
    if (action === "advance") {
      this.#completeCurrent();
      if (this.#isSpent()) return;
    }
    this.currentStep = scene;
    await this.#paintIfNeeded(scene);
    if (action === "restate") this.emit("restate", { scene });
    else this.emit("advance", { scene, index: this.stepsCompleted.length });
  }

  /** Treats a screen whose plan was dropped as unseen. */
  _replanOnNextTick(prevHash: string | null = null): void {
    if (this.lastObservation) this.lastObservation.hash = prevHash;
  }

  #strike(lane: Lane, cause: string): void {
    if (!this.#gates[lane].noteFailure(cause).justPaused) return;
    this.pause();
    this.emit("error-paused", { lane, cause });
  }

  #endIfIdle(now: number): void {
    if (now - this.lastChangeAt > IDLE_LIMIT_MS) this.end("idle");
  }

  // ---- steps ----------------------------------------------------------------------------------------------------------

  #completeCurrent(): void {
    const step = this.currentStep;
    if (!step || step === this.#settled) return;
    this.#settled = step;
    this.stepsCompleted.push({ title: step.title, at: this.#clock.now() });
  }

  #isSpent(): boolean {
    if (this.stepsCompleted.length < MAX_STEPS) return false;
    this.end("step-budget-exhausted");
    return true;
  }

  /**
   * Planning takes seconds; hide the ring meanwhile, so that it does not circle whatever replaced
   * the control.
   */
  #hideLostStep(): void {
    const { currentStep: step, lastObservation: seen } = this;
    if (step && this.#painted.hasLost(step, seen)) this.#hideStep();
  }

  /** The step is painted again once its control is seen. */
  #hideStep(): void {
    if (!this.#painted.isPainted()) return;
    this.#painted.clear();
    this.#options.hideScene?.();
  }

  /** The step stays, but its control may have been scrolled, or moved with its window. */
  async #followControl(): Promise<void> {
    if (this.currentStep?.beats) await this.#paintIfNeeded(this.currentStep, true);
  }

  async #paintIfNeeded(scene: StepScene, isAgain = false): Promise<void> {
    if (this.#painted.needsPaint(scene, this.lastObservation)) {
      await this.#paint(scene, "paint-failed", isAgain);
    }
  }

  async #paint(scene: StepScene, failed: string, isAgain = false): Promise<void> {
    const { paintScene } = this.#options;
    if (!paintScene) return;
    this.#painted.recordPainted(scene, this.lastObservation);
    try {
      await paintScene(scene, this, { isAgain });
    } catch (error) {
      this.#painted.clear(); // the next poll retries
      this.#log(failed, { err: errorMessage(error) });
    }
  }

  #log(event: string, details?: object): void {
    try {
      const more = details ? ` ${JSON.stringify(details)}` : "";
      this.#options.log?.(`[companion] ${this.id} ${event}${more}`);
    } catch {
      // a failure here must not end the session
    }
  }
}

async function attemptLook(
  observe: NonNullable<SessionOptions["observe"]>,
): Promise<{ seen: CompanionObservation | null; cause: string }> {
  try {
    return { seen: await observe(), cause: "unreadable" };
  } catch (error) {
    return { seen: null, cause: errorMessage(error) };
  }
}

/** Returns an `inScope` check that accepts only the first app observed. */
export function firstAppOnly(): (observation: CompanionObservation) => boolean {
  let app = "";
  return (seen) => {
    app ||= seen.app;
    return seen.app === app;
  };
}

/** Returns why the plan failed, or null. A hold that the model chose is not a failure. */
function failureIn(answer: PlanAnswer): string | null {
  if (answer.action !== "hold" || !answer.reason || answer.reason === "aborted") return null;
  return answer.detail ?? answer.reason;
}

/**
 * Hashes the controls and their enabled state, not their positions, so that a scroll or window move
 * triggers no new plan.
 */
function fingerprintOf({ app, url, targets }: CompanionObservation): string {
  const shown = targets.map(({ role, label, enabled }) => [role, label, enabled !== false]);
  return createHash("sha256")
    .update(JSON.stringify([app, url, shown]))
    .digest("hex")
    .slice(0, 16);
}

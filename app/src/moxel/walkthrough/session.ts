/**
 * NAME     session: guides the user through one task in one app, in their own time
 * PURPOSE  it looks at the app every few seconds, asks for the next step when the app has changed, and has it shown;
 *          the user's word for "next", "back" and "again" comes first
 * SCOPE    CompanionSession
 * NOTES    pure but for its callbacks: it reads, plans and paints through them alone, and never drives any app. A plan is
 *          committed only when nobody paused, ended or moved the session while it was made; else that screen is planned
 *          again. `pause` lets a call that is out finish, `end` cuts it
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
/** Nothing on the screen has changed for so long that the user has gone. */
export const IDLE_LIMIT_MS = 15 * 60_000;
/** Time to look something up in another app. */
export const OFF_APP_GRACE_MS = 2 * 60_000;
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
  /** What its model calls are metered on; a new one when there is none. */
  turnId?: string;
  ragDocs?: RagDocs | null;
  /** Null when the app in front can't be read. */
  observe?: () => Promise<CompanionObservation | null>;
  planNext?: PlanNext;
  /** `isAgain`: the user knows this step; only its place has changed, or it was hidden. */
  paintScene?: (scene: StepScene, session: CompanionSession, how?: { isAgain: boolean }) => unknown;
  /** Still in the app that it guides through. */
  inScope?: (observation: CompanionObservation) => boolean;
  /** The step means nothing for now: the user is in another app, or its control has gone. */
  hideScene?: () => void;
  /** One of our own windows is in front, where the user may have started it: nothing has changed. */
  isOwnApp?: (app: string) => boolean;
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
  /** The last one of its own app. */
  lastObservation: SeenObservation | null = null;
  lastChangeAt: number;
  /** 0 while the user is in its app. */
  offAppSince = 0;
  /** Set when the session is armed with one. */
  _replayLog: ReplayLog | null = null;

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
  /** Rises with all that makes a plan of the poll out of date; the user's own moves end with a pause alone. */
  #moves = 0;
  #pauses = 0;
  /** The user's own moves, one after the other. */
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

  /** What showed its step was lost: the next look paints it once more. */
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

  // ---- the user's moves -----------------------------------------------------------------------------------------------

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

  /** "Next, next" means two steps: the second waits until the first is there. */
  #steer(move: () => Promise<void>): Promise<void> {
    this.#moves += 1;
    const moved = (this.#steering ? this.#steering.then(move) : move()).finally(() => {
      if (this.#steering === moved) this.#steering = null;
    });
    this.#steering = moved;
    return moved;
  }

  /** Null when there is no answer to go by; the screen is then planned again by itself. */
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
    if (this.#ticking) return; // it sets the next one itself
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
    const { observe, inScope, isOwnApp, hideScene } = this.#options;
    if (!observe) return;
    const { seen, cause } = await attemptLook(observe);
    if (this.status !== "active") return;
    if (!seen) return this.#strike("observe", cause);
    this.#gates.observe.noteSuccess();

    const now = this.#clock.now();
    if (isOwnApp?.(seen.app)) return this.#endIfIdle(now);
    if (inScope?.(seen) === false) {
      if (!this.offAppSince) hideScene?.();
      this.offAppSince ||= now;
      if (now - this.offAppSince > OFF_APP_GRACE_MS) this.end("left-app");
      return;
    }
    if (this.offAppSince) this.#painted.clear(); // other scenes may have been drawn meanwhile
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

  /** A screen whose plan was dropped counts as never seen. */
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

  /** A plan takes seconds, and meanwhile no ring stands around whatever took its control's place. */
  #hideLostStep(): void {
    const { currentStep: step, lastObservation: seen } = this;
    if (!step || !this.#painted.hasLost(step, seen)) return;
    this.#painted.clear();
    this.#options.hideScene?.();
  }

  /** The step stays, but its control may have been scrolled, or moved with its window. */
  async #followControl(): Promise<void> {
    if (this.currentStep?.beats) await this.#paintIfNeeded(this.currentStep, true);
  }

  async #paintIfNeeded(scene: StepScene, isAgain = false): Promise<void> {
    if (this.#painted._needsPaint(scene, this.lastObservation)) {
      await this.#paint(scene, "paint-failed", isAgain);
    }
  }

  async #paint(scene: StepScene, failed: string, isAgain = false): Promise<void> {
    const { paintScene } = this.#options;
    if (!paintScene) return;
    this.#painted._recordPainted(scene, this.lastObservation);
    try {
      await paintScene(scene, this, { isAgain });
    } catch (error) {
      this.#painted.clear(); // the next look tries again
      this.#log(failed, { err: errorMessage(error) });
    }
  }

  #log(event: string, details?: object): void {
    try {
      const more = details ? ` ${JSON.stringify(details)}` : "";
      this.#options.log?.(`[companion] ${this.id} ${event}${more}`);
    } catch {
      // nobody reads it, and the session goes on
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

/** The app that is in front first; for `inScope`. */
export function firstAppOnly(): (observation: CompanionObservation) => boolean {
  let app = "";
  return (seen) => {
    app ||= seen.app;
    return seen.app === app;
  };
}

/** Why an answer decides nothing; a model that wants to wait has decided. */
function failureIn(answer: PlanAnswer): string | null {
  if (answer.action !== "hold" || !answer.reason || answer.reason === "aborted") return null;
  return answer.detail ?? answer.reason;
}

/** What is there to press, and whether it can be: a scroll or a moved window asks for no new plan. */
function fingerprintOf({ app, url, targets }: CompanionObservation): string {
  const shown = targets.map(({ role, label, enabled }) => [role, label, enabled !== false]);
  return createHash("sha256")
    .update(JSON.stringify([app, url, shown]))
    .digest("hex")
    .slice(0, 16);
}

/**
 * NAME     stage: acts out a running video job on the resident character
 * PURPOSE  Changes the performance only on a real event, and never faster than it can be read.
 * SCOPE    Exports createStage. No page access.
 * NOTES    A throw in the day or in life is logged and never reaches the caller.
 */
import type { JobSignal } from "#bridge/types/resident.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import { GESTURES } from "../life/gestures.ts";
import type { LifeControls } from "../life/index.ts";
import { NamedTimers, pageClock, type TimerClock } from "../named-timers.ts";
import {
  END_LINGER_MS,
  ENDS,
  IDLE_MS,
  isJobMessage,
  type JobInput,
  laneKey,
  MIN_MS,
  NOTCH_LOOK,
  PANEL_LOOK,
  type Performance,
  performanceFor,
  type PerformanceKey,
  performanceOf,
  stagePerf,
  VARIANT,
  type Work,
} from "./tables.ts";

/** What the stage and the director need of Moxel's day. */
export interface StageDay {
  go(id: string): boolean;
  /** Returns the length of the blend to rest, in ms. */
  settle(ms?: number, options?: { keepProps?: boolean }): number;
  start(options?: { state?: string; rest?: boolean }): void;
}

export interface StageOptions {
  world: StageDay;
  life?: Pick<LifeControls, "own" | "gesture" | "cancel" | "look"> | null;
  /** On which side of Moxel the card's home is. */
  notchSide?: () => "left" | "right";
  /** The card's home is the taskbar panel, not the notch. */
  cardBelow?: boolean;
  clock?: TimerClock;
}

export interface Stage {
  /** Returns whether the message was a real event that the stage follows. */
  update(message: JobInput): boolean;
  /** While held, the stage leaves Moxel alone and changes wait. Returns whether it is held. */
  hold(on: boolean): boolean;
  /** Shows the current performance again after a hold. */
  replay(): void;
  current(): Performance | null;
  stop(): void;
}

/** An end belongs to a run. */
type Target = Performance & { run?: string };
/** A null target is a change to no performance at all. */
interface Change {
  target: Target | null;
}
type Outcome = Change | "keep" | "ignore";

interface Act {
  target: Target;
  since: number;
  shown: boolean;
  /** The end's gesture has started. */
  played: boolean;
  lastBeat: number;
  token: number | null;
  tookArms: boolean;
}

export function createStage(options: StageOptions): Stage {
  return new JobStage(options);
}

class JobStage implements Stage {
  readonly #options: StageOptions;
  readonly #clock: TimerClock;
  readonly #timers: NamedTimers<"min" | "variant" | "idle" | "end">;
  /** The stages under way, in the order in which they began. */
  readonly #running = new Map<string, Work>();
  readonly #asks = new Set<string>();
  readonly #ended = new Set<string>();
  #act: Act | null = null;
  #pending: Change | null = null;
  #held = false;
  #dead = false;
  #lastEvent = 0;

  constructor(options: StageOptions) {
    this.#options = options;
    this.#clock = options.clock ?? pageClock;
    this.#timers = new NamedTimers(this.#clock);
  }

  update(message: JobInput): boolean {
    if (this.#dead || !isJobMessage(message)) return false;
    const outcome = this.#read(message);
    if (outcome === "ignore") return false;
    this.#lastEvent = this.#clock.monotonic();
    if (outcome !== "keep") this.#offer(outcome);
    this.#armVariant();
    return true;
  }

  hold(on: boolean): boolean {
    if (this.#dead || on === this.#held) return this.#held;
    this.#held = on;
    if (on) this.#timers.cancel("min", "variant", "idle");
    else if (this.#pending) this.#replace(this.#pending.target);
    return on;
  }

  replay(): void {
    const act = this.#act;
    if (!act || this.#held || act.played) return;
    const { state } = act.target;
    if (!act.shown) act.since = this.#clock.monotonic();
    act.shown = true;
    if (state === null) return this.#playEnd(act);
    attempt(() => this.#options.world.go(state));
    this.#armVariant();
  }

  current(): Performance | null {
    return this.#act?.target ?? null;
  }

  stop(): void {
    if (this.#dead) return;
    this.#dead = true;
    this.#held = false;
    this.#replace(null);
    this.#timers.cancelAll();
    this.#asks.clear();
    this.#running.clear();
  }

  #read(message: JobSignal): Outcome {
    if (message.kind === "stage") return this.#readStage(message);
    if (message.kind === "state") return this.#readState(message);
    return message.kind === "delivered" ? this.#end(message) : "ignore";
  }

  #readStage({ stage }: Extract<JobSignal, { kind: "stage" }>): Outcome {
    if (typeof stage?.id !== "string") return "ignore";
    if (stage.step === "start") {
      const key = stagePerf(stage.id);
      if (!key) return "keep";
      this.#running.delete(stage.id);
      this.#running.set(stage.id, key);
      return this.#pick(key);
    }
    if (!["done", "skipped", "failed"].includes(stage.step)) return "ignore";
    if (!this.#running.delete(stage.id)) return "keep";
    return this.#pickTop() ?? "keep";
  }

  #readState(message: Extract<JobSignal, { kind: "state" }>): Outcome {
    const key = laneKey(message.state);
    if (key === undefined) return typeof message.state === "string" ? "keep" : "ignore";
    if (key && ENDS.has(key)) return this.#end(message);
    this.#ended.delete(message.runId);
    const wasAsking = this.#asks.size > 0;
    if (key === "ask") this.#asks.add(message.runId);
    else this.#asks.delete(message.runId);
    if (key) return this.#pick(key);
    return wasAsking && this.#asks.size === 0 ? (this.#pickTop() ?? { target: null }) : "keep";
  }

  #end(message: Extract<JobSignal, { runId: string }>): Outcome {
    const end = performanceFor(message);
    if (!end || this.#ended.has(message.runId)) return "keep";
    this.#ended.add(message.runId);
    // A run that ends while it asks or works never reports the answer or the stage's end.
    this.#asks.delete(message.runId);
    this.#running.clear();
    return { target: { ...end, run: message.runId } };
  }

  #pick(key: PerformanceKey): Change {
    return { target: performanceOf(this.#asks.size > 0 ? "ask" : key) };
  }

  #pickTop(): Change | null {
    const key = [...this.#running.values()].at(-1);
    return key ? this.#pick(key) : null;
  }

  #offer(change: Change): void {
    const { target } = change;
    const act = this.#act;
    if (isSame(target, act?.target)) {
      this.#pending = null;
      return this.#timers.cancel("min");
    }
    if (this.#pending && isSame(target, this.#pending.target)) return;
    this.#pending = change;
    if (this.#held || act?.target.state === null) return;
    const isUrgent = target !== null && (target.perf === "ask" || ENDS.has(target.perf));
    const waitMs = act && !isUrgent ? act.since + MIN_MS - this.#clock.monotonic() : 0;
    if (waitMs > 0) this.#timers.set("min", waitMs, () => this.#show(target));
    else this.#show(target);
  }

  #show(target: Target | null): void {
    const hadAct = this.#act !== null;
    this.#replace(target);
    if (target) return this.replay();
    if (!hadAct) return;
    attempt(() => this.#options.world.settle());
    this.#timers.set("idle", IDLE_MS, () => this.#backToDay());
  }

  /** Puts a target on stage without showing it yet. */
  #replace(target: Target | null): void {
    this.#timers.cancel("min", "variant", "idle", "end");
    const old = this.#act;
    if (old?.tookArms && !this.#held) {
      attempt(() => this.#options.life?.cancel(old.token));
      attempt(() => this.#options.life?.own({ arms: false }));
    }
    const since = this.#clock.monotonic();
    this.#pending = null;
    this.#act = target && {
      target,
      since,
      shown: false,
      played: false,
      lastBeat: -Infinity,
      token: null,
      tookArms: false,
    };
  }

  #playEnd(act: Act): void {
    const { world, life } = this.#options;
    const { gesture } = act.target;
    this.#timers.set("end", attempt(() => world.settle()) ?? 0, () => {
      if (this.#held) {
        act.shown = false;
        return;
      }
      act.played = true;
      if (gesture && life) {
        act.tookArms = true;
        attempt(() => life.own({ arms: true }));
        act.token = attempt(() => life.gesture(gesture)) ?? null;
      }
      const gestureMs = gesture && life ? GESTURES[gesture].dur : 0;
      this.#timers.set("end", gestureMs + END_LINGER_MS, () => this.#finishEnd());
    });
  }

  #finishEnd(): void {
    const next = this.#pending;
    this.#replace(null);
    if (this.#held) this.#pending = next;
    else if (next?.target) this.#show(next.target);
    else this.#backToDay();
  }

  #backToDay(): void {
    attempt(() => this.#options.world.start());
  }

  /** During a long quiet only the face moves, so nothing claims progress that was not reported. */
  #armVariant(): void {
    const act = this.#act;
    if (!act?.shown || act.target.state === null || this.#held) return;
    const now = this.#clock.monotonic();
    const quietMs = now - this.#lastEvent;
    const calmAt = this.#lastEvent + VARIANT.calmMs;
    let dueAt = Math.max(calmAt, act.lastBeat + VARIANT.everyMs);
    if (quietMs < VARIANT.firstMs) dueAt = this.#lastEvent + VARIANT.firstMs;
    else if (quietMs < VARIANT.calmMs) dueAt = calmAt;
    this.#timers.set("variant", Math.max(0, dueAt - now), () => {
      this.#beat(act);
      this.#armVariant();
    });
  }

  #beat(act: Act): void {
    const { life, cardBelow, notchSide } = this.#options;
    const now = this.#clock.monotonic();
    const quietMs = now - this.#lastEvent;
    if (quietMs < VARIANT.firstMs) return;
    act.lastBeat = now;
    const atCard = quietMs >= VARIANT.calmMs;
    const side = attempt(() => notchSide?.()) ?? "left";
    const { x, y } = atCard ? (cardBelow ? PANEL_LOOK : NOTCH_LOOK)[side] : { x: 0, y: -0.3 };
    attempt(() => life?.look(x, y, { holdMs: atCard ? 1400 : 1200 }));
    const tilts = (act.target.perf === "ask") !== atCard;
    attempt(() => (tilts ? life?.gesture("tilt", { strength: 0.6 }) : life?.gesture("nod-small")));
  }
}

function isSame(a: Target | null, b: Target | null | undefined): boolean {
  return a?.perf === b?.perf && a?.run === b?.run;
}

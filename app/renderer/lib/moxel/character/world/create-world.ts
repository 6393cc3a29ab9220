/**
 * NAME     create-world: plays Moxel's day on one drawing
 * PURPOSE  Steps from state to state through the rest pose, and gives the character up on demand.
 * SCOPE    Exports createWorld and worldReducedMotion. The page must load moxel.css and world.css.
 * NOTES    The host must not replace the drawing while the world runs: the props live inside it.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import type { DayId } from "../activity-ids.ts";
import type { DayState } from "../art/activity.ts";
import { NamedTimers, pageClock, type TimerClock } from "../named-timers.ts";
import { Blends } from "./blends.ts";
import type { SkinOptions } from "./clay.ts";
import { stateById } from "./library.ts";
import { Scenery } from "./scenery.ts";
import { BLEND, BLEND_EASE, dwellFor, pickNext, REST } from "./states.ts";

const WAKING: DayId = "waking";

export type NextHook = (lastId: string | null) => DayState | null | undefined;

export interface WorldOptions extends SkinOptions {
  /** The resting day: mostly still, since every moving frame repaints the whole overlay. */
  rest?: boolean;
  /** Told whether Moxel shows no state. */
  onIdle?: (idle: boolean) => void;
  next?: NextHook;
  /** The system's preference by default. */
  reduceMotion?: boolean | (() => boolean);
  clock?: TimerClock;
  random?: () => number;
}

export interface World {
  /** Starts the day, at a state or (a resting day) at the still pose. Leaves a running day alone. */
  start(options?: { state?: string | null; rest?: boolean }): void;
  /** Enters a state at once and holds it. Returns false for an unknown id. */
  play(id: string): boolean;
  /** Blends out of what shows, then enters a state and holds it. Returns false for an unknown id. */
  go(id: string): boolean;
  /** Stops the day and blends to rest. Returns the blend's length in ms. */
  settle(ms?: number, options?: { keepProps?: boolean }): number;
  /** While asleep nothing shows or moves, and other calls only note what to do on waking. */
  sleep(on: boolean): void;
  /** Stops dead, in the rest pose. */
  pause(): void;
  resume(): void;
  setNext(hook?: NextHook | null): void;
  current(): DayState | null;
  /** The id of the state that Moxel last settled out of. */
  settled(): string | null;
  atRest(): boolean;
}

export function createWorld(box: Element, drawing: Element, options: WorldOptions = {}): World {
  return new Day(new Scenery(box, drawing, options), options);
}

export function worldReducedMotion({ reduceMotion }: WorldOptions = {}): boolean {
  const read = () =>
    typeof reduceMotion === "function"
      ? reduceMotion()
      : (reduceMotion ?? matchMedia("(prefers-reduced-motion: reduce)").matches);
  return attempt(read) === true;
}

class Day implements World {
  readonly #options: WorldOptions;
  readonly #scenery: Scenery;
  readonly #blends: Blends;
  readonly #timers: NamedTimers<"step" | "blink">;
  readonly #random: () => number;
  #next: NextHook | null;
  /** The day steps on by itself. */
  #running = false;
  /** The state that `play` or `go` holds. */
  #pinned: DayState | null = null;
  #current: DayState | null = null;
  #last: string | null = null;
  #phase: "enter" | "hold" | "exit" | "settle" | null = null;
  #asleep = false;
  #still = false;
  /** A later moment of the resting day is playing. */
  #moment = false;
  /** The state whose props stayed in Moxel's hands. */
  #keptFor: string | null = null;
  #settledFrom: string | null = null;
  #paused: { wasStill: boolean } | null = null;

  constructor(scenery: Scenery, options: WorldOptions) {
    this.#options = options;
    this.#scenery = scenery;
    this.#blends = new Blends(scenery);
    this.#timers = new NamedTimers(options.clock ?? pageClock);
    this.#random = options.random ?? Math.random;
    this.#next = options.next ?? null;
  }

  start({ state: id, rest }: { state?: string | null; rest?: boolean } = {}): void {
    if (this.#running) return;
    this.#takeOver(null);
    this.#running = true;
    if (this.#asleep) return;
    if (this.#options.rest && rest === true) {
      this.#last ??= WAKING; // Moxel is up already
      return this.#toStill();
    }
    const state = stateById(id) ?? this.#nextState();
    if (this.#isIn(state)) {
      if (this.#phase === "hold") this.#armHold(state);
      return;
    }
    const holdsOtherProps = this.#keptFor !== null && this.#keptFor !== state.id;
    if (this.#phase === "settle" || this.#phase === "exit" || holdsOtherProps) this.#travel(state);
    else this.#enter(state);
  }

  play(id: string): boolean {
    const state = stateById(id);
    if (!state) return false;
    if (this.#pinned && this.#isIn(state)) return true;
    this.#takeOver(state);
    this.#enter(state);
    return true;
  }

  go(id: string): boolean {
    const state = stateById(id);
    if (!state) return false;
    const isOnTheWay = this.#pinned === state && this.#phase === "exit";
    this.#takeOver(state);
    this.#leaveStill();
    if (this.#asleep || isOnTheWay) return true;
    if (!this.#isIn(state)) this.#travel(state);
    else if (this.#phase === "hold") this.#timers.cancel("step");
    return true;
  }

  settle(ms: number = BLEND.settleMs, { keepProps = false }: { keepProps?: boolean } = {}): number {
    this.#takeOver(null);
    this.#leaveStill();
    this.#timers.cancel("step");
    if (this.#isShowing()) return this.#blendToRest(ms > 0 ? ms : 0, keepProps);
    this.#blends.cancel();
    this.#phase = null;
    return 0;
  }

  sleep(on: boolean): void {
    if ((on === true) === this.#asleep) return;
    this.#asleep = !this.#asleep;
    this.#scenery.box.classList.toggle("mw-asleep", this.#asleep);
    if (this.#asleep) return this.#stopDead(this.#settledFrom);
    this.#reportIdle(true);
    if (this.#pinned) this.#enter(this.#pinned);
    else if (this.#running && this.#options.rest) this.#toStill();
    else if (this.#running) this.#enter(this.#nextState());
  }

  pause(): void {
    const paused = this.#paused ?? { wasStill: this.#still };
    this.#takeOver(null);
    this.#paused = paused;
    this.#stopDead(this.#leaving());
  }

  resume(): void {
    if (this.#paused) this.start({ rest: this.#paused.wasStill });
  }

  setNext(hook?: NextHook | null): void {
    this.#next = hook ?? null;
  }

  current(): DayState | null {
    return this.#current;
  }

  settled(): string | null {
    return this.#settledFrom;
  }

  atRest(): boolean {
    return !this.#isShowing();
  }

  /** Stops the day's own stepping, and pins a state or none. */
  #takeOver(pinned: DayState | null): void {
    this.#running = this.#moment = false;
    this.#paused = null;
    this.#pinned = pinned;
  }

  #isIn(state: DayState): boolean {
    return this.#current === state && (this.#phase === "enter" || this.#phase === "hold");
  }

  #isShowing(): boolean {
    return this.#current !== null || this.#keptFor !== null;
  }

  #leaving(): string | null {
    return this.#current?.id ?? this.#keptFor ?? this.#settledFrom;
  }

  #canBlend(): boolean {
    return this.#blends.available && !worldReducedMotion(this.#options);
  }

  #nextState(): DayState {
    return stateById(attempt(() => this.#next?.(this.#last))?.id) ?? pickNext(this.#last);
  }

  #enter(state: DayState): void {
    this.#timers.cancel("step");
    if (this.#asleep) return;
    const reuse = this.#keptFor === state.id;
    this.#leaveStill();
    this.#blends.cancel();
    this.#scenery.clear(reuse);
    this.#keptFor = this.#settledFrom = null;
    this.#current = state;
    this.#last = state.id;
    const hold = () => {
      this.#blends.cancel();
      this.#scenery.box.classList.remove("mw-entering");
      this.#phase = "hold";
      if (!this.#pinned) this.#armHold(state);
    };
    this.#phase = "enter";
    this.#scenery.box.classList.add("mw-entering");
    this.#scenery.mount(state, reuse);
    if (this.#canBlend()) {
      this.#blends.in(reuse);
      this.#timers.set("step", BLEND.enterMs, hold);
    } else hold();
    this.#reportIdle(false);
  }

  #armHold(state: DayState): void {
    if (this.#options.rest) {
      const holdMs = this.#moment ? state.loop * 1000 : REST.firstHoldMs;
      return this.#timers.set("step", holdMs, () => this.#toStill());
    }
    const dwellMs = dwellFor(state, 0.75 + this.#random() * 0.5) * 1000;
    this.#timers.set("step", dwellMs, () => this.#step());
  }

  #step(): void {
    const state = this.#nextState();
    if (this.#isIn(state)) return this.#armHold(state);
    if (!this.#canBlend()) return this.#enter(state);
    this.#phase = "exit";
    this.#blends.exit();
    this.#timers.set("step", BLEND.exitMs, () => this.#enter(state));
  }

  #travel(state: DayState): void {
    if (!this.#canBlend() || !this.#isShowing()) return this.#enter(state);
    // Heading back into the state that is being left, Moxel keeps hold of its props.
    const keepProps = (this.#current?.id ?? this.#keptFor) === state.id;
    this.#phase = "exit";
    this.#blends.out(BLEND.goMs, BLEND_EASE.exit, keepProps);
    if (keepProps && this.#scenery.held().length > 0) this.#keptFor = state.id;
    this.#timers.set("step", BLEND.goMs, () => this.#enter(state));
  }

  #blendToRest(ms: number, keepProps: boolean, then?: () => void): number {
    const from = this.#leaving();
    const arrive = () => {
      this.#toRest(from, keepProps);
      then?.();
    };
    if (ms === 0 || !this.#canBlend() || !this.#isShowing()) {
      arrive();
      return 0;
    }
    this.#phase = "settle";
    this.#blends.out(ms, BLEND_EASE.settle, keepProps);
    this.#timers.set("step", ms, arrive);
    return ms;
  }

  #toRest(from: string | null, keepProps: boolean): void {
    this.#timers.cancel("step");
    this.#blends.cancel();
    this.#scenery.clear(keepProps);
    this.#current = this.#phase = null;
    this.#settledFrom = from;
    this.#keptFor = this.#scenery.held().length > 0 ? from : null;
    this.#reportIdle(true);
  }

  #stopDead(from: string | null): void {
    this.#moment = false;
    this.#leaveStill();
    this.#toRest(from, false);
  }

  #toStill(): void {
    this.#moment = false;
    this.#blendToRest(REST.blendMs, false, () => {
      // The idle listener may have taken Moxel in the meantime.
      if (!this.#running || this.#asleep) return;
      this.#still = true;
      this.#scenery.box.classList.add("mw-still");
      this.#armBlink();
      this.#timers.set("step", this.#between(REST.momentGapMs), () => {
        this.#moment = true;
        this.#enter(this.#nextState());
      });
    });
  }

  /** A chain of single timers, so that nothing animates between two blinks. */
  #armBlink(): void {
    const { classList } = this.#scenery.box;
    this.#timers.set("blink", this.#between(REST.blinkMs), () => {
      classList.add("mw-blink1");
      this.#timers.set("blink", REST.blinkLenMs, () => {
        classList.remove("mw-blink1");
        this.#armBlink();
      });
    });
  }

  #leaveStill(): void {
    this.#still = false;
    this.#timers.cancel("blink");
    this.#scenery.box.classList.remove("mw-still", "mw-blink1");
  }

  #between([least, most]: readonly [number, number]): number {
    return least + this.#random() * (most - least);
  }

  #reportIdle(idle: boolean): void {
    attempt(() => this.#options.onIdle?.(idle));
  }
}

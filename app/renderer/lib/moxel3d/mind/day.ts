/**
 * NAME     day: Moxel's resting day in 3D
 * PURPOSE  The character stands still, and about once a minute does something.
 * SCOPE    Exports Day, which the mind steps. It chooses clips and plays none itself.
 */
import { attempt } from "../../common/attempt.ts";
import { type Clip, type LiveMoxel, MoxelRig3D as rig } from "../rig/index.ts";
import { lerp } from "../rig/maths.ts";
import { CUT_BLEND, MOMENTS, REST } from "./tables.ts";

/** Returns the state after the given one, or its id. */
export type DayPlanner = (lastId: string | null) => { id: string } | string | null | undefined;

export interface DayOptions {
  moxel: LiveMoxel;
  clipOf: (id: string) => Clip | undefined;
  isReduced: () => boolean;
  /** The order of the day, unless `setNext` gives another. */
  next: DayPlanner | null;
  /** Called when something starts that needs frames. */
  onMove: () => void;
  /** Called whenever the day begins or ends to show a state. */
  onPhase: () => void;
  /** Called with the next moment's clip, so that its props can be built early. */
  onUpcoming: (clip: Clip) => void;
}

const STATES_TRIED = 64;
const BLINK_MS = 230;
/** After a moment's clip has ended. */
const LINGER_MS = 400;

type Phase = "quiet" | "still" | "moment";

export class Day {
  readonly #options: DayOptions;
  #next: DayPlanner | null;
  #isRunning = false;
  #isAsleep = false;
  #pinned: { id: string; once: boolean } | null = null;
  #phase: Phase = "still";
  #since = 0;
  #moment: string | null = null;
  #upcoming: string | null = null;
  #momentDue = Infinity;
  #blinkDue = Infinity;
  #blinkAt = -Infinity;
  /** The last state of the day that was played. */
  #last: string | null = null;
  #momentIndex = 0;
  #isCut = false;

  constructor(options: DayOptions) {
    this.#options = options;
    this.#next = options.next;
  }

  /** The moment that plays now. */
  get shown(): string | null {
    return this.#isRunning && !this.#isAsleep && this.#phase === "moment" ? this.#moment : null;
  }

  get isAsleep(): boolean {
    return this.#isAsleep;
  }

  get pinned(): { id: string; once: boolean } | null {
    return this.#pinned;
  }

  /** The clip that the day asks for. Null stands for standing still. */
  get clip(): string | null {
    if (this.#isAsleep) return null;
    if (this.#pinned) return this.#pinned.id;
    if (!this.#isRunning) return null;
    return this.#phase === "quiet" ? "idle" : this.shown;
  }

  start(now: number, isResting: boolean): void {
    this.#pinned = null;
    if (this.#isRunning) return;
    this.#isRunning = true;
    if (isResting || this.#options.isReduced()) this.#becomeStill(now);
    else this.#enter("quiet", now);
  }

  /** Returns whether the day was running. */
  pause(): boolean {
    const wasRunning = this.#isRunning;
    this.#pinned = null;
    this.#isRunning = false;
    this.#moment = null;
    this.#enter("still", this.#since);
    return wasRunning;
  }

  play(id: string, once: boolean): void {
    this.#pinned = { id, once };
    this.#options.onMove();
  }

  sleep(on: boolean, now: number): void {
    if (on === this.#isAsleep) return;
    this.#isAsleep = on;
    if (on) this.#upcoming = null; // planned for this hour, which may be long gone on waking
    if (!on && this.#isRunning) this.#becomeStill(now);
    this.#options.onPhase();
    this.#options.onMove();
  }

  /** A new planner also replaces the moment that was already planned. */
  setNext(planner: DayPlanner | null): void {
    this.#next = planner ?? this.#options.next;
    if (!planner || !this.#upcoming) return;
    this.#upcoming = this.#last = null;
    this.#plan();
  }

  /** `isBusy` is true while the user has Moxel, and then no moment starts. */
  step(t: number, isBusy: boolean): void {
    if (!this.#isRunning || this.#isAsleep || this.#pinned) return;
    if (this.#phase === "quiet" && t - this.#since >= REST.quietMs) this.#becomeStill(t);
    else if (this.#phase === "still" && !isBusy) {
      if (t >= this.#momentDue) this.#begin(t);
      else if (t >= this.#blinkDue) this.#blink(t);
    } else if (this.#phase === "moment") this.#followMoment(t);
  }

  /** The moment's clip starts, perhaps again after Moxel was carried or waved. It has its whole time then. */
  restartMoment(t: number): void {
    this.#since = t;
    this.#isCut = false;
  }

  /** The factor on the eyes' height of a blink while standing still, less 1. */
  blink(t: number): number {
    const u = (t - this.#blinkAt) / BLINK_MS;
    if (u < 0 || u >= 1) return 0;
    // Shuts in a third of the time, and opens more slowly.
    return -0.92 * (u < 0.3 ? (u / 0.3) ** 2 : u < 0.48 ? 1 : 1 - ((u - 0.48) / 0.52) ** 0.6);
  }

  isBlinking(t: number): boolean {
    return t - this.#blinkAt < BLINK_MS;
  }

  /** The earliest time at which the day moves Moxel again. */
  wakeAt(isBusy: boolean): number {
    if (!this.#isRunning || this.#isAsleep || this.#pinned) return Infinity;
    if (this.#phase === "quiet") return this.#since + REST.quietMs;
    // What is due waits until the user has let go, which is a move of its own.
    if (this.#phase === "moment" || isBusy) return Infinity;
    return Math.min(this.#momentDue, this.#blinkDue);
  }

  #enter(phase: Phase, t: number): void {
    this.#phase = phase;
    this.#since = t;
    this.#options.onPhase();
    this.#options.onMove();
  }

  #becomeStill(t: number): void {
    const { isReduced, moxel } = this.#options;
    this.#moment = null;
    this.#enter("still", t);
    this.#momentDue = this.#blinkDue = Infinity;
    if (isReduced()) return;
    this.#momentDue = t + REST.everyMs * (1 + moxel.rng() * REST.jitter);
    this.#scheduleBlink(t);
    this.#plan();
  }

  #plan(): void {
    const { clipOf, onUpcoming } = this.#options;
    this.#upcoming ??= this.#nextMoment();
    const clip = this.#upcoming ? clipOf(this.#upcoming) : undefined;
    if (clip) attempt(() => onUpcoming(clip));
  }

  #scheduleBlink(t: number): void {
    this.#blinkDue = t + lerp(REST.blinkMs[0], REST.blinkMs[1], this.#options.moxel.rng());
  }

  #blink(t: number): void {
    this.#blinkAt = t;
    this.#scheduleBlink(t);
    this.#options.onMove();
  }

  #begin(t: number): void {
    const planned = this.#upcoming;
    this.#upcoming = null;
    this.#moment = planned && this.#options.clipOf(planned) ? planned : this.#nextMoment();
    this.#isCut = false;
    if (this.#moment) this.#enter("moment", t);
    else this.#becomeStill(t);
  }

  #followMoment(t: number): void {
    const { moxel, clipOf } = this.#options;
    const clip = this.#moment ? clipOf(this.#moment) : undefined;
    if (!clip) return this.#becomeStill(t);
    const { tempo } = moxel.pers;
    this.#cutShort(clip, (REST.momentMaxMs / 1000) * tempo);
    const lastsMs = (clip.duration * 1000) / tempo + LINGER_MS;
    if (t - this.#since >= Math.min(REST.momentMaxMs, lastsMs)) this.#becomeStill(t);
  }

  /** Leaves a long activity's loop early enough for its ending to fit into `budget` clip seconds. */
  #cutShort(clip: Clip, budget: number): void {
    const { moxel } = this.#options;
    if (this.#isCut || !clip.cycle || clip.duration <= budget || moxel.clip !== clip) return;
    const end = clip.cycle[1];
    const leaveAt = budget - (clip.duration - end) - CUT_BLEND;
    if (moxel.tau >= end || moxel.tau < leaveAt) return;
    this.#isCut = true;
    rig.seek(moxel, end);
    moxel.blendT = 0;
  }

  #nextMoment(): string | null {
    return this.#nextActivity() ?? this.#nextShort();
  }

  /** Steps through the day, past the states that have no clip. */
  #nextActivity(): string | null {
    const start = this.#last;
    let id = start;
    for (let i = 0; i < STATES_TRIED; i++) {
      const from = id;
      const next = attempt(() => this.#next?.(from));
      id = (typeof next === "string" ? next : next?.id) ?? null;
      if (id === null || (id === start && i > 0)) return null;
      const category = this.#options.clipOf(id)?.category;
      if (category === "day" || category === "week") return (this.#last = id);
    }
    return null;
  }

  #nextShort(): string | null {
    for (let i = 0; i < MOMENTS.length; i++) {
      const id = MOMENTS[this.#momentIndex++ % MOMENTS.length];
      if (id && this.#options.clipOf(id)) return id;
    }
    return null;
  }
}

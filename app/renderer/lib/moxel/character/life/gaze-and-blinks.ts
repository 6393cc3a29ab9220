/**
 * NAME     gaze-and-blinks: where Moxel looks, and when the eyes blink
 * PURPOSE  Eyes that never move look dead, and eyes that move at random look distracted.
 * SCOPE    Exports Gaze and Blinks, for the core and its voice layer.
 */
import { clamp, type Point } from "#page/lib/common/geometry.ts";
import { easeIn, easeOut } from "./curves.ts";
import { between, coinSign, type Random } from "./random.ts";
import { BLINK, LISTEN, type Mode, MUTUAL, SOCIAL, THINK } from "./tables.ts";

type TimedAim = Point & { until: number };
export interface LifeEvent {
  type: "think-long";
  ms: number;
}

/** The furthest look in any direction, in look units. */
const LOOK_MAX = 2.6;
const BLINK_MS = BLINK.closeMs + BLINK.holdMs + BLINK.openMs;

export class Gaze {
  readonly #random: Random;
  #saccade: Point = { x: 0, y: 0 };
  #saccadeAt = 0;
  #glance: TimedAim | null = null;
  #glanceAt = 0;
  #look: TimedAim | null = null;
  #think: (Point & { since: number; handed: boolean }) | null = null;

  constructor(random: Random) {
    this.#random = random;
  }

  /** Whether the aim will change by itself. */
  isDue(mode: Mode): boolean {
    const isThinking = this.#think !== null && !this.#think.handed;
    const lookEnds = Number.isFinite(this.#look?.until);
    return glancesIn(mode) || isThinking || lookEnds || this.#glance !== null;
  }

  enter(mode: Mode, now: number): void {
    this.#saccadeAt = now + between(this.#random, LISTEN.saccade);
    this.#glanceAt = now + between(this.#random, LISTEN.glance);
    this.#saccade = { x: 0, y: 0 };
    this.#glance = null;
    this.#think = mode === "think" ? { ...this.#thinkAim(), since: now, handed: false } : null;
  }

  #thinkAim(): Point {
    const draw = this.#random();
    if (draw < 0.6) return { x: 1.6, y: -1.8 };
    if (draw < 0.8) return { x: -1.6, y: -1.6 };
    return { x: 1.8 * coinSign(this.#random), y: 0.6 };
  }

  look(aim: TimedAim | null): void {
    const limit = (value: number) => clamp(value, -LOOK_MAX, LOOK_MAX);
    this.#look = aim && { x: limit(aim.x), y: limit(aim.y), until: aim.until };
  }

  /** Glances to a random side. */
  glance({ x, y, until }: TimedAim): void {
    this.#glance = { x: x * coinSign(this.#random), y, until };
  }

  scheduleSaccade(mode: Mode, t: number): void {
    if (mode !== "listen" || t < this.#saccadeAt) return;
    const angle = 2 * Math.PI * this.#random();
    const radius = LISTEN.saccadeMax * Math.sqrt(this.#random());
    this.#saccade = { x: radius * Math.cos(angle), y: radius * Math.sin(angle) };
    this.#saccadeAt = t + between(this.#random, LISTEN.saccade);
  }

  scheduleGlance(mode: Mode, t: number): void {
    if (!glancesIn(mode) || t < this.#glanceAt) return;
    this.glance({ x: LISTEN.glanceX, y: LISTEN.glanceY, until: t + LISTEN.glanceMs });
    this.#glanceAt = t + between(this.#random, LISTEN.glance);
  }

  /** Returns an event once per think, when it has lasted long. */
  scheduleThink(t: number): LifeEvent[] {
    const think = this.#think;
    if (!think || think.handed || t - think.since < THINK.handMs) return [];
    think.handed = true;
    return [{ type: "think-long", ms: t - think.since }];
  }

  /** Returns the gaze goal in look units, or null if there is none. */
  aim(mode: Mode, t: number): Point | null {
    if (this.#look && t >= this.#look.until) this.#look = null;
    if (this.#glance && t >= this.#glance.until) this.#glance = null;
    const [timed, think] = [this.#look ?? this.#glance, this.#think];
    if (timed) return timed;
    if (think) return { x: t - think.since < THINK.otherMs ? think.x : -think.x, y: think.y };
    if (!SOCIAL.includes(mode)) return null;
    return { x: MUTUAL.x + this.#saccade.x, y: MUTUAL.y + this.#saccade.y };
  }
}

function glancesIn(mode: Mode): boolean {
  return mode === "listen" || mode === "linger";
}

export class Blinks {
  readonly #random: Random;
  #queued: number[] = [];
  #startedAt: number | null = null;
  #ownAt: number | null = null;
  #lastAt = -Infinity;

  constructor(random: Random) {
    this.#random = random;
  }

  /** The start of the last blink. */
  get lastAt(): number {
    return this.#lastAt;
  }

  get isActive(): boolean {
    return this.#startedAt !== null || this.#queued.length > 0;
  }

  request(at: number): void {
    this.#queued.push(at);
    this.#queued.sort((a, b) => a - b);
  }

  resetClock(now: number): void {
    this.#ownAt = now + between(this.#random, BLINK.intervalMs);
  }

  /** Runs Moxel's own blink clock. Its first pass only sets it. */
  schedule(t: number): void {
    if (this.#ownAt !== null && t < this.#ownAt) return;
    if (this.#ownAt !== null) this.request(t);
    this.resetClock(t);
  }

  /** Returns the eyes' vertical scale. A request inside a running blink is dropped. */
  step(t: number): number {
    for (let at = this.#queued[0]; at !== undefined && at <= t; at = this.#queued[0]) {
      this.#queued.shift();
      if (at >= this.#lastAt + BLINK_MS) this.#startedAt = this.#lastAt = at;
    }
    if (this.#startedAt !== null && t >= this.#startedAt + BLINK_MS) this.#startedAt = null;
    if (this.#startedAt === null) return 1;
    const { closeMs, holdMs, openMs, minSy } = BLINK;
    const ms = Math.max(0, t - this.#startedAt);
    const opening = Math.max(0, ms - closeMs - holdMs) / openMs;
    const shut = ms < closeMs ? easeIn(ms / closeMs) : 1 - easeOut(opening);
    return 1 - (1 - minSy) * shut;
  }

  clear(): void {
    this.#queued = [];
    this.#startedAt = null;
  }
}

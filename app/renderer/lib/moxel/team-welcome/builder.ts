/**
 * NAME     builder: records a scene of the team's welcome
 * PURPOSE  Scenes say who does what and when; the result is data that any player can draw.
 * SCOPE    Exports Builder, and the types of what it records.
 * NOTES    Times are scene milliseconds. What moves someone returns when it ends.
 */
import type { MoxelSkin } from "#bridge/types/settings.ts";
import type { Point } from "#page/lib/common/geometry.ts";
import type { Feeling, GestureId, GestureOptions, Mode } from "../character/life/index.ts";
import { flight } from "../ink/motion.ts";
import { type ActorState, standingAt } from "./geometry.ts";
import { type Ease, EASE, evalAt, recordMove, setAt, type Track, tweenAt } from "./track.ts";

export interface Actor {
  id: string;
  skin: MoxelSkin;
  track: Track<keyof ActorState>;
}

/** A thread hangs from the top of the screen and can hold one figure. */
export interface Thread {
  /** Whom it holds while `held` is 1. */
  to: Actor;
  track: Track<"x0" | "y0" | "endY" | "op" | "held" | "gripX" | "gripY">;
}

export type WelcomeEvent = { t: number; who: string } & (
  | { op: "gesture"; name: GestureId; options: GestureOptions }
  /** A clip of the 3D library, and the gesture that stands for it in 2D. */
  | { op: "clip"; clip: string; gesture: GestureId | null }
  | { op: "feel"; feeling: Feeling | null }
  | { op: "look"; at: Point | null; holdMs: number }
  | { op: "mode"; mode: Mode }
  | { op: "voice-start"; line: string; gen: number }
  | { op: "voice-end"; line: string; gen: number }
);

interface Walk {
  /** Pixels a second. */
  v?: number;
  /** The side to face instead of the way walked: 1 is right. */
  face?: number;
}

/** A brisk trot. */
const WALK_V = 290;
const STRIDE_PX = 92;
/** The first and the last step gather and lose speed. */
const STEP_MS = 170;
const WALK_TURN = 0.55;

export class Builder {
  readonly W: number;
  readonly H: number;
  readonly FLOOR: number;
  /** The `cy` of a figure that stands on the floor. */
  readonly STAND: number;
  readonly actors: Actor[] = [];
  readonly threads: Thread[] = [];
  readonly events: WelcomeEvent[] = [];
  /** The spoken lines, in the order recorded. */
  readonly cues: { t: number; who: string; line: string }[] = [];

  readonly #lineMs: ReadonlyMap<string, number>;

  constructor(W: number, H: number, lineMs: ReadonlyMap<string, number>) {
    this.W = W;
    this.H = H;
    this.#lineMs = lineMs;
    this.FLOOR = Math.round((2 * H) / 3);
    this.STAND = standingAt(this.FLOOR);
  }

  actor(
    id: string,
    skin: MoxelSkin,
    initial: Partial<ActorState> & Pick<ActorState, "cx" | "cy" | "z">,
  ): Actor {
    const rest = { rot: 0, sc: 1, op: 1, shadow: 1, turn: 0, blink: 0, walkW: 0, walkPhase: 0 };
    const actor = { id, skin, track: { init: { ...rest, ...initial }, moves: [] } };
    this.actors.push(actor);
    return actor;
  }

  thread(x: number, { to, gp }: { to: Actor; gp: Point }): Thread {
    const init = { x0: x, y0: -12, endY: -12, op: 1, held: 1, gripX: gp.x, gripY: gp.y };
    const thread = { to, track: { init, moves: [] } };
    this.threads.push(thread);
    return thread;
  }

  posAt({ track }: Actor, t: number): ActorState {
    return evalAt(track, t);
  }

  set({ track }: Actor, t: number, fields: Partial<ActorState>): void {
    setAt(track, t, fields);
  }

  tween({ track }: Actor, t: number, ms: number, fields: Partial<ActorState>, ease?: Ease): number {
    return tweenAt(track, t, ms, fields, ease);
  }

  walkMs(x0: number, x1: number, { v = WALK_V }: Walk = {}): number {
    const px = Math.abs(x1 - x0);
    return px === 0 ? 0 : (px / v) * 1000 + STEP_MS;
  }

  walk(actor: Actor, t: number, x: number, { v = WALK_V, face }: Walk = {}): number {
    const { cx, walkPhase } = this.posAt(actor, t);
    const ms = this.walkMs(cx, x, { v });
    if (ms === 0) return t;
    const end = t + ms;
    const stepMs = Math.min(STEP_MS, ms / 2);
    const pace = cruise(stepMs / ms);
    this.tween(actor, t, ms, { cx: x, walkPhase: walkPhase + (x - cx) / STRIDE_PX }, pace);
    this.tween(actor, t, stepMs, { walkW: 1, turn: WALK_TURN * (face ?? Math.sign(x - cx)) });
    this.tween(actor, end - stepMs, stepMs, { walkW: 0, turn: 0 });
    return end;
  }

  hop(
    actor: Actor,
    t: number,
    ms: number,
    x: number,
    y: number,
    height: number,
    fields: Partial<ActorState> = {},
  ): number {
    const { cy } = this.posAt(actor, t);
    this.tween(actor, t, ms, { cx: x, ...fields }, EASE.linear);
    return recordMove(actor.track, {
      at: t,
      ms,
      write: (state, u) => (state.cy = cy + (y - cy) * u - 4 * height * u * (1 - u)),
    });
  }

  fly(
    actor: Actor,
    t: number,
    x: number,
    y: number,
    size: number,
    fields: Partial<ActorState> = {},
  ): number {
    const { cx, cy } = this.posAt(actor, t);
    const path = flight(cx, cy, x, y, size);
    this.tween(actor, t, path.T, fields);
    return recordMove(actor.track, {
      at: t,
      ms: path.T,
      write: (state, u) => ({ x: state.cx, y: state.cy } = path.at(u * path.T)),
    });
  }

  /** A line without a known length ends at once. */
  speak(actor: Actor, t: number, line: string): number {
    const end = t + (this.#lineMs.get(line) ?? 0);
    this.cues.push({ t, who: actor.id, line });
    const voice = { who: actor.id, line, gen: this.cues.length };
    this.events.push({ t, op: "voice-start", ...voice }, { t: end, op: "voice-end", ...voice });
    return end;
  }

  gesture({ id }: Actor, t: number, name: GestureId, options: GestureOptions = {}): void {
    this.events.push({ t, who: id, op: "gesture", name, options });
  }

  clip({ id }: Actor, t: number, clip: string, gesture: GestureId | null = null): void {
    this.events.push({ t, who: id, op: "clip", clip, gesture });
  }

  feel({ id }: Actor, t: number, feeling: Feeling | null): void {
    this.events.push({ t, who: id, op: "feel", feeling });
  }

  look({ id }: Actor, t: number, x: number, y: number, holdMs = 0): void {
    this.events.push({ t, who: id, op: "look", at: { x, y }, holdMs });
  }

  lookBack({ id }: Actor, t: number): void {
    this.events.push({ t, who: id, op: "look", at: null, holdMs: 0 });
  }

  mode({ id }: Actor, t: number, mode: Mode): void {
    this.events.push({ t, who: id, op: "mode", mode });
  }
}

/** An even pace whose first and last `ramp` of the time gather and lose speed. */
function cruise(ramp: number): Ease {
  const top = 1 / (1 - ramp);
  return (u) => {
    if (u < ramp) return (top * u * u) / (2 * ramp);
    if (u > 1 - ramp) return 1 - (top * (1 - u) ** 2) / (2 * ramp);
    return top * (u - ramp / 2);
  };
}

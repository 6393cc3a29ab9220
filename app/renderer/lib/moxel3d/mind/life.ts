/**
 * NAME     life: what the user's presence asks of Moxel in 3D
 * PURPOSE  Modes and big gestures become clips; feelings, looks and small gestures become a face.
 * SCOPE    Exports Life, which the mind steps. Times are milliseconds on the mind's clock.
 */
import { clamp } from "../../common/geometry.ts";
import { finite, type GestureOptions } from "../../moxel/character/life/gesture-run.ts";
import { type Feeling, type Mode, MoxelLife } from "../../moxel/character/life/index.ts";
import type { Ownership } from "../../moxel/character/life/channels.ts";
import type { ChannelName, LiveMoxel } from "../rig/index.ts";
import { addKeys } from "../rig/sampling.ts";
import { CHANNEL_NAMES, perChannel } from "../rig/channels.ts";
import {
  FACE_HL,
  FEELINGS,
  GESTURE_CLIPS,
  LOOK,
  MODE_CLIPS,
  SMALL,
  type SmallGesture,
} from "./tables.ts";

/**
 * Exactly one of `clip` and `small` is set. A gesture is stored before its t0 comes, so a reader
 * has to compare the clock with t0 first.
 */
export interface Playing {
  token: number;
  id: string;
  /** The clip that it plays, or the small gesture that it adds to whatever plays. */
  clip: string | null;
  small: SmallGesture | null;
  t0: number;
  until: number;
  strength: number;
}

interface Held {
  name: Feeling;
  weight: number;
}

const FALLBACK_GESTURE_MS = 2000;
const FALLBACK_FEEL_MS = 1500;
/**
 * A channel nearer to its goal than this is set to the goal. Easing closes only a share of the gap
 * at each step, so without the snap the face would go on asking for frames after it looks still.
 */
const SETTLED = 1e-5;
/** Degrees that Moxel leans in to a loud voice. */
const LISTEN_LEAN = 2.5;

export class Life {
  readonly #moxel: LiveMoxel;
  readonly #hasClip: (id: string) => boolean;
  readonly #own: Ownership = { arms: false, blinks: false, body: true, head: true };
  readonly #face = perChannel(() => 0);
  readonly #goals = perChannel(() => 0);
  #mode: Mode = "rest";
  #gesture: Playing | null = null;
  #tokens = 0;
  #feeling: Held | null = null;
  /**
   * Hides #feeling while it lasts but leaves it untouched, so the lasting feeling shows again
   * afterwards.
   */
  #timedFeeling: (Held & { until: number }) | null = null;
  #look: { x: number; y: number; until: number } | null = null;
  #userLevel = 0;
  #isFaceMoving = false;

  constructor(moxel: LiveMoxel, hasClip: (id: string) => boolean) {
    this.#moxel = moxel;
    this.#hasClip = hasClip;
  }

  get mode(): Mode {
    return this.#mode;
  }

  get gesture(): Playing | null {
    return this.#gesture;
  }

  get feeling(): Feeling | null {
    return (this.#timedFeeling ?? this.#feeling)?.name ?? null;
  }

  get lookUntil(): number {
    return this.#look?.until ?? Infinity;
  }

  /**
   * A look does not count, since a face that has reached it needs no frames; its end has to be
   * awaited through lookUntil. A gesture that still waits for its t0 does count.
   */
  get isMoving(): boolean {
    return this.#gesture !== null || this.#timedFeeling !== null || this.#isFaceMoving;
  }

  /** The clip of the mode. None while Moxel talks over the day, which then keeps the body. */
  get modeClip(): string | undefined {
    // The mode "rest" has no entry in the table, so it gives undefined as well.
    return this.#own.body ? MODE_CLIPS[this.#mode] : undefined;
  }

  setMode(name: string): boolean {
    const mode = MoxelLife.MODES.find((known) => known === name);
    if (mode) this.#mode = mode;
    return mode !== undefined;
  }

  /** Returns null for a gesture that nothing plays. */
  start(id: string, options: GestureOptions, now: number) {
    // Only the clip is looked up under the other name. The gesture keeps the id "point", which
    // SMALL and gestureOf are asked for too.
    const isLeft = id === "point" && options.dir === -1;
    const clip = GESTURE_CLIPS.get(isLeft ? "point-l" : id);
    const small = SMALL.get(id);
    const hasClip = clip !== undefined && this.#hasClip(clip);
    if (!hasClip && !small) return null;
    const known = gestureOf(id);
    const lengthMs = known?.dur ?? FALLBACK_GESTURE_MS;
    const t0 = finite(options.at) ?? now + (finite(options.delay) ?? 0);
    // Replaces a gesture in progress, whose token no longer cancels anything. The deadline leaves
    // slack beyond the nominal length: 2000 ms give 2000 * 1.6 + 300 = 3500 ms after t0, and no
    // gesture gets less than 900.
    this.#gesture = {
      token: ++this.#tokens,
      id,
      clip: hasClip ? clip : null,
      small: hasClip ? null : (small ?? null),
      t0,
      until: t0 + Math.max(900, lengthMs * 1.6 + 300),
      strength: clamp(finite(options.strength) ?? 1, 0, 1.5),
    };
    if (known?.feel && !options.noFeel) {
      const until = t0 + (known.dur || FALLBACK_FEEL_MS) + 400;
      this.#timedFeeling = { name: known.feel, weight: 1, until };
    }
    return this.#gesture;
  }

  /** Starts a clip as a gesture of its own. */
  startClip(id: string, lengthMs: number, now: number): Playing {
    const timing = { t0: now, until: now + lengthMs * 1.3 + 300, strength: 1 };
    return (this.#gesture = { token: ++this.#tokens, id, clip: id, small: null, ...timing });
  }

  cancel(token: unknown): boolean {
    if (!this.#gesture || this.#gesture.token !== token) return false;
    this.#gesture = null;
    return true;
  }

  /** Ends a gesture that is over. A clip's gesture is over when its clip has ended. */
  endGesture(t: number, isClipOver: boolean): void {
    const gesture = this.#gesture;
    // A gesture that still waits for its t0 has not begun, so isClipOver says nothing about it.
    if (!gesture || t < gesture.t0) return;
    const isOver = gesture.small ? t - gesture.t0 > gesture.small.dur * 1000 : isClipOver;
    if (isOver || t > gesture.until) this.#gesture = null;
  }

  express(name: string | null | undefined, weight: number, holdMs: number, now: number): boolean {
    const isTimed = holdMs > 0;
    // Clears just the feeling that the hold selects: with a hold the timed one, which may uncover
    // the lasting one, and without a hold the lasting one.
    if (!name || name === "neutral") {
      if (isTimed) this.#timedFeeling = null;
      else this.#feeling = null;
      return true;
    }
    if (!isFeeling(name)) return false;
    const held = { name, weight: clamp(weight, 0, 1) };
    if (isTimed) this.#timedFeeling = { ...held, until: now + holdMs };
    else this.#feeling = held;
    return true;
  }

  look(x: number | null, y: number, holdMs: number, now: number): void {
    this.#look =
      x === null
        ? null
        : {
            x: clamp(x, ...LOOK.x),
            y: clamp(y, ...LOOK.y),
            until: holdMs > 0 ? now + holdMs : Infinity,
          };
  }

  user(level: number): void {
    this.#userLevel = clamp(level || 0, 0, 1);
  }

  /**
   * Flags that are left out stay as they were. The result is a copy, so writing to it changes
   * nothing here.
   */
  own(flags: Partial<Ownership>): Ownership {
    return { ...Object.assign(this.#own, flags) };
  }

  release(): void {
    this.#mode = "rest";
    // #face is kept, so step eases the offsets back to 0 and the face does not jump.
    this.#gesture = this.#feeling = this.#timedFeeling = this.#look = null;
    this.#userLevel = 0;
  }

  /** Writes the face and the small gesture as offsets on the clip. */
  step(t: number, dt: number, isReduced: boolean): void {
    const { mix, pers } = this.#moxel;
    if (t > (this.#timedFeeling?.until ?? Infinity)) this.#timedFeeling = null;
    if (t > this.lookUntil) this.#look = null;
    mix.lookHeld = this.#look !== null;

    const goals = this.#goals;
    for (const name of CHANNEL_NAMES) goals[name] = 0;
    const feeling = this.#timedFeeling ?? this.#feeling;
    if (feeling)
      for (const [name, offset] of Object.entries(FEELINGS[feeling.name]))
        goals[name as ChannelName] += offset * feeling.weight;
    if (this.#look) {
      // The y of a look points down and that of the eyes up, hence the sign. A look of x = 3 moves
      // the eyes by 3 / 34 = 0.088, and with a gaze.head of 0.4 it turns the head by 0.088 * 260 *
      // 0.4, about 9 degrees.
      const [ex, ey] = [this.#look.x / LOOK.eyes, -this.#look.y / LOOK.eyes];
      goals["eyes.x"] += ex;
      goals["eyes.y"] += ey;
      goals["head.yaw"] += ex * LOOK.yaw * pers.gaze.head;
      goals["head.pitch"] -= ey * LOOK.pitch * pers.gaze.head;
    }

    // The share follows from the time passed, so the speed does not depend on the frame rate: 0.09
    // s close half of the gap, and a frame of 1/60 s about 12 percent. Reduced motion goes the
    // whole way in one step.
    const share = isReduced ? 1 : 1 - 2 ** (-dt / FACE_HL);
    this.#isFaceMoving = false;
    for (const name of CHANNEL_NAMES) {
      const away = goals[name] - this.#face[name];
      if (Math.abs(away) > SETTLED) this.#isFaceMoving = true;
      this.#face[name] = Math.abs(away) > SETTLED ? this.#face[name] + away * share : goals[name];
      // Every channel is written anew, which removes the lean and the small gesture of the step
      // before. Those two are added to mix.add alone; in #face they would be eased as if they were
      // part of the feeling.
      mix.add[name] = this.#face[name];
    }
    if (this.#mode === "listen")
      mix.add["body.pitch"] = this.#face["body.pitch"] + LISTEN_LEAN * this.#userLevel;
    const gesture = this.#gesture;
    if (gesture?.small && t >= gesture.t0) {
      const offsets = perChannel((name) => mix.add[name] ?? 0);
      addKeys(offsets, gesture.small.keys, (t - gesture.t0) / 1000, gesture.strength);
      Object.assign(mix.add, offsets);
    }
  }
}

/**
 * Asks for own keys only, so a name such as "toString" is no feeling. step relies on this when it
 * reads FEELINGS by name.
 */
function isFeeling(name: string): name is Feeling {
  return Object.hasOwn(FEELINGS, name);
}

function gestureOf(id: string): { dur: number; feel?: Feeling } | undefined {
  const known: Readonly<Record<string, { dur: number; feel?: Feeling }>> = MoxelLife.GESTURES;
  return Object.hasOwn(known, id) ? known[id] : undefined;
}

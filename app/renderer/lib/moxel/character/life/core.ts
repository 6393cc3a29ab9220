/**
 * NAME     core: the motion model of one drawn Moxel
 * PURPOSE  Turns attention, feelings, gestures and speech into a pose for each tick.
 * SCOPE    Exports createCore. It touches no page and sets no timer: the host calls `step`.
 * NOTES    No operation throws on bad input. A throw inside `step` is the host's to catch.
 */
import { clamp } from "#page/lib/common/geometry.ts";
import { analyse } from "../../audio/voice-envelope/syllables.ts";
import { Mixer, type Ownership, type RigPose } from "./channels.ts";
import { Blinks, Gaze, type LifeEvent } from "./gaze-and-blinks.ts";
import { finite, type GestureOptions, GesturePlayer } from "./gesture-run.ts";
import { Listener } from "./listener.ts";
import { createRandom, normalSeed, type Random } from "./random.ts";
import {
  BLINK,
  type Feeling,
  FEELINGS,
  GAZE_POSES,
  HEARING_POSE,
  LISTEN,
  type Mode,
  MODE_POSES,
  MODES,
  type Pose,
} from "./tables.ts";
import { type SpeakingOptions, VoiceLayer } from "./voice-layer.ts";
import type { EnvelopeLibrary } from "./voice-levels.ts";
import type { VoiceOffsets } from "./voice-motion.ts";

export interface CoreOptions {
  seed?: number | undefined;
  /** The core's clock, in ms. */
  now: () => number;
  /** The clock in which voice messages are stamped. The core's own by default. */
  wall?: () => number;
  /** Null ignores loudness levels, and the synthetic voice carries every line. */
  envelope?: EnvelopeLibrary | null;
  /** False for a host that cannot draw lids. */
  lids?: boolean;
}

export interface LifeState {
  mode: Mode;
  inert: boolean;
  /** The voice's current offsets. Null while no line is being voiced. */
  voice: Partial<VoiceOffsets> | null;
  feeling: Feeling | null;
  gestures: string[];
}

export interface LifeOutput extends RigPose {
  /** The tick rate that the core wants now. */
  hz: 30 | 60;
  active: boolean;
  events: LifeEvent[];
  ownBlinks: boolean;
}

/** What a host can ask of Moxel's life. */
export interface LifeControls {
  /** Enters an attention mode. Returns false for an unknown one. */
  mode(name: string): boolean;
  /** Returns the gesture's token, or null if it is refused. */
  gesture(id: string, options?: GestureOptions): number | null;
  /** Fades a gesture out. Returns false if it is not playing. */
  cancel(token: number | null | undefined): boolean;
  /** Sets the base feeling, or with `holdMs` a temporary one. No name, or "neutral", clears it. */
  expr(name?: string | null, weight?: number, options?: { holdMs?: number }): boolean;
  /** Holds the gaze, in look units, until `holdMs` passes or `look(null)`. */
  look(x: number | null, y?: number, options?: { holdMs?: number }): void;
  /** Replaces the held stance. */
  hold(pose: Pose): void;
  /** Changes which parts life moves. Returns all four flags. */
  own(flags?: Partial<Ownership>): Ownership;
  /** Takes the loudness of the user's voice, within 0..1. */
  user(level: number, speaking: boolean): void;
  /** Takes a voice message. Returns false if it is refused. */
  voice(message: unknown): boolean;
  /** The page's speech hook. Returns whether life has the face. */
  speaking(on: boolean, options?: SpeakingOptions): boolean;
  /** Eases back to rest. A line that is still sounding goes on. */
  release(): void;
  /** Stands at rest until `wake`, but keeps following modes and voice messages. */
  sleep(): void;
  wake(): void;
  stop(): void;
  /** Whether anything still moves or is due. */
  active(): boolean;
  state(): LifeState;
}

export interface LifeCore extends LifeControls {
  step(t: number): LifeOutput;
}

const FIRST_TICK_MS = 1000 / 60;
/** After a longer gap between ticks the springs resume, instead of jumping. */
const MAX_TICK_MS = 100;

export function createCore(options: CoreOptions): LifeCore {
  return new Core(options);
}

class Core implements LifeCore {
  readonly #now: () => number;
  readonly #hasLids: boolean;
  readonly #random: Random;
  readonly #own: Ownership = { arms: false, blinks: false, body: true, head: true };
  readonly #mixer = new Mixer();
  readonly #listener = new Listener();
  readonly #gaze: Gaze;
  readonly #blinks: Blinks;
  readonly #gestures: GesturePlayer;
  readonly #voice: VoiceLayer;

  #status: "awake" | "asleep" | "stopped" = "awake";
  #mode: Mode = "rest";
  #baseFeeling: { name: Feeling; weight: number } | null = null;
  #timedFeeling: { name: Feeling; weight: 1; until: number } | null = null;
  #stance: Pose = {};
  /** Set by every change, and cleared by the tick that finds the springs settled. */
  #isMoving = false;
  #lastT: number | null = null;

  constructor({ seed, now, wall = now, envelope = { analyse }, lids = true }: CoreOptions) {
    const random = createRandom(seed);
    this.#now = now;
    this.#hasLids = lids;
    this.#random = random;
    this.#gaze = new Gaze(random);
    this.#blinks = new Blinks(random);
    this.#gestures = new GesturePlayer({
      now,
      ownsArms: () => this.#own.arms,
      feelUntil: (name, until) => (this.#timedFeeling = { name, weight: 1, until }),
    });
    this.#voice = new VoiceLayer({
      seed: normalSeed(seed),
      now,
      wall,
      envelope,
      random,
      own: this.#own,
      gestures: this.#gestures,
      blinks: this.#blinks,
      gaze: this.#gaze,
    });
  }

  mode(name: string): boolean {
    const mode = MODES.find((known) => known === name);
    if (!mode || mode === this.#mode) return mode !== undefined;
    const now = this.#now();
    this.#mode = mode;
    this.#isMoving = true;
    this.#blinks.resetClock(now);
    this.#gaze.enter(mode, now);
    if (mode === "attend" && this.#own.blinks) this.#blinks.request(now + BLINK.attendMs);
    if (mode === "listen") this.#listener.resetRun();
    return true;
  }

  gesture(id: string, options?: GestureOptions): number | null {
    return this.#status === "stopped" ? null : this.#gestures.start(id, options);
  }

  cancel(token: number | null | undefined): boolean {
    return this.#gestures.cancel(token);
  }

  expr(name?: string | null, weight = 1, { holdMs }: { holdMs?: number } = {}): boolean {
    if (!name || name === "neutral") {
      if (holdMs === undefined) this.#baseFeeling = null;
      else this.#timedFeeling = null;
    } else if (!isFeeling(name)) return false;
    else if (holdMs !== undefined && holdMs > 0)
      this.#timedFeeling = { name, weight: 1, until: this.#now() + holdMs };
    else this.#baseFeeling = { name, weight: clamp(finite(weight) ?? 0, 0, 1) };
    this.#isMoving = true;
    return true;
  }

  look(x: number | null, y?: number, { holdMs = 0 }: { holdMs?: number } = {}): void {
    const aimX = finite(x);
    const until = holdMs > 0 ? this.#now() + holdMs : Infinity;
    this.#gaze.look(aimX === undefined ? null : { x: aimX, y: finite(y) ?? 0, until });
    this.#isMoving = true;
  }

  hold(pose: Pose): void {
    const entries = Object.entries({ ...pose }).filter(([, value]) => Number.isFinite(value));
    this.#stance = Object.fromEntries(entries);
    this.#isMoving = true;
  }

  own(flags?: Partial<Ownership>): Ownership {
    for (const name of ["arms", "blinks", "body", "head"] as const) {
      const flag = flags?.[name];
      if (typeof flag !== "boolean" || flag === this.#own[name]) continue;
      this.#own[name] = flag;
      this.#isMoving = true;
    }
    return { ...this.#own };
  }

  user(level: number, speaking: boolean): void {
    this.#listener.hear(finite(level) ?? 0, speaking, this.#now());
    this.#isMoving = true;
  }

  voice(message: unknown): boolean {
    return this.#status !== "stopped" && this.#voice.take(message);
  }

  speaking(on: boolean, options?: SpeakingOptions): boolean {
    this.#voice.speaking(on, options);
    return true;
  }

  release(): void {
    this.mode("rest");
    this.#gestures.cancelAll();
    this.#baseFeeling = this.#timedFeeling = null;
    this.hold({});
    this.look(null);
    this.user(0, false);
  }

  sleep(): void {
    if (this.#status === "awake") this.#status = "asleep";
    this.#gestures.clear();
    this.#blinks.clear();
    this.#mixer.reset();
    this.#lastT = null;
  }

  wake(): void {
    if (this.#status !== "asleep") return;
    this.#status = "awake";
    this.#isMoving = true;
  }

  stop(): void {
    this.#status = "stopped";
    this.sleep();
  }

  active(): boolean {
    if (this.#status !== "awake") return false;
    const isDue = this.#own.blinks || this.#timedFeeling !== null || this.#gaze.isDue(this.#mode);
    return isDue || this.#isBusy();
  }

  state(): LifeState {
    return {
      mode: this.#mode,
      inert: false,
      voice: this.#status === "stopped" ? null : this.#voice.output,
      feeling: (this.#timedFeeling ?? this.#baseFeeling)?.name ?? null,
      gestures: this.#gestures.playing,
    };
  }

  step(t: number): LifeOutput {
    const isAwake = this.#status === "awake";
    const events = isAwake ? this.#advance(t) : [];
    const { parts, lids } = this.#mixer.pose();
    const active = this.active();
    this.#lastT = active ? t : null;
    return {
      parts,
      lids: this.#hasLids ? lids : { l: null, r: null },
      hz: this.#isBusy() ? 60 : 30,
      active,
      events,
      ownBlinks: isAwake && this.#own.blinks,
    };
  }

  #isBusy(): boolean {
    return (
      this.#isMoving || this.#gestures.isActive || this.#voice.isActive || this.#blinks.isActive
    );
  }

  #advance(t: number): LifeEvent[] {
    const dtMs = this.#lastT === null ? FIRST_TICK_MS : clamp(t - this.#lastT, 0, MAX_TICK_MS);
    const mixer = this.#mixer;
    this.#listener.follow(dtMs);
    const events = this.#schedule(t);
    this.#voice.step(t, dtMs, mixer);

    if (this.#timedFeeling && t >= this.#timedFeeling.until) this.#timedFeeling = null;
    const feeling = this.#timedFeeling ?? this.#baseFeeling;
    if (feeling) mixer.addGoals(FEELINGS[feeling.name], feeling.weight);
    mixer.addGoals(this.#stance);
    mixer.addGoals(MODE_POSES[this.#mode]);
    if (this.#mode === "listen") mixer.addGoals(HEARING_POSE, this.#listener.level);
    const aim = this.#gaze.aim(this.#mode, t);
    if (aim) for (const axis of ["x", "y"] as const) mixer.addGoals(GAZE_POSES[axis], aim[axis]);
    this.#gestures.step(t, mixer);

    const blinkSy = this.#blinks.step(t);
    this.#isMoving = mixer.mix(dtMs, this.#own, this.#own.blinks ? blinkSy : 1);
    return events;
  }

  /** Runs what is due, in the order in which it draws random numbers. */
  #schedule(t: number): LifeEvent[] {
    this.#gaze.scheduleSaccade(this.#mode, t);
    if (this.#mode === "listen" && this.#listener.takeNod(t)) {
      const nod = this.#random() < LISTEN.doubleP ? "double-nod" : "nod-small";
      this.#gestures.start(nod, { noFeel: true });
    }
    this.#gaze.scheduleGlance(this.#mode, t);
    const events = this.#gaze.scheduleThink(t);
    // During speech, Moxel blinks in the pauses instead.
    if (this.#own.blinks && !this.#voice.isSounding) this.#blinks.schedule(t);
    return events;
  }
}

function isFeeling(name: string): name is Feeling {
  return Object.hasOwn(FEELINGS, name);
}

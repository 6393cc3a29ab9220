/**
 * NAME     state: everything that one live character remembers between steps
 * PURPOSE  The step and its layers work on this one record.
 * SCOPE    Types only. Times are seconds, lengths rig units.
 */
import type { ChannelName, Pose } from "./channels.ts";
import type { GaitTables } from "./gait.ts";
import type { Spring } from "./springs.ts";
import type { VoiceLevel } from "./target.ts";
import type {
  Anchor,
  Clip,
  EffectKind,
  Gesture,
  Personality,
  SymbolKind,
  Triple,
} from "./types.ts";

export interface FloorPoint {
  x: number;
  z: number;
}

export interface Vector extends FloorPoint {
  y: number;
}

export interface Effect {
  kind: EffectKind | "land" | "step";
  at: Anchor | "footL" | "footR" | Triple;
  power: number;
  dur?: number;
  n?: number;
}

export interface ShownSymbol {
  sym: SymbolKind;
  at: Anchor;
  /** How far through its time on screen, 0 to 1. */
  u: number;
  dur: number;
  side: number;
  n: number;
}

/** The owner moves `hand` while the pointer drags, and clears `held` to let go. */
export interface Lift {
  t: number;
  held: boolean;
  hand: Vector;
  /** The point between the feet. */
  pos: Vector;
  prev: Vector;
  lastV: Vector;
  vel: Vector;
  /** The dangling swing, in radians. */
  pend: { x: number; z: number; vx: number; vz: number };
  /** Seconds since landing; negative until then. */
  landT: number;
  impact: number;
}

/** The last step's place and angles (yaw in radians, the others in degrees), with their speeds. */
export type Motion = Record<
  "x" | "y" | "z" | "yaw" | "pitch" | "roll" | "vx" | "vy" | "vz" | "vp" | "vr",
  number
>;

export interface LiveMoxel {
  pers: Personality;
  clip: Clip | null;
  tab: GaitTables | null;
  /** Clip time. */
  tau: number;
  /** Time since creation; blinks, glances and habits run on it. */
  life: number;
  loop: boolean;
  ended: boolean;
  /** The mark that a regroup returns to. */
  home: FloorPoint;
  /** Where the clip's own root offsets and travel are measured from. */
  base: FloorPoint & { yaw: number };
  phaseOff: number;
  spring: Record<ChannelName, Spring>;
  /** Time since the last blend began; the owner sets it to 0 to blend over a seek. */
  blendT: number;
  blendHL: number;
  world: Vector & { yaw: number };
  /** Follow-through: head pitch, head roll, ear nubs, and the sink of a landing. */
  sec: Record<"hp" | "hr" | "nub" | "dip", Spring>;
  prev: Motion | null;
  prevRawY: number;
  prevRawVy: number;
  prevStep: number;
  rng: () => number;
  blink: { t0: number; next: number; queue: number[]; slow: number };
  gaze: { t0: number; dur: number; ex: number; ey: number; next: number; pair: 0 | 1 };
  habit: { g: Gesture | null; t0: number; next: number; w: number };
  /** The effects fired in the last step. */
  fx: Effect[];
  symbols: ShownSymbol[];
  pose: Pose;
  target: Pose;
  regroup: (FloorPoint & { vx: number; vz: number; t: number; ph: number }) | null;
  phys: Lift | null;
  /** Set when a drop has finished; the owner clears it. */
  dropped: boolean;
  /** The owner's layer on top of the clip. */
  mix: { voice: VoiceLevel | null; add: Partial<Pose>; lookHeld: boolean };
}

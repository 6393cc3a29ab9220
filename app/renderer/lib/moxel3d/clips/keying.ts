/**
 * NAME     keying: builds the keys of a clip from a few poses
 * PURPOSE  A clip is written as poses in time; the overlap between eyes, head and arms follows.
 * SCOPE    Exports family, which turns scripts into clips, and helpers for oscillations.
 * NOTES    A stance is a whole pose: what it leaves out is at rest.
 */
import { deepFreeze } from "../../common/deep-freeze.ts";
import { CHANNEL_NAMES, type ChannelName, CHANNELS, type Pose } from "../rig/channels.ts";
import { clamp } from "../rig/maths.ts";
import { isList } from "../rig/sampling.ts";
import type {
  ChannelKeys,
  ChannelSpec,
  Clip,
  Key,
  Keys,
  Layers,
  Oscillation,
} from "../rig/types.ts";
import { SHORT_CLIP_IDS, type ShortClipId, type ShortFamily } from "./ids.ts";

type Pair = readonly [number, number];
type Turn = readonly [x: number, y: number, z: number];

export interface Face {
  readonly sx?: number;
  readonly sy?: number;
  readonly lidT?: number;
  readonly lidB?: number;
  /** Positive droops the outer ends (sad), negative the inner ends (stern). Needs some `lidT`. */
  readonly lidA?: number;
}

export interface Leg {
  readonly lift?: number;
  readonly stride?: number;
  /** Toward the viewer's right on either leg. */
  readonly side?: number;
  /** Positive points the toes down. */
  readonly tilt?: number;
}

/** Directions are the viewer's: positive x, yaw and look go right; positive roll tips left. */
export interface Stance {
  /** What the stance leaves out stays as in the beat before. */
  readonly keep?: boolean;
  readonly x?: number;
  readonly y?: number;
  readonly z?: number;
  readonly yaw?: number;
  readonly flip?: number;
  readonly bank?: number;
  readonly hang?: Pair;
  /** Forward. */
  readonly lean?: number;
  readonly roll?: number;
  /** Negative sinks. */
  readonly crouch?: number;
  readonly head?: readonly [yaw: number, pitch: number, roll: number];
  readonly look?: Pair;
  readonly face?: Face;
  readonly arms?: readonly [swing: number, raise: number];
  readonly armL?: readonly [swing: number, raise: number];
  readonly armR?: readonly [swing: number, raise: number];
  readonly legL?: Leg;
  readonly legR?: Leg;
  readonly nubs?: number;
  readonly propL?: Turn;
  readonly propR?: Turn;
  readonly speed?: number;
}

export const HOLD: Stance = { keep: true };

/** The ease shapes the way into the stance. */
export type Beat = readonly [time: number, stance: Stance, ease?: Key[2]];

export type Oscillations = Readonly<
  Partial<Record<ChannelName, Oscillation | readonly Oscillation[]>>
>;

export interface Script extends Pick<
  Clip,
  "name" | "note" | "cycle" | "props" | "items" | "events" | "slots" | "drive" | "voice"
> {
  /** The first stands at 0 and the last ends the clip. */
  readonly beats: readonly Beat[];
  readonly osc?: Oscillations;
  /** Channels that the beats do not shape. */
  readonly keys?: ChannelKeys;
  readonly layers?: Layers;
}

export type Scripts<Family extends ShortFamily> = Readonly<
  Partial<Record<ShortClipId<Family>, Script>>
>;

/** The layers of most clips in which the eyes belong to the action. */
export const MOVING: Layers = { breath: true, blink: true };
/** With the gait layer, turning on the spot shuffles the feet. */
export const WALKING: Layers = { ...MOVING, gait: true };

/** Seconds after the beat. The eyes lead; the arms and the ears follow the body. */
const LAG_S: readonly (readonly [prefix: string, seconds: number])[] = [
  ["eyes.", -0.07],
  ["head.", -0.02],
  ["arm", 0.05],
  ["prop", 0.05],
  ["nub.", 0.08],
];

/** Turns the scripts of a family into its clips, in the order of its ids. */
export function family<Family extends ShortFamily>(
  category: Family,
  layers: Layers,
  scripts: Readonly<Record<ShortClipId<Family>, Script>>,
): readonly Clip[] {
  const ids: readonly ShortClipId<Family>[] = SHORT_CLIP_IDS[category];
  return deepFreeze(
    ids.map((id): Clip => {
      const { beats, osc = {}, keys = {}, ...script }: Script = scripts[id];
      return {
        layers,
        ...script,
        id,
        category,
        duration: beats.at(-1)?.[0] ?? 0,
        loop: script.cycle !== undefined,
        keys: withOscillations({ ...keysOf(beats, script.cycle), ...keys }, osc),
      };
    }),
  );
}

/** An amplitude that fades in and out. */
export function during(amp: number, from: number, to: number, fade = 0.15): Keys {
  return [
    [from, 0],
    [from + fade, amp],
    [to - fade, amp],
    [to, 0],
  ];
}

interface Stepping {
  readonly from: number;
  readonly to: number;
  /** Steps of both feet together, starting with the L foot. */
  readonly steps: number;
  readonly lift?: number;
  readonly stride?: number;
  readonly tilt?: number;
}

/** Keys the legs of clips that step without the gait layer. The feet rest between the stretches. */
export function stepping(...stretches: readonly Stepping[]): ChannelKeys {
  const keys: Partial<Record<ChannelName, Key[]>> = {};
  const add = (name: ChannelName, ...added: Key[]) => (keys[name] ??= [[0, 0]]).push(...added);
  for (const { from, to, steps, lift = 0.06, stride = 0.07, tilt = 12 } of stretches) {
    const each = (to - from) / steps;
    for (const [side, first] of [
      ["L", 0],
      ["R", 1],
    ] as const) {
      add(`leg${side}.lift`, [from, 0]);
      add(`leg${side}.tilt`, [from, 0]);
      add(`leg${side}.stride`, [from, 0]);
      for (let i = first; i < steps; i += 2) {
        const t = from + i * each;
        const isLast = i + 2 >= steps;
        if (i > 0) {
          add(`leg${side}.lift`, [t, 0]);
          add(`leg${side}.tilt`, [t, 0]);
          add(`leg${side}.stride`, [t, -stride, "sine"]);
        }
        add(`leg${side}.lift`, [t + each * 0.5, lift], [t + each, 0]);
        add(`leg${side}.tilt`, [t + each * 0.35, tilt], [t + each, 0]);
        add(`leg${side}.stride`, [t + each, isLast ? 0 : stride, "linear"]);
      }
    }
  }
  return keys;
}

export function keysOf(beats: readonly Beat[], cycle?: Clip["cycle"]): ChannelKeys {
  const poses = stancesOf(beats).map(channelsOf);
  const names = new Set(poses.flatMap((pose) => Object.keys(pose) as ChannelName[]));
  const anchored = new Set([0, beats.at(-1)?.[0], ...(cycle ?? [])]);
  const keys: Partial<Record<ChannelName, Keys>> = {};
  for (const name of names) {
    const lag = LAG_S.find(([prefix]) => name.startsWith(prefix))?.[1] ?? 0;
    const values = poses.map((pose) => pose[name] ?? CHANNELS[name].def);
    keys[name] = beats.map(([time], i): Key => {
      const before = beats[i - 1]?.[0] ?? time;
      const after = beats[i + 1]?.[0] ?? time;
      const shift = anchored.has(time) ? 0 : clamp(lag, (before - time) / 2, (after - time) / 2);
      const value = values[i] ?? 0;
      const ease = withinLimits(name, value, values[i + 1] ?? value, beats[i + 1]?.[2]);
      return ease ? [time + shift, value, ease] : [time + shift, value];
    });
  }
  return keys;
}

/** Drops an overshoot that would pass the limit of the channel. */
function withinLimits(name: ChannelName, from: number, to: number, ease: Key[2]): Key[2] {
  if (ease !== "outBack") return ease;
  const peak = to + 0.11 * (to - from);
  return peak < CHANNELS[name].min || peak > CHANNELS[name].max ? "out" : ease;
}

function stancesOf(beats: readonly Beat[]): Stance[] {
  let before: Stance = {};
  return beats.map(([, stance]) => (before = stance.keep ? { ...before, ...stance } : stance));
}

function channelsOf(stance: Stance): Partial<Pose> {
  const pose: Partial<Pose> = {};
  const set = (name: ChannelName, value: number | undefined) => {
    if (value !== undefined) pose[name] = value;
  };
  set("root.x", stance.x);
  set("root.y", stance.y);
  set("root.z", stance.z);
  set("root.yaw", stance.yaw);
  set("root.flip", stance.flip);
  set("root.bank", stance.bank);
  set("hang.pitch", stance.hang?.[0]);
  set("hang.roll", stance.hang?.[1]);
  set("body.pitch", stance.lean);
  set("body.roll", stance.roll);
  set("trunk.crouch", stance.crouch);
  set("head.yaw", stance.head?.[0]);
  set("head.pitch", stance.head?.[1]);
  set("head.roll", stance.head?.[2]);
  set("eyes.x", stance.look?.[0]);
  set("eyes.y", stance.look?.[1]);
  set("eyes.sx", stance.face?.sx);
  set("eyes.sy", stance.face?.sy);
  set("eyes.lidT", stance.face?.lidT);
  set("eyes.lidB", stance.face?.lidB);
  set("eyes.lidA", stance.face?.lidA);
  set("nub.y", stance.nubs);
  set("gait.speed", stance.speed);
  for (const side of ["L", "R"] as const) {
    const arm = stance[`arm${side}`] ?? stance.arms;
    set(`arm${side}.swing`, arm?.[0]);
    set(`arm${side}.raise`, arm?.[1]);
    const leg = stance[`leg${side}`];
    set(`leg${side}.lift`, leg?.lift);
    set(`leg${side}.stride`, leg?.stride);
    set(`leg${side}.strideX`, leg?.side);
    set(`leg${side}.tilt`, leg?.tilt);
    const turn = stance[`prop${side}`];
    set(`prop${side}.rx`, turn?.[0]);
    set(`prop${side}.ry`, turn?.[1]);
    set(`prop${side}.rz`, turn?.[2]);
  }
  return pose;
}

export function withOscillations(keys: ChannelKeys, oscillations: Oscillations): ChannelKeys {
  const merged: Partial<Record<ChannelName, ChannelSpec>> = { ...keys };
  for (const name of CHANNEL_NAMES) {
    const osc = oscillations[name];
    const spec = keys[name];
    if (osc) merged[name] = isList(spec) ? { keys: spec, osc } : { ...spec, osc };
  }
  return merged;
}

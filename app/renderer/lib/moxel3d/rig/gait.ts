/**
 * NAME     gait: steps, bob, sway and travel from a clip's gait channels
 * PURPOSE  A clip keys only a speed; the walk follows from it and from the personality.
 * SCOPE    The per-clip tables and the gait layer.
 * NOTES    Phase and travel are integrated once into tables, so any clip time can be read directly.
 */
import { type ChannelName, CHANNELS, type Pose } from "./channels.ts";
import { type SolvedDrive, solveDrive } from "./drive.ts";
import { clamp, D2R, lerp, smoothstep, TURN } from "./maths.ts";
import { sampleChannel } from "./sampling.ts";
import type { Clip, Personality } from "./types.ts";

type Column = "phase" | "gx" | "gz" | "acc" | "yawRate";

/** The columns are empty, and read as 0, for a clip that neither steps nor travels. */
export interface GaitTables extends Readonly<Record<Column, Float64Array>> {
  readonly dt: number;
  readonly n: number;
  readonly T: number;
  readonly drive: SolvedDrive | null;
}

const TABLE_STEP_S = 1 / 240;
const SIDE_STEP = 0.045;

const LEGS = [
  {
    lift: "legL.lift",
    stride: "legL.stride",
    strideX: "legL.strideX",
    tilt: "legL.tilt",
    offset: 0,
    outward: -1,
  },
  {
    lift: "legR.lift",
    stride: "legR.stride",
    strideX: "legR.strideX",
    tilt: "legR.tilt",
    offset: Math.PI,
    outward: 1,
  },
] as const;

const _tables = new WeakMap<Clip, WeakMap<Personality, Omit<GaitTables, "drive">>>();

export function buildTables(clip: Clip, pers: Personality): GaitTables {
  const known = _tables.get(clip) ?? new WeakMap<Personality, Omit<GaitTables, "drive">>();
  const tables = known.get(pers) ?? tabulate(clip, pers);
  _tables.set(clip, known.set(pers, tables));
  // The drive is not cached: the pointing code may be handed in after a clip first played.
  return { ...tables, drive: solveDrive(clip.drive) };
}

/** Reads a column at a clip time, interpolating between samples. */
export function tabAt(tables: GaitTables, column: Column, t: number): number {
  const values = tables[column];
  if (values.length === 0) return 0;
  const position = clamp(t / tables.dt, 0, values.length - 1);
  const index = Math.floor(position);
  const before = values[index] ?? 0;
  return lerp(before, values[index + 1] ?? before, position - index);
}

/** Half the length of a stride at a forward speed. */
function strideAmp(speed: number): number {
  return lerp(0.06, 0.13, smoothstep(0.1, 2.2, Math.abs(speed)));
}

/** The share of the speed that the feet carry. Legs this short would blur if they carried a run. */
function slipOf(speed: number): number {
  return lerp(1, 0.6, smoothstep(0.4, 2, Math.abs(speed)));
}

/** Gait cycles per second. */
export function gaitRate(
  v: number,
  u: number,
  yawRate: number,
  plant: number,
  strideFactor: number,
  pers: Personality,
): number {
  const { stride } = pers.gait;
  const reach = Math.max(0.02, strideAmp(v) * stride * strideFactor);
  const forward = (Math.abs(v) * slipOf(v)) / (4 * reach);
  const sideways = Math.abs(u) / (4 * SIDE_STEP * stride);
  const turning =
    Math.min(1.8, Math.abs(yawRate) / 150) * (1 - smoothstep(0.02, 0.22, Math.abs(v)));
  return Math.min(4.4, forward + sideways + turning) * (1 - plant);
}

export function applyGait(
  pose: Pose,
  { gait }: Personality,
  tables: GaitTables,
  t: number,
  phaseOff: number,
): void {
  const v = pose["gait.speed"];
  const u = pose["gait.side"];
  const phase = tabAt(tables, "phase", t) + phaseOff;
  const walking = smoothstep(0.02, 0.22, Math.abs(v));
  const sidling = smoothstep(0.02, 0.2, Math.abs(u));
  const turning =
    smoothstep(12, 80, Math.abs(tabAt(tables, "yawRate", t))) * (1 - walking) * (1 - sidling);
  const run = smoothstep(1, 1.8, Math.abs(v));
  const sprint = smoothstep(2.2, 3, Math.abs(v));
  const live = 1 - pose["gait.plant"];
  const ahead = v < 0 ? -1 : 1;
  const across = u < 0 ? -1 : 1;
  const reach = strideAmp(v) * gait.stride * pose["gait.stride"] * ahead;
  const height = lerp(0.034, 0.058, run) * gait.lift * pose["gait.lift"];

  for (const leg of LEGS) {
    const ph = phase + leg.offset;
    const swing = Math.max(0, Math.sin(ph));
    const sideSwing = Math.max(0, across * Math.sin(ph));
    pose[leg.lift] +=
      (height * swing ** 1.15 * walking +
        gait.lift * (0.03 * sideSwing * sidling + 0.024 * swing * turning)) *
      live;
    pose[leg.stride] -= reach * Math.cos(ph) * walking * live;
    pose[leg.strideX] +=
      leg.outward * SIDE_STEP * gait.stride * (1 + Math.cos(phase)) * sidling * live;
    if (swing > 0)
      pose[leg.tilt] += (lerp(16, 11, run) * walking + 6 * turning) * Math.sin(2 * ph) * live;
  }

  const bob =
    lerp(0.012, 0.028, run) * gait.bob * pose["gait.bob"] * walking +
    0.009 * sidling +
    0.005 * turning;
  pose["trunk.crouch"] += bob * Math.abs(Math.sin(phase)) * live - 0.01 * run * walking;
  pose["body.roll"] +=
    lerp(3, 2, run) * gait.sway * Math.sin(phase) * walking * live - across * 4 * sidling;
  pose["body.pitch"] +=
    (lerp(2.5, 11, run) + 8 * sprint) * gait.lean * walking * (v < 0 ? -0.6 : 1);
  pose["body.pitch"] += clamp(tabAt(tables, "acc", t) * 2.4 * gait.lean, -8, 10);

  const arms = (lerp(20, 42, run) + 16 * sprint) * gait.arms * pose["gait.arms"] * walking * live;
  pose["armL.swing"] += arms * Math.cos(phase) * ahead;
  pose["armR.swing"] -= arms * Math.cos(phase) * ahead;
  const raise = 10 * (run + sprint) * walking + 9 * sidling + 5 * turning;
  pose["armL.raise"] += raise;
  pose["armR.raise"] += raise;
}

function tabulate(clip: Clip, pers: Personality): Omit<GaitTables, "drive"> {
  const dt = TABLE_STEP_S;
  const T = clip.duration;
  const moves = clip.layers.gait || clip.keys["gait.speed"] || clip.keys["gait.side"];
  const n = moves ? Math.ceil(T / dt) + 2 : 0;
  const column = () => new Float64Array(n);
  const tables = {
    dt,
    n,
    T,
    phase: column(),
    gx: column(),
    gz: column(),
    acc: column(),
    yawRate: column(),
  };
  const read = (name: ChannelName, t: number) =>
    sampleChannel(clip.keys[name], clamp(t, 0, T), CHANNELS[name].def);
  let phase = 0;
  let x = 0;
  let z = 0;
  for (let i = 0; i < n; i++) {
    const t = Math.min(T, i * dt);
    const v = read("gait.speed", t);
    const u = read("gait.side", t);
    const yaw = read("root.yaw", t) * D2R;
    const yawRate = (read("root.yaw", t + 0.02) - read("root.yaw", t - 0.02)) / 0.04;
    tables.phase[i] = phase;
    tables.gx[i] = x;
    tables.gz[i] = z;
    tables.acc[i] = (read("gait.speed", t + 0.06) - read("gait.speed", t - 0.06)) / 0.12;
    tables.yawRate[i] = yawRate;
    x += (Math.sin(yaw) * v + Math.cos(yaw) * u) * dt;
    z += (Math.cos(yaw) * v - Math.sin(yaw) * u) * dt;
    phase +=
      TURN * gaitRate(v, u, yawRate, read("gait.plant", t), read("gait.stride", t), pers) * dt;
  }
  return tables;
}

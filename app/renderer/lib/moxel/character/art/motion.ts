/**
 * NAME     motion: compiles an activity's tracks into CSS animations
 * PURPOSE  A choreography is written in seconds beside its props, and its still pose follows from it.
 * SCOPE    Exports motionCss and shorthands for common tracks. Pure.
 * NOTES    A track is a list of keys: "0 r-4; 1.2,3 y2 r6; 4..6/0.5 sy0.9". A key starts with its
 *          times in seconds (a list, or from..to/step). A field that a key omits is at rest, and the
 *          track closes on its first key. "every 0.8 from 0.2 linear:" in front gives it a period of
 *          its own, a head start and a constant speed; each is optional.
 *
 *          Fields: x, y, r (degrees), s, sx, sy, o (opacity). An arm takes a (degrees outward; below
 *          zero is across the chest) and t (the tilt of what it holds, which otherwise stays upright).
 */
import { fixed } from "./shapes.ts";

/** By target: a part of the rig (see RIG_TARGETS) or the name of a prop's `part`. */
export type Tracks = Readonly<Record<string, string>>;

export interface Motion {
  /** Seconds. */
  loop: number;
  /** The moment that stands for the whole activity under reduced motion. */
  still: number;
  tracks: Tracks;
}

const AT_REST = { x: 0, y: 0, r: 0, sx: 1, sy: 1, o: 1, a: 0, t: 0 };
type Pose = typeof AT_REST;
type Field = keyof Pose;
const FIELDS: readonly Field[] = ["x", "y", "r", "sx", "sy", "o", "a", "t"];

interface Track {
  period: number;
  headStart: number;
  isLinear: boolean;
  /** Sorted, from 0 to the period. */
  keys: { at: number; pose: Pose }[];
}

/** A class that a track moves, and that node's share of the track's pose. */
type Binding = readonly [className: string, poseOf: (pose: Pose) => Pose];

const whole = (pose: Pose) => pose;
const mirrored = (pose: Pose) => ({ ...pose, x: -pose.x, r: -pose.r });
/** A closing eye narrows and a wide one barely widens, or the pair would merge into a mouth. */
const lid = (pose: Pose) => ({
  ...pose,
  sx: Math.min(1.03, 0.66 + 0.34 * pose.sy),
  sy: Math.max(0.18, pose.sy),
});
const arm = (side: "l" | "r", outward: number): Binding[] => [
  [`moxel-arm-${side}`, (pose) => ({ ...pose, r: outward * pose.a })],
  [`moxel-hand-${side}`, ({ a, t }) => ({ ...AT_REST, r: t - outward * a })],
];
/** The shadow follows the body sideways, and shrinks as it leaves the floor. */
const shadow = ({ x, y }: Pose) => ({ ...AT_REST, x, sx: Math.max(0.5, 1 + Math.min(0, y) / 45) });

const RIG_TARGETS = new Map<string, Binding[]>([
  [
    "rig",
    [
      ["moxel-rig", whole],
      ["moxel-shadow", shadow],
    ],
  ],
  ["trunk", [["moxel-trunk", whole]]],
  ["head", [["moxel-head", whole]]],
  ["eyes", [["moxel-eyes", whole]]],
  [
    "lids",
    [
      ["moxel-eye-l", lid],
      ["moxel-eye-r", lid],
    ],
  ],
  ["eyeL", [["moxel-eye-l", lid]]],
  ["eyeR", [["moxel-eye-r", lid]]],
  ["armL", arm("l", 1)],
  ["armR", arm("r", -1)],
  ["arms", [...arm("l", 1), ...arm("r", -1)]],
  ["legL", [["moxel-leg-l", whole]]],
  ["legR", [["moxel-leg-r", whole]]],
  [
    "legs",
    [
      ["moxel-leg-l", whole],
      ["moxel-leg-r", mirrored],
    ],
  ],
]);

/** The rules that play a motion inside a box of class `mw-m-<name>`. Throws on a malformed track. */
export function motionCss(name: string, { loop, still, tracks }: Motion): string {
  const moving: string[] = [];
  const stills: string[] = [];
  for (const [target, text] of Object.entries(tracks)) {
    const track = parseTrack(text, loop);
    for (const [className, poseOf] of bindingsOf(target)) {
      const selector = `.mw-m-${name} .${className}`;
      const fades = track.keys.some(({ pose }) => poseOf(pose).o !== 1);
      const styleOf = (pose: Pose) => declarations(poseOf(pose), fades);
      stills.push(`${selector}{${styleOf(poseAt(track, still))}}`);
      if (new Set(track.keys.map(({ pose }) => styleOf(pose))).size === 1) continue;
      const id = `mw-${name}-${className}`;
      const frames = track.keys.map(
        ({ at, pose }) => `${fixed((100 * at) / track.period)}%{${styleOf(pose)}}`,
      );
      const timing = `${track.period}s ${track.isLinear ? "linear" : "ease-in-out"} ${-track.headStart}s`;
      moving.push(
        `@keyframes ${id}{${frames.join("")}}${selector}{animation:${id} ${timing} infinite}`,
      );
    }
  }
  return `${stills.join("\n")}\n@media (prefers-reduced-motion: no-preference){${moving.join("\n")}}`;
}

/** The classes of the nodes that a track moves. */
export function classesMovedBy(target: string): string[] {
  return bindingsOf(target).map(([className]) => className);
}

/** To and fro between two poses. */
export function swing(period: number, from: string, to: string): string {
  return `every ${period}: 0 ${from}; ${period / 2} ${to}`;
}

export function spin(period: number): string {
  return `every ${period} linear: 0; ${period} r360`;
}

/** Fades in, travels by (x, y) and fades out. */
export function drift(period: number, x: number, y: number, headStart = 0): string {
  const key = (share: number, opacity: number) =>
    `${fixed(period * share)} x${fixed(x * share)} y${fixed(y * share)} o${opacity}`;
  return `every ${period} from ${headStart} linear: ${[key(0, 0), key(0.2, 1), key(0.75, 1), key(1, 0)].join("; ")}`;
}

/** Pops in at one time and fades at another. */
export function popIn(from: number, to: number): string {
  return `0,${from} s0.3 o0; ${fixed(from + 0.2)} s1.12; ${fixed(from + 0.35)},${to}; ${fixed(to + 0.25)} o0`;
}

function bindingsOf(target: string): Binding[] {
  return RIG_TARGETS.get(target) ?? [[`mw-${target}`, whole]];
}

function parseTrack(text: string, loop: number): Track {
  const [head = "", body = ""] = text.includes(":") ? text.split(":") : ["", text];
  const period = Number(/every ([\d.]+)/.exec(head)?.[1] ?? loop);
  const poses = new Map<number, Pose>([[0, AT_REST]]);
  for (const key of body.split(";")) {
    const [times = "", ...fields] = key.trim().split(/\s+/);
    const pose = parsePose(fields);
    for (const at of times.split(",").flatMap(parseTimes)) {
      if (!(at >= 0 && at <= period)) throw new Error(`A key lies outside its track: "${key}"`);
      poses.set(at, pose);
    }
  }
  if (!poses.has(period)) poses.set(period, poses.get(0) ?? AT_REST);
  return {
    period,
    headStart: Number(/from ([\d.]+)/.exec(head)?.[1] ?? 0),
    isLinear: head.includes("linear"),
    keys: [...poses].map(([at, pose]) => ({ at, pose })).sort((a, b) => a.at - b.at),
  };
}

function parseTimes(text: string): number[] {
  const [from = NaN, to = from, step = 1] = text.split(/\.\.|\//).map(Number);
  if (Number.isNaN(from + to + step)) return [NaN];
  const count = Math.floor((to - from) / step + 1e-6) + 1;
  return Array.from({ length: count }, (_, i) => Number((from + i * step).toFixed(3)));
}

function parsePose(fields: string[]): Pose {
  const pose = { ...AT_REST };
  for (const text of fields) {
    const [, name, value] = /^([a-z]+)(-?[\d.]+)$/.exec(text) ?? [];
    const targets = FIELDS.filter((field) =>
      name === "s" ? field.startsWith("s") : field === name,
    );
    if (targets.length === 0) throw new Error(`Unknown field in a track: "${text}"`);
    for (const field of targets) pose[field] = Number(value);
  }
  return pose;
}

function poseAt({ keys, period, headStart }: Track, seconds: number): Pose {
  const at = (seconds + headStart) % period;
  const [from, to] = [keys.findLast((key) => key.at <= at), keys.find((key) => key.at > at)];
  if (!from || !to) return AT_REST;
  const share = (at - from.at) / (to.at - from.at);
  const pose = { ...from.pose };
  for (const field of FIELDS) pose[field] += (to.pose[field] - pose[field]) * share;
  return pose;
}

function declarations({ x, y, r, sx, sy, o }: Pose, fades: boolean): string {
  const scale = `scale(${sx.toFixed(3)},${sy.toFixed(3)})`;
  const transform = `transform:translate(${fixed(x)}px,${fixed(y)}px) rotate(${fixed(r)}deg) ${scale}`;
  return fades ? `${transform};opacity:${fixed(o)}` : transform;
}

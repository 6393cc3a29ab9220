/**
 * NAME     flights: where the moving office props are, worked out from the office clips
 * PURPOSE  The ball meets the bat and the coffee meets the cup because both follow the clips' keys.
 * SCOPE    Exports the tables, read and phaseOf. Each table is made when its prop is first built.
 * NOTES    Places are in the frame of the palm that holds the prop.
 */
import type { Matrix4, Vector3 } from "three";
import { office } from "../../clips/office.ts";
import { palmFrame, type Side, transform } from "../../clips/reach.ts";
import { clamp, lerp } from "../../rig/maths.ts";
import { invertRigid } from "../../rig/nodes.ts";
import type { ChannelKeys, Range, Triple } from "../../rig/types.ts";
import type { Kit } from "../kit.ts";

/** Rows of `w` numbers, `dt` seconds apart. */
export interface Baked {
  readonly t0: number;
  readonly dt: number;
  readonly n: number;
  readonly w: number;
  readonly d: Float64Array;
}

type MovingClip = "pingpong" | "coffeepour" | "carry" | "plane" | "juggle" | "mist";

const ROW_S = 1 / 60;

/** The part of an office clip that repeats. */
export function cycleOf(id: MovingClip): Range {
  const clip = office.find((one) => one.id === id);
  return clip?.cycle ?? [0, clip?.duration ?? 1];
}

/** 0 at the start of the clip's loop, 1 at its end, below 0 before it. */
export function phaseOf(id: MovingClip, t: number): number {
  const [start, end] = cycleOf(id);
  return (t - start) / (end - start);
}

/** Fills `out` with the row at a clip time, held to the ends of the table. */
export function read({ t0, dt, n, w, d }: Baked, t: number, out: number[]): number[] {
  const row = clamp((t - t0) / dt, 0, n - 1);
  const i = Math.min(Math.floor(row), n - 2);
  for (let j = 0; j < w; j++) out[j] = lerp(d[i * w + j] ?? 0, d[(i + 1) * w + j] ?? 0, row - i);
  return out;
}

function keysOf(id: MovingClip): ChannelKeys {
  return office.find((one) => one.id === id)?.keys ?? {};
}

function bake([from, to]: Range, rowAt: (t: number) => readonly number[]): Baked {
  const n = Math.max(2, Math.ceil((to - from) / ROW_S) + 1);
  const dt = (to - from) / (n - 1);
  const rows = Array.from({ length: n }, (_, i) => rowAt(from + i * dt));
  return { t0: from, dt, n, w: rows[0]?.length ?? 0, d: Float64Array.from(rows.flat()) };
}

/** Turns a place on the floor's frame into one in the R palm's frame at that time. */
function inPalm(keys: ChannelKeys, t: number, place: Triple): Triple {
  return transform(invertRigid(palmFrame(keys, "R", t)), place);
}

function between(a: Triple, b: Triple, s: number, rise = 0, ahead = 0): Triple {
  const arc = 4 * s * (1 - s);
  return [lerp(a[0], b[0], s), lerp(a[1], b[1], s) + rise * arc, lerp(a[2], b[2], s) + ahead * arc];
}

/** When the bat meets the ball, and with which face. */
const HITS = [
  { t: 1.15, at: [-0.031, -0.13, 0.035] },
  { t: 2.35, at: [0.031, -0.13, 0.035] },
] as const;
const BETWEEN_HITS_S = 1.2;
/** Where the other player hits it back, and where it bounces on the way. */
const OPPONENT: Triple = [-0.84, 0.5, 0.7];
const BOUNCE_Y = 0.3;

export function pingpong(): Baked {
  const keys = keysOf("pingpong");
  const [forehand, backhand] = HITS.map(({ t, at }) => transform(palmFrame(keys, "R", t), at));
  const half = BETWEEN_HITS_S / 2;
  return bake(cycleOf("pingpong"), (t) => {
    const [first, second] = HITS;
    const isAfterFirst = t >= first.t && t < second.t;
    const [from, to] = isAfterFirst ? [forehand, backhand] : [backhand, forehand];
    const since = isAfterFirst ? t - first.t : t >= second.t ? t - second.t : t - second.t + 2.4;
    if (!from || !to) return [0, 0, 0];
    return inPalm(
      keys,
      t,
      since < half
        ? bouncing(from, OPPONENT, since / half, 0.6)
        : bouncing(OPPONENT, to, since / half - 1, 0.4),
    );
  });
}

/** Two arcs with a bounce after the share `at` of the way. */
function bouncing(from: Triple, to: Triple, s: number, at: number): Triple {
  const [x, , z] = between(from, to, at);
  const bounce: Triple = [x, BOUNCE_Y, z];
  return s < at
    ? between(from, bounce, s / at, 0.06)
    : between(bounce, to, (s - at) / (1 - at), 0.06);
}

/** From the spout, over a bend, into the cup: the control points of the stream. */
export function pour(): readonly [Triple, Triple, Triple] {
  const keys = keysOf("coffeepour");
  const t = lerp(...cycleOf("coffeepour"), 0.42);
  const spout: Triple = [-0.297, 0.1, 0.07];
  const from = transform(palmFrame(keys, "R", t), spout);
  // The cup is built for the R hand and mirrored.
  const to = transform(palmFrame(keys, "L", t), [0.11, 0.028, 0.1]);
  return [spout, inPalm(keys, t, [to[0], from[1], to[2]]), inPalm(keys, t, to)];
}

/** The middle of the parcel, between the hands and clear of the chest. */
export function parcel(): Triple {
  const [start] = cycleOf("carry");
  const palm = transform(palmFrame(keysOf("carry"), "R", start), [0, 0, 0]);
  return inPalm(keysOf("carry"), start, [0, palm[1], palm[2] + 0.08]);
}

/** The shares of the loop between which the plane flies. */
const FLIGHT = [0.44, 0.8] as const;

/** Rows of a place and a quaternion: where the plane sits in the hand, and its flight. */
export function plane({ T }: Kit): { hand: readonly number[]; fly: Baked } {
  const keys = keysOf("plane");
  const [start, end] = cycleOf("plane");
  const from = lerp(start, end, FLIGHT[0]);
  const to = lerp(start, end, FLIGHT[1]);
  const palmAt = (t: number) => new T.Matrix4().fromArray(palmFrame(keys, "R", t));
  /** Nose along `heading`, rolled so that the wings show. */
  const placed = (place: Vector3, heading: Vector3, roll: number) => {
    const turn = new T.Matrix4().lookAt(heading, new T.Vector3(), new T.Vector3(0, 1, 0));
    return turn.multiply(new T.Matrix4().makeRotationZ(roll)).setPosition(place);
  };
  const row = (matrix: Matrix4) => {
    const [place, turn, scale] = [new T.Vector3(), new T.Quaternion(), new T.Vector3()];
    matrix.decompose(place, turn, scale);
    // Rows are blended number by number, so all must lie on one side of the sphere.
    if (turn.dot(held) < 0) turn.set(-turn.x, -turn.y, -turn.z, -turn.w);
    return [...place.toArray(), ...turn.toArray()];
  };

  const inHand = placed(new T.Vector3(0, 0.045, 0.035), new T.Vector3(0, 0.12, 1), 0.5);
  const held = new T.Quaternion().setFromRotationMatrix(inHand);
  const launch = palmAt(from).multiply(inHand);
  const origin = new T.Vector3().setFromMatrixPosition(launch);
  /** Out to the left, then up and away overhead, within the figure's own canvas. */
  const path = (s: number) =>
    new T.Vector3(
      origin.x - 0.6 * Math.sin(Math.PI * Math.min(1, 1.1 * s)) + 0.75 * Math.max(0, s - 0.45),
      origin.y + 0.16 * Math.sin(5 * s) + 1.05 * s * s,
      lerp(origin.z, 0.75, Math.min(1, 3 * s)),
    );
  const fly = bake([from, to], (t) => {
    const s = (t - from) / (to - from);
    const world = placed(path(s), path(s + 0.01).sub(path(s)), lerp(0.5, 0.9, s));
    return row(palmAt(t).invert().multiply(world));
  });
  return { hand: row(inHand), fly };
}

/** Each ball goes from hand to hand in `HAND_TO_HAND_S`; one leaves the R hand every 0.6 s. */
const THROW_EVERY_S = 0.6;
const HAND_TO_HAND_S = 0.9;
const IN_AIR_S = 0.56;
const FIRST_THROW_S = 0.675;
/** On top of the forearm. */
const BALL_ON_ARM: Triple = [0, -0.02, 0.062];

/** The three balls of a cascade. */
export function juggle(): readonly Baked[] {
  const keys = keysOf("juggle");
  const hand = (side: Side, t: number) => transform(palmFrame(keys, side, t), BALL_ON_ARM);
  return [0, 1, 2].map((ball) =>
    bake(cycleOf("juggle"), (t) => {
      const since = t - FIRST_THROW_S - ball * THROW_EVERY_S + 4 * HAND_TO_HAND_S;
      const passes = Math.floor(since / HAND_TO_HAND_S);
      const thrown = since - passes * HAND_TO_HAND_S;
      const [from, to] = passes % 2 === 0 ? (["R", "L"] as const) : (["L", "R"] as const);
      if (thrown >= IN_AIR_S) return inPalm(keys, t, hand(to, t));
      const left = hand(from, t - thrown);
      const caught = hand(to, t - thrown + IN_AIR_S);
      return inPalm(keys, t, between(left, caught, thrown / IN_AIR_S, 0.62, 0.2));
    }),
  );
}

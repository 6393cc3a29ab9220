/**
 * NAME     pose: the pose of a figure's parts in the team's welcome
 * PURPOSE  Adds the stage's walk, turn and blink to what the figure's life does.
 * SCOPE    Exports partsAt and WALK. Pure.
 */
import { type PartPose, PARTS } from "../character/life/channels.ts";
import type { Part, RigPose } from "../character/life/index.ts";
import type { ActorState } from "./geometry.ts";
import { EASE } from "./track.ts";

type WalkKey = { q: number } & Partial<PartPose>;
interface WalkTrack {
  delay: number;
  dur: number;
  keys: readonly WalkKey[];
}

const STRIDE_MS = 560;
const REST: Readonly<PartPose> = Object.freeze({ tx: 0, ty: 0, rot: 0, sx: 1, sy: 1 });

/** One stride is a step with each foot. */
function stride(keys: readonly WalkKey[], delay = 0, steps: 1 | 2 = 1): WalkTrack {
  return { delay, dur: STRIDE_MS / steps, keys };
}

/** A foot swings forward off the floor, then carries the body over it. */
const LEG: readonly WalkKey[] = [
  { q: 0, rot: 15 },
  { q: 0.25, rot: 0, ty: -4 },
  { q: 0.5, rot: -15 },
  { q: 1, rot: 15 },
];
const ARM: readonly WalkKey[] = [
  { q: 0, rot: -20 },
  { q: 0.5, rot: 20 },
  { q: 1, rot: -20 },
];
/** A walk to the right. Played backward, it is a walk to the left. */
export const WALK: Readonly<Partial<Record<Part, WalkTrack>>> = Object.freeze({
  rig: stride([
    { q: 0, rot: -1.5 },
    { q: 0.25, rot: 2.5 },
    { q: 0.75, rot: -2.5 },
    { q: 1, rot: -1.5 },
  ]),
  trunk: stride([{ q: 0 }, { q: 0.5, ty: -2.4 }, { q: 1 }], 0, 2),
  head: stride(
    [
      { q: 0, ty: 0.7 },
      { q: 0.5, ty: -0.7 },
      { q: 1, ty: 0.7 },
    ],
    50,
    2,
  ),
  "leg-l": stride(LEG),
  "leg-r": stride(LEG, STRIDE_MS / 2),
  "arm-l": stride(ARM),
  "arm-r": stride(ARM, STRIDE_MS / 2),
});

export function partsAt(
  { walkW, walkPhase, turn, blink }: ActorState,
  life: RigPose | null,
): RigPose["parts"] {
  const pose = (part: Part): PartPose => {
    const rest = { ...(life?.parts[part] ?? REST) };
    const walk = walkW > 0.001 ? WALK[part] : undefined;
    if (walk) addWalk(rest, walkOffsets(walk, walkPhase), walkW);
    return rest;
  };
  const parts = Object.fromEntries(PARTS.map((part) => [part, pose(part)])) as RigPose["parts"]; // PARTS lists every part
  if (Math.abs(turn) >= 0.001) turnInto(parts, Math.sign(turn), Math.abs(turn));
  if (blink > 0)
    for (const lid of ["blink-l", "blink-r"] as const) parts[lid].sy *= 1 - 0.92 * blink;
  return parts;
}

function addWalk(pose: PartPose, { tx, ty, rot, sx, sy }: PartPose, weight: number): void {
  pose.tx += tx * weight;
  pose.ty += ty * weight;
  pose.rot += rot * weight;
  pose.sx *= 1 + (sx - 1) * weight;
  pose.sy *= 1 + (sy - 1) * weight;
}

function walkOffsets({ delay, dur, keys }: WalkTrack, phase: number): PartPose {
  const strides = (phase * STRIDE_MS - delay) / dur;
  const q = strides - Math.floor(strides);
  const next = Math.max(
    1,
    keys.findIndex((key) => q <= key.q),
  );
  const [from, to] = [keys[next - 1], keys[next]];
  if (!from || !to) return REST;
  const share = EASE.inOut((q - from.q) / (to.q - from.q));
  const at = (name: keyof PartPose) => {
    const start = from[name] ?? REST[name];
    return start + ((to[name] ?? REST[name]) - start) * share;
  };
  return { tx: at("tx"), ty: at("ty"), rot: at("rot"), sx: at("sx"), sy: at("sy") };
}

/** A three-quarter view: the face moves across the head, and the far eye narrows. */
function turnInto(parts: RigPose["parts"], side: number, amount: number): void {
  const shift = side * amount;
  const [farEye, farNub, nearNub] =
    side > 0 ? (["eye-r", "nub-l", "nub-r"] as const) : (["eye-l", "nub-r", "nub-l"] as const);
  parts.head.tx += 3 * shift;
  parts.head.rot += 3 * shift;
  parts.head.sx *= 1 - 0.15 * amount;
  parts.eyes.tx += 14.5 * shift;
  parts[farEye].tx -= 2 * shift;
  parts[farEye].sx *= 1 - 0.28 * amount;
  parts[farNub].tx -= shift;
  parts[nearNub].tx -= 9 * shift;
  parts.trunk.rot += 2 * shift;
}

/**
 * NAME     arm: Moxel's writing arm as two joints, the shoulder and the wrist
 * PURPOSE  The pencil's tip stays on the ink while writing, and no part of the body stretches.
 * SCOPE    pose, tipOf; glyph units, and degrees clockwise on the screen
 */
import { MOXEL_WRITE_RIG } from "../../character/index.ts";

export interface ArmPose {
  /** The turns of the arm's layer and of the hand's. */
  arm: number;
  hand: number;
  /** How far the target was moved inward to come within reach; negative when it was moved outward. */
  pulled: number;
}

const { shoulder, grip, pencil, rot0, lean } = MOXEL_WRITE_RIG;
const REST = { x: grip.x - shoulder.x, y: grip.y - shoulder.y };
const ARM = Math.hypot(REST.x, REST.y);
const REST_DEG = degreesOf(REST.x, REST.y);
const NEAREST = Math.abs(ARM - pencil) + 0.5;
const FARTHEST = ARM + pencil - 0.5;
/** The elbow side changes only when the other one is this much nearer to where the arm was. */
const FLIP_DEG = 25;

export function tipOf(arm: number, hand: number): { x: number; y: number } {
  const [sin, cos] = [Math.sin(radians(arm)), Math.cos(radians(arm))];
  const angle = radians(90 + rot0 + arm + hand);
  return {
    x: shoulder.x + REST.x * cos - REST.y * sin + pencil * Math.cos(angle),
    y: shoulder.y + REST.x * sin + REST.y * cos + pencil * Math.sin(angle),
  };
}

/** Puts the pencil's tip on a place; `before` is the pose of the moment before. */
export function pose(x: number, y: number, before?: { arm: number }): ArmPose {
  const asked = Math.hypot(x - shoulder.x, y - shoulder.y) || 1e-9;
  const D = Math.min(FARTHEST, Math.max(NEAREST, asked));
  const target = {
    x: shoulder.x + ((x - shoulder.x) * D) / asked,
    y: shoulder.y + ((y - shoulder.y) * D) / asked,
  };
  const way = degreesOf(target.x - shoulder.x, target.y - shoulder.y);
  const cosine = (ARM * ARM + D * D - pencil * pencil) / (2 * ARM * D);
  const bend = degrees(Math.acos(Math.min(1, Math.max(-1, cosine))));

  const bent = (side: 1 | -1) => {
    const along = way + side * bend;
    const fistX = shoulder.x + ARM * Math.cos(radians(along));
    const fistY = shoulder.y + ARM * Math.sin(radians(along));
    const points = degreesOf(target.x - fistX, target.y - fistY);
    const arm = turn(along - REST_DEG);
    return { arm, hand: turn(points - 90 - rot0 - arm), off: Math.abs(turn(points - lean)) };
  };
  const [one, two] = [bent(1), bent(-1)];
  let [best, other] = two.off < one.off ? [two, one] : [one, two];
  if (before && Number.isFinite(before.arm)) {
    const from = ({ arm }: { arm: number }) => Math.abs(turn(arm - before.arm));
    if (from(best) - from(other) > FLIP_DEG) [best, other] = [other, best];
  }
  return { arm: best.arm, hand: best.hand, pulled: asked - D };
}

/** Brings an angle within half a turn. */
export function turn(angle: number): number {
  return angle - 360 * Math.round(angle / 360);
}

function degreesOf(x: number, y: number): number {
  return degrees(Math.atan2(y, x));
}
function degrees(angle: number): number {
  return (angle * 180) / Math.PI;
}
function radians(angle: number): number {
  return (angle * Math.PI) / 180;
}

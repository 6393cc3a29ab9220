/**
 * NAME     steps: what the scenes of the team's welcome have in common
 * PURPOSE  Every scene uses the same places on the floor, and ends on the resident's own spot.
 * SCOPE    slots, offstage, goHome and fadeHome
 */
import type { Actor, Builder } from "../builder.ts";
import { standingAt } from "../geometry.ts";
import type { Home } from "../team.ts";
import { EASE } from "../track.ts";

/** Without motion, everyone appears and disappears in this time. */
export const FADE_MS = 220;
const HOME_V = 165;
const NEAR_FLOOR_PX = 6;
const SETTLE_MS = 420;
const FLIGHT_TARGET_PX = 80;
const GAP = 0.15;

/** Five places along the floor, from left to right. The third is the centre. */
export function slots(W: number): [number, number, number, number, number] {
  const at = (step: number) => W * (0.5 + GAP * step);
  return [at(-2), at(-1), at(0), at(1), at(2)];
}

/** Positions beyond the edges of the stage, where nothing of a figure shows. */
export function offstage({ W, H }: Pick<Builder, "W" | "H">) {
  return { left: -220, right: W + 220, top: -190, bottom: H + 210 };
}

/** Moxel walks, and flies if it must, to the resident's spot and size. */
export function goHome(B: Builder, moxel: Actor, t: number, home: Home): number {
  B.mode(moxel, t, "linger");
  const beneath = B.walk(moxel, t, home.cx, { v: HOME_V });
  const cy = standingAt(home.feetY, home.sc);
  return Math.abs(home.feetY - B.FLOOR) > NEAR_FLOOR_PX
    ? B.fly(moxel, beneath, home.cx, cy, FLIGHT_TARGET_PX, { sc: home.sc })
    : B.tween(moxel, beneath, SETTLE_MS, { cy, sc: home.sc });
}

/** The same without travel. */
export function fadeHome(B: Builder, moxel: Actor, t: number, home: Home): number {
  const gone = B.tween(moxel, t, FADE_MS, { op: 0 }, EASE.linear);
  B.set(moxel, gone, { cx: home.cx, cy: standingAt(home.feetY, home.sc), sc: home.sc });
  return B.tween(moxel, gone + 40, FADE_MS, { op: 1 }, EASE.linear);
}

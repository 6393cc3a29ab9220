/**
 * NAME     shapes: the striped wall and the bowling ball
 * PURPOSE  Parts of the leisure props that the kit has no shape for, or that two props share.
 * SCOPE    Builders over the prop kit.
 */
import type { Object3D } from "three";
import { TURN } from "../../../rig/maths.ts";
import type { Kit, PlaceOptions } from "../../kit.ts";
import { BALL_R } from "./timing.ts";

interface Wall {
  top: number;
  bottom: number;
  height: number;
  stripes: number;
  colors: readonly [string, string];
}

/** An open round wall about y, striped from top to bottom. */
export function stripedWall(
  kit: Kit,
  { top, bottom, height, stripes, colors }: Wall,
  options?: PlaceOptions,
): Object3D {
  const { CylinderGeometry, Mesh } = kit.T;
  const width = TURN / stripes;
  const walls = Array.from({ length: stripes }, (_, i) => {
    const stripe = new CylinderGeometry(top, bottom, height, 4, 1, true, i * width, width);
    return new Mesh(stripe, kit.mat(colors[i % 2 ? 1 : 0], { double: true }));
  });
  return kit.group(walls, options);
}

export function bowlingBall(kit: Kit, options?: PlaceOptions): Object3D {
  const { purple, night } = kit.COLORS;
  return kit.group(
    [
      kit.sphere(BALL_R, purple, { rough: 0.25, coat: 0.6 }),
      kit.disc(0.0095, night, { at: [-0.016, 0.034, 0.063], rot: [-30, -14, 0] }),
      kit.disc(0.0095, night, { at: [0.016, 0.034, 0.063], rot: [-30, 14, 0] }),
      kit.disc(0.0105, night, { at: [0, 0.007, 0.0715] }),
    ],
    options,
  );
}

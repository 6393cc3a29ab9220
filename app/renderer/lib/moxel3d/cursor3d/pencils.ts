/**
 * NAME     pencils: the two pencils of the pen cursor, as props
 * PURPOSE  The 3D pencil's tip lies on the tip of the 2D pencil.
 * SCOPE    Exports penKinds, PEN_CLIP and KIND. Lengths in the table are units of the 2D drawing.
 */
import type { Object3D } from "three";
import { MOXEL_WRITE_RIG, solvePencil } from "../../moxel/character/index.ts";
import type { Kit, PropKind } from "../props/index.ts";
import type { Clip } from "../rig/index.ts";
import { D2R } from "../rig/maths.ts";

/** The writing pencil and the drawing pencil. */
const KIND = Object.freeze({ w: "cursor-pencil-write", d: "cursor-pencil-draw" });
export type Pencil = keyof typeof KIND;

export const PEN_CLIP: Clip = {
  id: "cursor-pencils",
  name: "Pencils",
  category: "cursor",
  duration: 1,
  loop: false,
  layers: {},
  keys: {},
  props: [
    { kind: KIND.w, hand: "l" },
    { kind: KIND.d, hand: "r" },
  ],
};

/** From the eraser's end to the grip. */
const GRIP = 10;
const CONE = 8;
const LEAD = 3.2;
const RADIUS = 0.03;

/** Each pencil that is built puts a marker at its tip into `tips`. */
export function penKinds(tips: Map<Pencil, Object3D>): Map<string, PropKind> {
  const { len, rot } = solvePencil();
  const { pencil, rot0 } = MOXEL_WRITE_RIG;
  return new Map([
    // The layer mirrors what the left hand holds, so this one is mirrored first.
    [KIND.w, penKind(pencil, rot0, true, (tip) => tips.set("w", tip))],
    [KIND.d, penKind(len, rot, false, (tip) => tips.set("d", tip))],
  ]);
}

function penKind(
  length: number,
  turn: number,
  mirrored: boolean,
  onTip: (tip: Object3D) => void,
): PropKind {
  const tip = GRIP + length;
  const lean = -turn * D2R;
  return {
    mount: "hand",
    points: [0, tip / 2, tip].map((y) => {
      const along = (GRIP - y) / 100;
      return [(mirrored ? 1 : -1) * Math.sin(lean) * along, Math.cos(lean) * along, 0, RADIUS];
    }),
    build(kit) {
      const marker = kit.group([], { at: [RADIUS, -tip / 100, 0] });
      onTip(marker);
      const parts = [...solids(kit, tip), marker];
      const pencil = kit.group(parts, { at: [-RADIUS, GRIP / 100, 0] });
      const turned = kit.group([pencil], { rot: [0, 0, -turn] });
      return kit.group([turned], { scale: [mirrored ? -1 : 1, 1, 1] });
    },
  };
}

function solids(kit: Kit, tip: number) {
  const { rose, silver, sun, peach } = kit.COLORS;
  const [cone, lead] = [tip - CONE, tip - LEAD];
  const rows = [
    { from: 0, to: 5, top: 3, bottom: 3, color: rose, rough: 0.7 },
    { from: 5, to: GRIP, top: 3, bottom: 3, color: silver, rough: 0.3 },
    { from: GRIP, to: cone, top: 3, bottom: 3, color: sun, rough: 0.45 },
    { from: cone, to: lead, top: 3, bottom: 1.2, color: peach, rough: 0.7 },
    { from: lead, to: tip, top: 1.2, bottom: 0.05, color: "#2A2A2A", rough: 0.4 },
  ];
  return rows.map(({ from, to, top, bottom, color, rough }) =>
    kit.cyl(top / 100, bottom / 100, (to - from) / 100, color, {
      rough,
      seg: 12,
      at: [RADIUS, -(from + to) / 200, 0],
    }),
  );
}

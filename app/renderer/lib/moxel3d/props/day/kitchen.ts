/**
 * NAME     kitchen: the mug, the pan with its egg, and the spatula
 * PURPOSE  What Moxel holds over coffee and while cooking.
 * SCOPE    Prop kinds, and `aimed`, which points a long prop.
 */
import type { Object3D } from "three";
import type { Triple } from "../../rig/types.ts";
import type { Kit } from "../kit.ts";
import type { PropKind } from "../registry.ts";
import { eggAt, loopTime } from "./motions.ts";

const CHINA = "#F7FAF9";
const IRON = "#4A5459";
/** Degrees toward the viewer, who otherwise sees neither the dish nor the egg. */
const PAN_TILT = 25;
/** Brings the blade into the pan. Depends on the pan's tilt. */
const SPATULA_DIR: Triple = [-0.82, -0.51, 0.25];

/** Turns the children so that what they have along -y points along `dir`, and +z toward `face`. */
export function aimed(kit: Kit, dir: Triple, face: Triple, children: Object3D[]): Object3D {
  const { Matrix4, Vector3 } = kit.T;
  const y = new Vector3(...dir).normalize().negate();
  const z = new Vector3(...face);
  z.addScaledVector(y, -z.dot(y)).normalize();
  const x = new Vector3().crossVectors(y, z).normalize();
  const group = kit.group(children);
  group.quaternion.setFromRotationMatrix(new Matrix4().makeBasis(x, y, z));
  return group;
}

export const mug: PropKind = {
  mount: "hand",
  points: [
    [-0.09, 0, 0.21, 0.105],
    [-0.04, 0, 0.11, 0.063],
  ],
  build(kit) {
    const { coral, brown } = kit.COLORS;
    const [x, z] = [-0.065, 0.15];
    const cup = kit.lathe(
      [
        [0, -0.05],
        [0.045, -0.05],
        [0.05, -0.044],
        [0.05, 0.046],
        [0.047, 0.05],
        [0.043, 0.046],
        [0.043, -0.04],
        [0, -0.04],
      ],
      CHINA,
      { at: [x, 0, z] },
    );
    const parts = [
      cup,
      kit.cyl(0.051, 0.051, 0.044, coral, { at: [x, -0.004, z] }),
      kit.torus(0.0485, 0.0035, CHINA, { at: [x, 0.048, z], rot: [90, 0, 0] }),
      kit.disc(0.043, brown, { at: [x, 0.03, z], rot: [-90, 0, 0] }),
      kit.torus(0.03, 0.01, CHINA, { at: [-0.035, 0, 0.081], rot: [0, 66.5, 0] }),
    ];
    // Large, since it alone tells what is going on.
    return kit.group([kit.group(parts, { scale: 1.4 })]);
  },
};

export const pan: PropKind = {
  mount: "hand",
  points: [
    [-0.29, 0, 0.15, 0.12],
    [-0.1, 0, 0.06, 0.06],
    [-0.29, 0.12, 0.19, 0.08],
  ],
  build(kit) {
    const { slate, sun } = kit.COLORS;
    const [x, cy, z] = [-0.29, -0.005, 0.15];
    const egg = kit.group([
      kit.sphere(0.058, "#FFFFFF", { scale: [1, 0.3, 0.8] }),
      kit.sphere(0.026, sun, { at: [0.006, 0.013, 0], scale: [1, 0.75, 1] }),
    ]);
    const holder = kit.group([egg], { at: [x, cy, z] });
    const parts = [
      kit.lathe(
        [
          [0, -0.03],
          [0.09, -0.03],
          [0.108, 0.014],
          [0.102, 0.014],
          [0.085, -0.016],
          [0, -0.016],
        ],
        slate,
        { at: [x, cy, z] },
      ),
      kit.torus(0.105, 0.006, IRON, { at: [x, cy + 0.014, z], rot: [90, 0, 0] }),
      kit.rod([0.006, cy, 0.012], [-0.205, cy, 0.104], 0.011, IRON),
      kit.sphere(0.014, IRON, { at: [0.006, cy, 0.012] }),
      holder,
    ];
    return {
      object: kit.group([kit.group(parts, { rot: [PAN_TILT, 0, 0] })]),
      update(t) {
        const at = eggAt(loopTime("cooking", t));
        holder.position.set(x + at.x, cy + 0.006 + at.y, z + at.z);
        egg.rotation.z = at.spin * kit.D2R;
        egg.scale.set(at.sx, at.sy, at.sx);
      },
    };
  },
};

export const spatula: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0, 0.04],
    [-0.09, -0.08, 0.07, 0.07],
    [-0.17, -0.16, 0.13, 0.07],
  ],
  build(kit) {
    const { brown, steel } = kit.COLORS;
    return aimed(
      kit,
      SPATULA_DIR,
      [0, 0.7, -0.7],
      [
        kit.rod([0, 0.02, 0], [0, -0.19, 0], 0.011, brown),
        kit.sphere(0.012, brown, { at: [0, 0.02, 0] }),
        kit.rod([0, -0.19, 0], [0, -0.215, 0], 0.005, steel),
        kit.box(0.064, 0.085, 0.006, steel, { r: 0.003, at: [0, -0.255, 0] }),
      ],
    );
  },
};

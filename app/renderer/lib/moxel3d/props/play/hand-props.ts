/**
 * NAME     hand-props: the rope's end, the thrown ball and the zipline's handle
 * PURPOSE  Held props of the play clips.
 * SCOPE    Exports the kinds of the play set.
 * NOTES    The ball remembers where its flight began. Everything else follows from the clip time and
 *          the hand.
 */
import type { Mesh, Object3D, Vector3 } from "three";
import { smoothstep } from "../../rig/maths.ts";
import type { Triple } from "../../rig/types.ts";
import type { Kit } from "../kit.ts";
import type { PropKind } from "../registry.ts";
import { exactBox, setRod, unitRod } from "../shapes.ts";
import { AXLE_Y, HANGER_OUT, ROPE, ROPE_DARK, TOSS, WHEEL_R, ZIP } from "./sizes.ts";

/**
 * The resting place in the fist, in the hand's own frame. A throw starts here, and the ball
 * returns here after the catch.
 */
const HOLD: Triple = [0, -0.062, 0.058];
/** On the forearm, where the ball is caught. */
const CRADLE: Triple = [-0.06, -0.07, 0.066];
const METAL = { metal: 0.4 } as const;

/**
 * A static prop without an update. The rod reaches from y = 0 to -0.36, so the sphere in `points`
 * sits at its middle, -0.18, and a radius of 0.2 covers the half-length of 0.18.
 */
const ropeEnd: PropKind = {
  mount: "hand",
  points: [[0, -0.18, 0.03, 0.2]],
  build: (kit) =>
    kit.group([
      kit.rod([0, 0, 0.03], [0, -0.36, 0.03], 0.016, ROPE),
      kit.sphere(0.022, ROPE_DARK, { at: [0, 0.005, 0.03], scale: [1, 0.8, 1] }),
      ...[-0.07, -0.17, -0.27].map((y) =>
        kit.torus(0.0165, 0.0035, ROPE_DARK, { rot: [70, 0, 25], at: [0, y, 0.03] }),
      ),
    ]),
};

const throwBall: PropKind = {
  mount: "hand",
  points: [
    [0, -0.06, 0.06, 0.07],
    [0, 0.3, 0.4, 0.8],
  ],
  build(kit) {
    const { T } = kit;
    const seam = (rot: Triple) => kit.torus(0.0552, 0.004, kit.COLORS.white, { rot });
    const ball = kit.group([
      kit.sphere(0.055, kit.COLORS.yellow, { rough: 0.45, coat: 0.4 }),
      seam([0, 90, 0]),
      seam([90, 0, 0]),
    ]);
    const object = kit.group([ball]);
    let start: Vector3 | null = null;

    // Until release each call records the fist's place in root space, so the flight starts where
    // the hand last held the ball. If the clip is entered in mid-flight, `start` is still null and
    // the landing place stands in for it.
    function update(tau: number): void {
      // Clears the spin that a flight frame may have left, since the two held branches set only
      // the position.
      ball.rotation.set(0, 0, 0);
      if (tau < TOSS.release) {
        ball.position.set(...HOLD);
        start = toRoot(object, new T.Vector3(...HOLD));
        return;
      }
      if (tau >= TOSS.catch) {
        // The ball rests in the cradle until 2.62 s, then eases to the fist by 2.92 s.
        const back = smoothstep(TOSS.catch + 0.6, TOSS.catch + 0.9, tau);
        ball.position.set(...CRADLE).lerp(new T.Vector3(...HOLD), back);
        return;
      }
      const s = (tau - TOSS.release) / (TOSS.catch - TOSS.release);
      // Worked out anew each frame, because the catching arm moves during the flight and the path
      // must end where the arm is now.
      const end = toRoot(object, new T.Vector3(...CRADLE));
      // The clone matters: `lerp` changes its vector, and without a copy the remembered start
      // would creep towards the catch.
      const place = (start ?? end).clone().lerp(end, s);
      // Halfway, at 1.52 s, s is 0.5 and the lift is 1.05 * 4 * 0.25 = 1.05. Both this and the bow
      // below are zero at the ends.
      place.y += TOSS.height * 4 * s * (1 - s);
      place.z += TOSS.ahead * Math.sqrt(Math.max(0, Math.sin(Math.PI * s)));
      ball.position.copy(fromRoot(object, place));
      ball.rotation.set(13 * s, 4 * s, 0);
    }
    return { object, update };
  },
};

const zipHandle: PropKind = {
  mount: "hand",
  points: [
    [0, -0.1, 0, 0.2],
    [0.6, -HANGER_OUT, 0, 0.65],
  ],
  build(kit) {
    const { T } = kit;
    const { coral, steel } = kit.COLORS;
    const corner: Triple = [0, -HANGER_OUT, 0];
    const rod = unitRod(kit, 0.009, steel, METAL);
    const wheels = trolley(kit);
    const object = kit.group([
      kit.capsule(0.02, 0.05, coral, { rot: [90, 0, 0], at: [0, -0.02, 0] }),
      kit.rod([0, -0.02, 0], corner, 0.011, steel, METAL),
      kit.sphere(0.016, steel, { at: corner, ...METAL }),
      rod,
      wheels,
    ]);

    function update(tau: number): void {
      object.visible = tau >= ZIP.grab && tau < ZIP.letGo;
      if (!object.visible) return;
      object.updateWorldMatrix(true, false);
      const hung = object.localToWorld(new T.Vector3(...corner));
      // Needed before the branch below, which sets only z; a tilt kept from an earlier frame would
      // remain in x and y.
      wheels.rotation.set(0, 0, 0);
      // With the corner above 1.952 there is too little room for a rod up to the cable, so rod and
      // trolley lie along the hand's x axis instead.
      if (hung.y > AXLE_Y - 0.08) {
        setRod(kit, rod, corner, [0.84, -HANGER_OUT, 0]);
        wheels.position.set(0.87, -HANGER_OUT, 0);
        wheels.rotation.z = -Math.PI / 2;
        return;
      }
      const top = object.worldToLocal(new T.Vector3(hung.x, AXLE_Y - 0.035, hung.z));
      setRod(kit, rod, corner, top.toArray());
      wheels.position.copy(object.worldToLocal(new T.Vector3(hung.x, AXLE_Y, hung.z)));
      // The trolley stays upright on the cable while the fist swings below it.
      wheels.quaternion.copy(object.getWorldQuaternion(new T.Quaternion()).invert());
    }
    return { object, update };
  },
};

/** Two plates, a wheel that rides the cable, and its axle. The origin is the axle. */
export function trolley(kit: Kit): Object3D {
  const { yellow, slate, silver } = kit.COLORS;
  const plate = (z: number): Mesh =>
    exactBox(kit, 0.11, 0.06, 0.016, yellow, { r: 0.006, at: [0, -0.005, z] });
  // The wheel is 0.01 deep on either side of the middle and the plates' inner faces lie at 0.014,
  // which leaves 0.004 of play.
  return kit.group([
    plate(-0.022),
    plate(0.022),
    kit.cyl(WHEEL_R, WHEEL_R, 0.02, slate, { rot: [90, 0, 0] }),
    kit.cyl(0.008, 0.008, 0.06, silver, { rot: [90, 0, 0] }),
  ]);
}

/** The character's root node, which carries place and facing. Null outside a character. */
function rootOf(object: Object3D): Object3D | null {
  // The search begins at the parent and stops at the nearest match.
  for (let node = object.parent; node; node = node.parent) if (node.name === "root") return node;
  return null;
}

/**
 * Converts `point` in place, so callers pass a fresh vector. Without a root the result stays in
 * world space, and `fromRoot` falls back the same way, which keeps the two inverse to each other.
 */
function toRoot(object: Object3D, point: Vector3): Vector3 {
  object.updateWorldMatrix(true, false);
  const world = object.localToWorld(point);
  return rootOf(object)?.worldToLocal(world) ?? world;
}

function fromRoot(object: Object3D, point: Vector3): Vector3 {
  return object.worldToLocal(rootOf(object)?.localToWorld(point) ?? point);
}

export const kinds = {
  "play-rope-end": ropeEnd,
  "play-throw-ball": throwBall,
  "play-zip-handle": zipHandle,
} satisfies Record<string, PropKind>;

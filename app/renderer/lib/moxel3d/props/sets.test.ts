/*
 * Checks the registered props and items against the clips that use them. One general test plays
 * each such clip and looks for values out of range and broken matrices; the rest pose single
 * things at telling moments. `held` and `standing` build a thing from the shared kit and give it
 * one form, an object with an update. The hand tests then use the palm frames of the clip to carry
 * points from a prop's frame into the character's.
 */
import type { Object3D } from "three";
import { describe, expect, test } from "vitest";
import { office } from "../clips/office.ts";
import { palmFrame, transform } from "../clips/reach.ts";
import { Moxel3DClips } from "../clips/index.ts";
import { restPose } from "../rig/channels.ts";
import { DIM } from "../rig/measures.ts";
import { computeNodes, invertRigid, mul } from "../rig/nodes.ts";
import { sampleClip, sampleKeys } from "../rig/sampling.ts";
import type { Clip, Triple } from "../rig/types.ts";
import * as T from "../three.module.ts";
import { Moxel3DProps } from "./index.ts";

const { ISSUES, ITEMS, KINDS, makeKit } = Moxel3DProps;
const CLIPS: readonly Clip[] = Object.values(Moxel3DClips).flat();
const kit = makeKit(T);

type Update<Args extends unknown[]> = (...args: Args) => void;
const still = () => undefined;

/**
 * Gives a static prop an update that does nothing, so tests can treat both forms alike. An unknown
 * name throws here instead of failing later on undefined.
 */
function held(kind: string): { object: Object3D; update: Update<[tau: number]> } {
  const built = KINDS.get(kind)?.build(kit);
  if (!built) throw new Error(`${kind} is not registered.`);
  return "update" in built ? built : { object: built, update: still };
}

function standing(model: string) {
  const entry = ITEMS.get(model);
  const built = entry?.build(kit);
  if (!entry || !built) throw new Error(`${model} is not registered.`);
  const { object, update: pose } = "update" in built ? built : { object: built, update: still };
  // The third number of a parameter's row is its rest value.
  const rest = Object.fromEntries(
    Object.entries(entry.params).map(([name, row]) => [name, row[2]]),
  );
  return {
    object,
    // Keys that a test leaves out stay at rest, and the given ones override them.
    update: (params: Record<string, number>, tau = 0) => pose({ ...rest, ...params }, tau),
  };
}

/** Places rounded to a thousandth, and -0 as 0. */
function rounded(place: readonly number[]): number[] {
  // `toEqual` tells -0 from 0, and rounding a tiny negative number gives -0; adding 0 turns it
  // into 0.
  return place.map((value) => Math.round(value * 1000) / 1000 + 0);
}

/**
 * Follows child indexes downwards from the object: `child(object, 4)` is its fifth part.
 * Reordering the parts of a prop therefore breaks the tests that use it.
 */
function child(object: Object3D, ...path: number[]): Object3D {
  return path.reduce((node, i) => {
    const next = node.children[i];
    if (!next) throw new Error("The prop has no such part.");
    return next;
  }, object);
}

test("registers every set without an issue", () => {
  expect(ISSUES).toEqual([]);
});

test.each(CLIPS.filter(({ props, items }) => props ?? items))(
  "$id names registered things, keys their parameters in range, and moves them",
  ({ props = [], items = [], duration }) => {
    const isPlaced = (object: Object3D) => {
      // The updates set only local values; the world matrices must be worked out before they can
      // be read.
      object.updateMatrixWorld(true);
      object.traverse((part) =>
        expect(part.matrixWorld.elements.every(Number.isFinite)).toBe(true),
      );
    };
    for (const { kind } of props) {
      const { object, update } = held(kind);
      for (let t = 0; t <= duration; t += 0.1) update(t);
      isPlaced(object);
    }
    for (const { model, keys = {} } of items) {
      const params = ITEMS.get(model)?.params ?? {};
      const { object, update } = standing(model);
      for (let t = 0; t <= duration; t += 0.1) {
        // Samples each keyed parameter at this time; parameters without keys are left to the rest
        // values in `standing`.
        const values = Object.entries(keys).map(
          ([name, list]) => [name, sampleKeys(list, t)] as const,
        );
        for (const [name, value] of values) {
          // An undeclared parameter gets NaN as both limits, which no value can satisfy, so the
          // test fails and names it.
          const [min, max] = params[name] ?? [NaN, NaN];
          // An overshooting ease may pass the range a little.
          expect(value, name).toBeGreaterThanOrEqual(min - 0.11);
          expect(value, name).toBeLessThanOrEqual(max + 0.11);
        }
        update(Object.fromEntries(values), t);
      }
      isPlaced(object);
    }
  },
);

describe("office", () => {
  const keysOf = (id: string) => office.find((clip) => clip.id === id)?.keys ?? {};

  test("the ball touches the bat at both strokes and is hidden outside the rally", () => {
    const { object, update } = held("office-bat");
    const ball = child(object, 4);
    // The sign picks the face of the bat, so the two strokes must meet it on opposite sides.
    for (const [t, side] of [
      [1.15, -1],
      [2.35, 1],
    ] as const) {
      update(t);
      expect(ball.position.distanceTo(new T.Vector3(side * 0.031, -0.13, 0.035))).toBeLessThan(
        0.02,
      );
    }
    update(0.3);
    expect(ball.visible).toBe(false);
  });

  test("the coffee runs from the spout into the cup, and only while the pot is tilted", () => {
    const { object, update } = held("office-coffee-pot");
    // The stream is found as the last child; the check below also tells the compiler that it has a
    // geometry.
    const stream = object.children.at(-1);
    if (!(stream instanceof T.Mesh)) throw new Error("The pot has no stream.");
    // The comma runs the update first and then reads the result, so each entry belongs to its own
    // time.
    const shown = [0.5, 2.8, 3.3].map((t) => (update(t), stream.visible));
    expect(shown).toEqual([false, true, false]);

    const points = stream.geometry.getAttribute("position");
    // The last vertex stands for the lower end of the stream.
    const last = new T.Vector3().fromBufferAttribute(points, points.count - 1);
    // The stream is in the right hand's frame and the cup in the left's, so both go through their
    // palm frames at 2.8 s before they are compared. Height is left out: the end must be above or
    // below the cup's point within 0.03 sideways.
    const end = transform(palmFrame(keysOf("coffeepour"), "R", 2.8), last.toArray() as Triple);
    const cup = transform(palmFrame(keysOf("coffeepour"), "L", 2.8), [0.11, 0.028, 0.1]);
    expect(Math.hypot(end[0] - cup[0], end[2] - cup[2])).toBeLessThan(0.03);
  });

  test("the coffee pot's spout stays out of the head", () => {
    const clip = office.find(({ id }) => id === "coffeepour");
    if (!clip?.cycle) throw new Error("The clip has no loop.");
    const spout: Triple = [-0.295, 0.1, 0.07];
    const { h, r } = DIM.head;
    // Covers just the looping part of the clip, with its end left out.
    for (let t = clip.cycle[0]; t < clip.cycle[1]; t += 0.1) {
      const { carrier, trunk, head, hc, root } = computeNodes(sampleClip(clip, t, restPose()));
      // Multiplies the chain from the root down to the head, parent first. The inverse of the
      // result brings the spout's tip into the head's own frame, where the box is aligned with the
      // axes.
      const skull = [carrier, trunk, head, hc].reduce((world, local) => mul(world, local), root);
      // Measures how far the tip lies beyond the inner box, which is the head shrunk by r on each
      // side. On a face the excess is exactly r on one axis, so a length above r - 0.02 lets the
      // tip sink in by less than 0.02.
      const tip = transform(invertRigid(skull), transform(palmFrame(clip.keys, "R", t), spout));
      // The head is a box whose edges are rounded by `r`.
      const beyond = tip.map((v, axis) => Math.max(0, Math.abs(v) - (h[axis] ?? 0) + r));
      expect(Math.hypot(...beyond)).toBeGreaterThan(r - 0.02);
    }
  });

  test("the paper plane waits in the hand, flies off, and is folded anew", () => {
    const { object, update } = held("office-paper-plane");
    const plane = child(object, 0);
    // `share` is a fraction of a 4 s loop that begins at 0.6 s: 0.85 is 4 s, when the plane is
    // hidden.
    const at = (share: number) => (update(0.6 + 4 * share), plane.visible);
    expect([0.3, 0.5, 0.85, 0.97].map(at)).toEqual([true, true, false, true]);
    update(0.6 + 4 * 0.3);
    // The copy is needed, because a later update may move the same vector.
    const inHand = plane.position.clone();
    update(0.6 + 4 * 0.6);
    expect(plane.position.distanceTo(inHand)).toBeGreaterThan(0.4);
  });

  test("each juggled ball passes through both hands", () => {
    const { object, update } = held("office-juggling-balls");
    for (const ball of object.children) {
      // Starts far above any distance expected here, so the first frame replaces it.
      const closest = { L: 9, R: 9 };
      // Steps of a sixtieth of a second over the loop of 3.6 s; coarse steps could miss the moment
      // when a ball passes a palm.
      for (let t = 0.6; t < 4.2; t += 1 / 60) {
        update(t);
        // The balls are posed in the right hand's frame, so the right palm is used here even when
        // the left is measured.
        const place = transform(
          palmFrame(keysOf("juggle"), "R", t),
          ball.position.toArray() as Triple,
        );
        for (const side of ["L", "R"] as const) {
          const palm = transform(palmFrame(keysOf("juggle"), side, t), [0, 0, 0]);
          const gap = new T.Vector3(...place).distanceTo(new T.Vector3(...palm));
          closest[side] = Math.min(closest[side], gap);
        }
      }
      // The larger of the two closest gaps must be small, which proves that the ball came near
      // both palms.
      expect(Math.max(closest.L, closest.R)).toBeLessThan(0.07);
    }
  });

  test("the trigger is squeezed three times a loop", () => {
    const { object, update } = held("office-spray-bottle");
    const trigger = child(object, 4);
    // The loop lasts 3.6 s from 0.6 s on. The samples at 0.33, 0.65 and 0.97 find the trigger
    // pulled to -0.5, and those between find it released.
    const turn = (share: number) => (update(0.6 + 3.6 * share), trigger.rotation.z);
    expect(rounded([0, 0.2, 0.33, 0.5, 0.65, 0.97].map(turn))).toEqual([0, 0, -0.5, 0, -0.5, -0.5]);
  });
});

describe("play", () => {
  test.each([
    { fly: 1, at: [1.65, 0.078, 0.22] },
    { fly: 1.25, at: [1.95, 0.298, 0.26] },
    { fly: 1.49, at: null },
  ])("the kicked ball at $fly", ({ fly, at }) => {
    const { object, update } = standing("play-kick-ball");
    update({ fly, show: 1 });
    const ball = child(object, 0);
    // A hidden ball counts as null, whatever position it still holds.
    expect(ball.visible ? rounded(ball.position.toArray()) : null).toEqual(at);
  });

  test("the rope lies on the floor when slack and is straight when taut", () => {
    const { object, update } = standing("play-rope-stake");
    // The first two children are the peg and the knot; the rods follow.
    const lowest = () => Math.min(...object.children.slice(2).map((rod) => rod.position.y));
    update({ show: 1 });
    // The rope's floor limit is 0.014; the bound is slightly lower to allow for rounding.
    expect(lowest()).toBeGreaterThanOrEqual(0.0139);
    update({ show: 1, taut: 1, nx: 0, ny: 0.5 });
    const middle = child(object, 2 + 8).position.y;
    expect(middle).toBeCloseTo((0.14 + 0.5) / 2, 1);
  });

  test("the thrown ball leaves the hand and is back in the fist afterwards", () => {
    const { object, update } = held("play-throw-ball");
    const ball = child(object, 0);
    const height = (t: number) => (update(t), Math.round(ball.position.y * 1000) / 1000);
    // The call before the release is needed as well as checked: it stores the starting place for
    // the flight read at 1.5 s.
    expect(height(0.5)).toBe(-0.062);
    expect(height(1.5)).toBeGreaterThan(0.9);
    expect(height(3)).toBe(-0.062);
  });

  test("the zipline's trolley rides the cable above the hand", () => {
    const { object, update } = held("play-zip-handle");
    const hand = new T.Group();
    hand.add(object);
    hand.position.set(0.4, 0.9, 0.1);
    hand.rotation.z = 1.2;
    update(1);
    expect(object.visible).toBe(false);
    update(2);
    // The trolley is the handle's last child. It must share x and z with the bar's corner, so the
    // rod hangs straight down, while its height is that of the axle: 2 + 0.008 + 0.024 = 2.032.
    const trolley = object.children.at(-1)?.getWorldPosition(new T.Vector3());
    const corner = object.localToWorld(new T.Vector3(0, -0.24, 0));
    expect(rounded(trolley?.toArray() ?? [])).toEqual(rounded([corner.x, 2.032, corner.z]));
  });
});

test("the jack shoots up past the open lid, and a bow shortens the spring", () => {
  const { object, update } = standing("whoops-jack-box");
  // Lid and jack are counted from the end of the child list, so parts added after them would shift
  // these indexes.
  const lid = object.children.at(-3);
  const jack = object.children.at(-1);
  const head = jack?.children.at(-1);
  update({ show: 1 });
  // The closed lid's angle comes out as -0, and `toEqual` would not accept 0 in its place.
  expect([jack?.visible, lid?.rotation.x]).toEqual([false, -0]);
  update({ show: 1, pop: 0.14 });
  // The lid is already at its full 118 degrees when pop has reached only 0.14.
  expect(lid?.rotation.x).toBeCloseTo((-118 * Math.PI) / 180);
  // Compares the head's height at full pop without and with a bow; the bow lowers it by about
  // 0.185.
  const rise = (bow: number) => (update({ show: 1, pop: 1, bow }), head?.position.y);
  expect(rise(0)).toBeCloseTo(0.52);
  expect(rise(1)).toBeCloseTo(0.3352);
});

/*
 * Poses props as their clips do and measures them, so that a change to a clip's timing or to a
 * prop's shape cannot quietly pull the two apart. One helper places a kind in the palm and another
 * stands an item in the scene; both return objects with fresh world matrices, which the bounding
 * boxes need. The first tests compare a held prop with the item that takes over from it, and the
 * later ones drive single props through their loops. Parts are picked by child index, so
 * reordering the parts in a build breaks these tests.
 */
import type { Object3D } from "three";
import { describe, expect, test } from "vitest";
import { held, standing, valuesAt } from "#dev/test-kit/page/props.ts";
import { findClip } from "../../../clips/index.ts";
import { palmFrame } from "../../../clips/reach.ts";
import * as T from "../../../three.module.ts";
import { CUP_Y, T_KNIT, T_PICNIC, T_SOAP, T_TEA, T_YOYO } from "./timing.ts";

/** Puts a prop into the hand of its clip at a time. */
function inHand(clipId: string, kind: string, t: number): Object3D {
  const clip = findClip(clipId);
  const hand = clip?.props?.find((prop) => prop.kind === kind)?.hand;
  if (!clip || !hand) throw new Error(`${clipId} does not hold ${kind}.`);
  const { object, update } = held(kind);
  // Two groups, because the outer one takes the palm's matrix whole and the inner one is left for
  // the mirroring.
  const palm = new T.Group().add(new T.Group().add(object));
  if (hand === "l") palm.children[0]?.scale.setX(-1);
  // Otherwise three.js would rebuild the matrix from position, rotation and scale and lose the
  // palm frame set below.
  palm.matrixAutoUpdate = false;
  palm.matrix.fromArray(palmFrame(clip.keys, hand === "l" ? "L" : "R", t));
  // The palm must be in place before update, in case a prop reads its own world position. The
  // second call below takes in what update has moved.
  palm.updateMatrixWorld(true);
  update(t);
  palm.updateMatrixWorld(true);
  return object;
}

/** Poses an item where its clip stands it at a time. */
function itemAt(clipId: string, model: string, t: number): Object3D {
  const entry = findClip(clipId)?.items?.find((item) => item.model === model);
  if (!entry) throw new Error(`${clipId} has no ${model}.`);
  const { object, update } = standing(model);
  update(valuesAt(entry.keys, t), t);
  object.position.set(entry.x, entry.y ?? 0, entry.z);
  object.updateMatrixWorld(true);
  return object;
}

/**
 * The centre of the bounding box in world space, not the part's origin. A missing part throws, so
 * a wrong index does not pass unnoticed.
 */
function middle(object: Object3D | undefined): InstanceType<typeof T.Vector3> {
  if (!object) throw new Error("The prop has no such part.");
  return new T.Box3().setFromObject(object).getCenter(new T.Vector3());
}

describe("what leaves a hand starts there", () => {
  test("the bowling ball", () => {
    const letGo = 2.6;
    const ball = middle(inHand("wk-bowling", "wk3-held-ball", letGo));
    const rolling = middle(itemAt("wk-bowling", "wk3-bowling-ball", letGo + 0.01));
    expect(ball.distanceTo(rolling)).toBeLessThan(0.04);
  });

  test("the big soap bubble", () => {
    const letGo = T_SOAP[0] + 1.99;
    const blown = middle(inHand("wk-bubbles", "wk3-soap-wand", letGo).children[3]);
    // Child 0 is the jar, so child 1 is the first of the globes, the one that lets go at float 0.
    const floating = middle(itemAt("wk-bubbles", "wk3-soap-jar", letGo + 0.05).children[1]);
    expect(blown.distanceTo(floating)).toBeLessThan(0.04);
  });

  test("the tea, which falls plumb into the cup", () => {
    const t = T_TEA[0] + 3;
    const stream = inHand("wk-tea", "wk3-teapot", t).children.at(-1);
    // Without a stream the box is empty and its lowest point is infinite, which fails the check
    // below.
    const fall = new T.Box3().setFromObject(stream ?? new T.Object3D());
    const tea = middle(inHand("wk-tea", "wk3-teacup", t).children[3]);
    expect(fall.min.y).toBeCloseTo(CUP_Y, 1);
    expect(tea.y).toBeCloseTo(CUP_Y, 1);
    // Both points are brought to one height, so the distance counts sideways only. The heights are
    // checked above, to within 0.05.
    const end = middle(stream).setY(tea.y);
    expect(end.distanceTo(tea)).toBeLessThan(0.042);
  });
});

test.each([
  { does: "digs in", t: 1.7 },
  { does: "pats", t: 4.2 },
])("the trowel $does the mound", ({ t }) => {
  const blade = middle(inHand("wk-garden", "wk3-trowel", t).children[2]);
  const mound = middle(itemAt("wk-garden", "wk3-garden-mound", t).children[0]);
  // Sideways distance only: the blade must be over the mound, whatever its height.
  expect(blade.setY(mound.y).distanceTo(mound)).toBeLessThan(0.1);
});

test("the yo-yo drops, returns, and spins only while it is out", () => {
  const { object, update } = held("wk3-yoyo");
  const holder = object.children[0];
  // Moves the yo-yo first and then reads its height; the comma keeps both in one expression.
  const drop = (u: number) => (update(T_YOYO[0] + u), holder?.position.y ?? 0);
  expect([0.3, 0.72, 1.8, 2.57, 4.55].map((u) => Math.round(drop(u) * 100))).toEqual([
    -2, -29, -2, -29, -2,
  ]);
  expect(drop(3.25)).toBeGreaterThan(0.1);
  const spin = () => holder?.children[0]?.rotation.z ?? 0;
  const before = spin();
  // A clip that is scrubbed does not whirl it.
  update(T_YOYO[0] + 4);
  expect(spin() - before).toBeLessThanOrEqual(2.8);
  // The yo-yo's spin carries over from one update to the next, so the order of these calls
  // matters. Once it is back in the hand, a later time must leave the angle alone.
  const resting = (update(T_YOYO[0] + 5), spin());
  update(T_YOYO[0] + 5.05);
  expect(spin()).toBe(resting);
});

test("the scarf hangs from its needle without a gap, and repeats after the loop", () => {
  const { object, update } = held("wk3-knitting");
  const stripes = object.children.at(-1)?.children.slice(1) ?? [];
  // The top and bottom of each visible stripe, from a half height of 0.03 times its scale.
  const look = (u: number) => {
    update(T_KNIT[0] + u);
    return stripes
      .filter(({ visible }) => visible)
      .map(({ position, scale }) => [position.y + 0.03 * scale.y, position.y - 0.03 * scale.y]);
  };
  for (const u of [0, 2.3, 2.4, 4.8, 7.3]) {
    const spans = look(u);
    expect(spans[0]?.[0]).toBeCloseTo(0);
    expect(spans.at(-1)?.[1]).toBeCloseTo(-0.2);
    // Each stripe must begin where the one before it ends. The NaN fallback makes a missing
    // neighbour fail.
    for (const [i, [top]] of spans.entries())
      if (i > 0) expect(top).toBeCloseTo(spans[i - 1]?.[1] ?? NaN);
  }
  expect(
    look(9.6)
      .flat()
      .map((y) => y.toFixed(3)),
  ).toEqual(
    look(0)
      .flat()
      .map((y) => y.toFixed(3)),
  );
});

test.each([
  { u: 0.84, height: 0 },
  { u: 0.85, height: 0.15 },
  { u: 2.64, height: 0.11 },
  { u: 3.72, height: 0.075 },
  { u: 7.62, height: 0.04 },
  { u: 8.2, height: 0 },
])("the sandwich is $height tall after $u s", ({ u, height }) => {
  const { object, update } = held("wk3-sandwich");
  update(T_PICNIC[0] + u);
  const stack = object.children[0];
  // A hidden stack counts as height 0, whatever scale it was left with.
  expect(stack?.visible ? stack.scale.y : 0).toBeCloseTo(height);
});

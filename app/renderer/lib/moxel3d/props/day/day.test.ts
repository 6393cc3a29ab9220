import { expect, test } from "vitest";
import { findClip } from "../../clips/index.ts";
import { palmFrame, transform } from "../../clips/reach.ts";
import * as T from "../../three.module.ts";
import { makeKit } from "../kit.ts";
import { Moxel3DPropsDay } from "./index.ts";
import { eggAt, pageTurn } from "./motions.ts";

test("the page turns over once, without a jump", () => {
  expect([4.5, 5.07, 5.68, 5.93, 6.19, 8].map((u) => Math.round(pageTurn(u)))).toEqual([
    0, 22, 90, 182, 180, 180,
  ]);
});

test("the egg turns over in the air and lands where it lay", () => {
  expect(eggAt(4.275)).toMatchObject({ y: expect.closeTo(0.16), spin: expect.closeTo(180) });
  expect(eggAt(4.699).y).toBeLessThan(0.001);
  expect(eggAt(4.8).sy).toBeLessThan(0.75);
  expect(eggAt(5.2)).toEqual(eggAt(-1));
});

test("the flower appears stroke by stroke, and leaves with its sheet", () => {
  const clipboard = Moxel3DPropsDay.kinds?.["sketching-clipboard"]?.build(makeKit(T));
  if (!clipboard || !("update" in clipboard)) throw new Error("The clipboard does not move.");
  const drawn = (loopS: number) => {
    clipboard.update(0.8 + loopS);
    let count = 0;
    clipboard.object.traverse(({ children }) => {
      if (children.length === 26) count = children.filter(({ visible }) => visible).length - 1;
    });
    return count;
  };
  expect([-0.5, 0.55, 3.4, 5.1, 5.37].map(drawn)).toEqual([0, 1, 25, 25, 0]);
});

test("the flipper lies on the alarm clock that it silences", () => {
  const waking = findClip("waking");
  const clock = waking?.items?.[0];
  const [x, y, z] = transform(palmFrame(waking?.keys ?? {}, "L", 2.9), [0, 0, 0]);
  const top = 0.28 * (clock?.scale ?? 1);
  expect(Math.hypot(x - (clock?.x ?? 0), y - top, z - (clock?.z ?? 0))).toBeLessThan(0.12);
});

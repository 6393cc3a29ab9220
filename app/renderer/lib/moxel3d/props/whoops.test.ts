/*
 * Sets the parameters of the jack-in-the-box directly and reads the pose from its scene nodes,
 * which are found by their place from the end of the child lists.
 */
import { expect, test } from "vitest";
import { standing } from "#dev/test-kit/page/props.ts";

test("the jack shoots up past the open lid, and a bow shortens the spring", () => {
  const { object, update } = standing("whoops-jack-box");
  const lid = object.children.at(-3);
  const jack = object.children.at(-1);
  const head = jack?.children.at(-1);
  update({ show: 1 });
  // The shut angle is a negative number times 0, and toEqual tells -0 from 0.
  expect([jack?.visible, lid?.rotation.x]).toEqual([false, -0]);
  update({ show: 1, pop: 0.14 });
  expect(lid?.rotation.x).toBeCloseTo((-118 * Math.PI) / 180);
  const rise = (bow: number) => (update({ show: 1, pop: 1, bow }), head?.position.y);
  expect(rise(0)).toBeCloseTo(0.52);
  // The bow leaves 0.42 * 0.56 = 0.2352 of the rise, plus 0.03 for the shut spring and 0.07 for
  // the head.
  expect(rise(1)).toBeCloseTo(0.3352);
});

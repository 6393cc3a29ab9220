import { expect, test } from "vitest";
import { dipBoundsToSceneLocal, displayForPoint } from "./action-scene.ts";

const laptop = { id: 1, bounds: { x: 0, y: 0, width: 1440, height: 900 }, scaleFactor: 0 };
const short = { id: 2, bounds: { x: 1440, y: 200, width: 800, height: 600 }, scaleFactor: 2 };

test.each([
  { said: "a shared edge belongs to the display that starts there", x: 1440, y: 300, id: 2 },
  { said: "a display holds its point, however near the other's middle", x: 1439, y: 500, id: 1 },
  { said: "a gap goes to the nearest middle", x: 1800, y: 50, id: 2 },
])("$said", ({ x, y, id }) => {
  expect(displayForPoint([laptop, short], x, y)?.id).toBe(id);
});

test("a box is measured from its display's corner, in that display's pixels", () => {
  const box = { x: 1500, y: 300, w: 30, h: 20 };
  expect(dipBoundsToSceneLocal(box, short)).toEqual({ x: 120, y: 200, w: 60, h: 40 });
  expect(dipBoundsToSceneLocal(box, laptop)).toEqual(box); // this display reports no scale factor
});

import { expect, test } from "vitest";
import { clampRect, dimPath, isSelection, rectFrom } from "./snip.ts";

test("a drag gives the same rectangle whichever way it went, and stops at the screen's edge", () => {
  const [a, b] = [
    { x: 900, y: 500 },
    { x: -40, y: 20 },
  ];
  expect(rectFrom(a, b)).toEqual(rectFrom(b, a));
  expect(clampRect(rectFrom(a, b), 800, 600)).toEqual({ x: 0, y: 20, w: 800, h: 480 });
});

test("ignores a long, thin drag", () => {
  expect(isSelection({ x: 0, y: 0, w: 10, h: 300 })).toBe(false);
  expect(isSelection({ x: 0, y: 0, w: 16, h: 16 })).toBe(true);
});

test("cuts the selection out of the dimming with round corners, also when it is thin", () => {
  expect(dimPath(null, 100, 50)).toBe("M0 0H100V50H0Z");
  expect(dimPath({ x: 20, y: 10, w: 10, h: 4 }, 100, 50)).toBe(
    "M0 0H100V50H0ZM22 10H28A2 2 0 0 1 30 12V12A2 2 0 0 1 28 14H22A2 2 0 0 1 20 12V12A2 2 0 0 1 22 10Z",
  );
});

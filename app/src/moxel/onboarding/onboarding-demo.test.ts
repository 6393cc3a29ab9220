/*
 * Checks that a button's page rectangle becomes native pixels of its display, or nothing when no
 * part of it can be seen, and that the mark drawn around such a box takes a colour other than
 * white for the white skin.
 */
import { expect, test } from "vitest";
import type { Display } from "#main/shell/contract.ts";
import { buildOnboardingDemoBeats, demoTarget } from "./onboarding-demo.ts";

const display = { bounds: { x: -1000, y: 0, width: 1000, height: 800 }, scaleFactor: 2 } as Display;
const BUTTON = { x: 100, y: 200, w: 80, h: 20 };

test.each([
  { name: "a zoomed page", rect: BUTTON, zoom: 1.5, box: { x: 500, y: 700, w: 240, h: 60 } },
  { name: "a zoom of 0", rect: BUTTON, zoom: 0, box: { x: 400, y: 500, w: 160, h: 40 } },
  { name: "a button scrolled out of view", rect: { ...BUTTON, y: 900 }, zoom: 1, box: undefined },
  { name: "a hidden button", rect: { ...BUTTON, w: 0 }, zoom: 1, box: undefined },
  { name: "a malformed rectangle", rect: { ...BUTTON, x: "1" }, zoom: 1, box: undefined },
])("$name gives the box $box", ({ rect, zoom, box }) => {
  // At zoom 1.5 the left edge is -900 + 100 × 1.5 = -750, which is 250 points into the display and
  // 500 pixels at scale 2. A zoom of 0 counts as 1.
  const contentBounds = { x: -900, y: 50, width: 600, height: 500 };
  expect(demoTarget({ rect, zoom, contentBounds, displayFor: () => display })?.box).toEqual(box);
});

test.each([
  { skin: "purple", color: "purple" },
  { skin: "white", color: "coral" },
] as const)("a $skin Moxel marks the button in $color", ({ skin, color }) => {
  const target = { box: { x: 500, y: 700, w: 240, h: 60 }, viewBox: { w: 2000, h: 1600 }, k: 2 };
  expect(buildOnboardingDemoBeats({ ...target, skin })).toContainEqual(
    expect.objectContaining({ kind: "shape", color }),
  );
});

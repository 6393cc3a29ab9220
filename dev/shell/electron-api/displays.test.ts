import { expect, test } from "vitest";
import type { Display } from "#main/shell/contract.ts";
import { createPlainDesktop, plainDisplay } from "../desktop-port.ts";
import { createDisplays } from "./displays.ts";

const laptop = plainDisplay(1, { x: 0, y: 0, width: 1000, height: 600 }, 2);
const desk = plainDisplay(2, { x: 1000, y: -200, width: 1600, height: 900 });

test.each([
  { said: "inside the laptop", x: 900, y: 10, id: 1 },
  { said: "on the shared edge", x: 1000, y: 10, id: 2 },
  { said: "above the laptop, off every display", x: 300, y: -50, id: 1 },
])("a point $said belongs to display $id", ({ x, y, id }) => {
  const screen = createDisplays(createPlainDesktop([laptop, desk]));
  expect(screen.getDisplayNearestPoint({ x, y }).id).toBe(id);
});

test("a window belongs to the display that holds most of it, and scales with it", () => {
  const screen = createDisplays(createPlainDesktop([laptop, desk]));
  const rect = { x: 700, y: 100, width: 400, height: 50 };
  expect(screen.getDisplayMatching(rect).id).toBe(1);
  expect(() => screen.getDisplayMatching({ ...rect, x: 700.5 })).toThrow(TypeError);
  expect(screen.dipToScreenRect(null, rect)).toEqual({ x: 1400, y: 200, width: 800, height: 100 });
});

test.each([
  { said: "the laptop", point: { x: 700, y: 100 }, pixel: { x: 1400, y: 200 } },
  { said: "the display at its right", point: { x: 1010, y: 0 }, pixel: { x: 2010, y: -200 } },
  { said: "the display at its left", point: { x: -10, y: 5 }, pixel: { x: -15, y: 8 } },
])("points on $said convert to pixels and back", ({ point, pixel }) => {
  const left = plainDisplay(3, { x: -800, y: 0, width: 800, height: 600 }, 1.5);
  const screen = createDisplays(createPlainDesktop([laptop, desk, left]));
  expect(screen.dipToScreenPoint(point)).toEqual(pixel);
  expect(screen.screenToDipPoint(pixel)).toEqual(point);
});

test("added, removed and changed displays emit different events", () => {
  let displays = [laptop];
  let changed = () => {};
  const screen = createDisplays({
    ...createPlainDesktop(),
    displays: () => displays,
    onDisplaysChanged: (listener) => {
      changed = listener;
      return () => undefined;
    },
  });
  const told: unknown[] = [];
  const tell =
    (what: string) =>
    (_event: unknown, { id }: Display, how?: string[]) =>
      told.push([what, id, ...(how ?? [])]);
  screen.on("display-added", tell("added"));
  screen.on("display-removed", tell("removed"));
  screen.on("display-metrics-changed", tell("changed"));
  displays = [{ ...laptop, scaleFactor: 1 }, desk];
  changed();
  displays = [desk];
  changed();
  expect(told).toEqual([
    ["changed", 1, "scaleFactor"],
    ["added", 2],
    ["removed", 1],
  ]);
});

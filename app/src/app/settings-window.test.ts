/*
 * Checks where the Settings window opens within a work area, given the bounds it was last left at,
 * and how small it may become. A separate test uses a fake window to check that one refused
 * property does not stop the rest.
 */
import { expect, test, vi } from "vitest";
import type { Bounds } from "#main/shell/contract.ts";
import { applySettingsPosture, settingsWindowGeometry } from "./settings-window.ts";

const rect = (x: number, y: number, width: number, height: number): Bounds => ({
  x,
  y,
  width,
  height,
});
/**
 * This work area ends at y 860. A centred window of 960 by 680 gets x = (1440 - 960) / 2 = 240 and
 * y = 25 + 77.5, which rounds to 103.
 */
const SCREEN = rect(0, 25, 1440, 835);

// The expected bounds keep 16 points from each edge. A window 600 high can start no lower than 860
// - 16 - 600 = 244, and an area of 700 by 500 leaves 668 by 468, which then also replaces the
// usual minimum size.
test.each([
  { said: "the first time it stands in the middle", last: null, at: rect(240, 103, 960, 680) },
  {
    said: "half a point goes to the right",
    area: rect(0, 0, 1001, 800),
    last: null,
    at: rect(21, 60, 960, 680),
  },
  {
    said: "it opens where it was left",
    last: rect(300.4, 60, 900, 700),
    at: rect(300, 60, 900, 700),
  },
  {
    said: "off an edge it is pulled in",
    last: rect(2, 700, 900, 600),
    at: rect(16, 244, 900, 600),
  },
  {
    said: "on a removed display it returns to the default position",
    last: rect(1440, 25, 900, 700),
    at: rect(240, 103, 960, 680),
  },
  {
    said: "larger than the screen, it is shrunk to fit",
    last: rect(-100, 0, 3000, 2000),
    at: rect(16, 41, 1408, 803),
  },
  {
    said: "invalid saved bounds fall back to the default",
    last: rect(Number.NaN, 0, 900, 700),
    at: rect(240, 103, 960, 680),
  },
  {
    said: "a small screen gets all it can show",
    area: rect(0, 0, 700, 500),
    last: null,
    at: rect(16, 16, 668, 468),
    least: [668, 468],
  },
])("$said", ({ area = SCREEN, last, at, least = [760, 520] }) => {
  expect(settingsWindowGeometry({ workArea: area, last })).toEqual({
    bounds: at,
    minWidth: least[0],
    minHeight: least[1],
  });
});

test("applies the other properties when the system refuses one", () => {
  const win = {
    isDestroyed: () => false,
    setAlwaysOnTop: vi.fn(() => {
      throw new Error("no");
    }),
    setVisibleOnAllWorkspaces: vi.fn(),
    setResizable: vi.fn(),
    setMinimumSize: vi.fn(),
    setHasShadow: vi.fn(),
    setTitle: vi.fn(),
  };
  applySettingsPosture(win);
  expect(win.setTitle).toHaveBeenCalledWith("Ottervale");
  expect(win.setMinimumSize).toHaveBeenCalledWith(760, 520);
});

/*
 * Checks which displays listDisplays picks, in what order, and what is left when a system call
 * throws. The cases share one screen of four displays and replace only the getter they break.
 */
import { expect, test } from "vitest";
import type { Display } from "#main/shell/contract.ts";
import { listDisplays } from "./displays.ts";

const display = (id: number) => ({ id }) as Display;
const unreadable = (): never => {
  throw new Error("unreadable");
};

test.each([
  {
    name: "the pointer's display leads, and three take part",
    broken: {},
    listed: ["3*", "1", "2"],
  },
  {
    name: "a question about the main display has it lead, wherever the pointer is",
    broken: {},
    how: { mainLeads: true },
    listed: ["1*", "2", "3"],
  },
  {
    name: "without a pointer the system's order holds",
    broken: { getCursorScreenPoint: unreadable },
    listed: ["1", "2", "3"],
  },
  {
    name: "without a list the primary display stands in",
    broken: { getAllDisplays: unreadable },
    listed: ["primary*"],
  },
])("$name", ({ broken, how, listed }) => {
  const screen = {
    // The pointer's display (3) and the primary (1) differ, so the result shows which one led.
    // Sorting moves 3 ahead of 1, 2 and 4, and the cap of three then drops 4.
    getAllDisplays: () => [1, 2, 3, 4].map(display),
    getPrimaryDisplay: () => display(1),
    getDisplayNearestPoint: () => display(3),
    getCursorScreenPoint: () => ({ x: 0, y: 0 }),
    ...broken,
  };
  const displays = listDisplays(screen, how);
  expect(displays.map(({ id, isCursorDisplay }) => `${id}${isCursorDisplay ? "*" : ""}`)).toEqual(
    listed,
  );
});

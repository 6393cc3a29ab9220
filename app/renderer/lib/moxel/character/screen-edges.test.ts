/*
 * Pins how a query string picks the corner or the notch, where the flight home ends, and which CSS
 * lengths move the pill clear of the system's bars.
 */
import { expect, test } from "vitest";
import { dockFromQuery, dockOffset, pillOffsets } from "./screen-edges.ts";

test("only an exact query selects the corner", () => {
  const queries = ["?resident=1&dock=corner", "?dock=Corner", "?undock=corner", undefined];
  expect(queries.map(dockFromQuery)).toEqual(["corner", "notch", "notch", "notch"]);
});

test("the way home ends just past the edge", () => {
  // Half of 1440 less 1000 is -280; 0.3 of 104 above the top edge gives -31.2 - 700, which rounds
  // to -731.
  expect(dockOffset("notch", 1000, 700, { h: 104 }, 1440, 900)).toEqual({ tx: -280, ty: -731 });
  expect(dockOffset("corner", 1800, 1000, { h: 100 }, 1920, 1080)).toEqual({ tx: 96, ty: 110 });
  expect(dockOffset("corner", 1800, 1000, {}, 1920, 1080)).toEqual({ tx: 96, ty: 80 });
});

// A bar adds to the 24-point margin, so 48 gives 72px; a zero, negative or absent bar gives an
// empty string.
test.each([
  { inset: { bottom: 48, left: 60, right: 5 }, corner: "br", expected: ["72px", "29px", ""] },
  { inset: { bottom: 48, left: 60, right: 5 }, corner: "bl", expected: ["72px", "", "84px"] },
  { inset: { bottom: 0, right: -3 }, corner: "br", expected: ["", "", ""] },
  { inset: null, corner: "bl", expected: ["", "", ""] },
])("the pill at $corner clears $inset", ({ inset, corner, expected }) => {
  const { bottom, right, left } = pillOffsets(inset, corner);
  expect([bottom, right, left]).toEqual(expected);
});

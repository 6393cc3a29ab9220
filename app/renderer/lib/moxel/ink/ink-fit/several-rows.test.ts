import { expect, test } from "vitest";
import { growBox, unionOf, type Box } from "#page/lib/common/geometry.ts";
import type { MarkBeat } from "../mark-kit/index.ts";
import { fitMark } from "./index.ts";

/** Seven rows of a budget: what it is for, who sees to it, and the sum. */
const rows = Array.from({ length: 7 }, (_, at): Box[] => [
  { x: 988, y: 599 + 35 * at, w: 60 + 20 * (at % 4), h: 12 },
  { x: 1208, y: 599 + 35 * at, w: 28, h: 12 },
  { x: 1370, y: 599 + 35 * at, w: 24, h: 10 },
]);

test.each([
  { what: "three rows", meant: rows.slice(1, 4) },
  { what: "one row", meant: rows.slice(2, 3) },
  {
    what: "three names in the first column",
    meant: rows.slice(1, 4).map((row) => row.slice(0, 1)),
  },
])("a box drawn around $what of a table marks them all", ({ meant }) => {
  const all = unionOf(meant.flat()) ?? expect.fail("The table has words.");
  const { x, y, w, h } = growBox(all, 8);
  const drawn: MarkBeat = {
    kind: "shape",
    shape: "rect",
    coords: [
      [x, y],
      [x + w, y + h],
    ],
    label: "",
  };
  const marked = [true, false].map((clean) => fitMark(drawn, rows.flat(), { clean }).box);
  expect(marked).toEqual([all, all]);
});

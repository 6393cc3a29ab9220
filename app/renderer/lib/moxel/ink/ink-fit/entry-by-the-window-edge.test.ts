import { expect, test } from "vitest";
import { boxesIntersect, growBox, unionOf, type Box } from "#page/lib/common/geometry.ts";
import type { MarkBeat } from "../mark-kit/index.ts";
import { fitMark, pageInk } from "./index.ts";

/** A mail list at the left edge of its window, as it is measured on the screen: the edge is read along with the words. */
const EDGE = { x: 59, y: 79, w: 2, h: 543 };
const mails = Array.from({ length: 5 }, (_, at): Box[] => [
  { x: 80, y: 137 + 58 * at, w: 96, h: 12 },
  { x: 80, y: 155 + 58 * at, w: 132, h: 14 },
]);

test("a box drawn around one entry of a list marks that entry, and not the window", () => {
  const boxes = [EDGE, ...mails.flat()];
  const [cols, cellPx] = [60, 24];
  const cells = Array.from({ length: cols * 30 }, (_, i) => {
    const cell = { x: (i % cols) * cellPx, y: Math.floor(i / cols) * cellPx, w: cellPx, h: cellPx };
    return boxes.some((box) => boxesIntersect(box, cell)) ? 1 : 0;
  });
  const meant = unionOf(mails[1] ?? []) ?? expect.fail("The list has entries.");
  const { x, y, w, h } = growBox(meant, 8);
  const drawn: MarkBeat = {
    kind: "shape",
    shape: "rect",
    coords: [
      [x, y],
      [x + w, y + h],
    ],
    label: "",
  };
  const { words } = pageInk({ cols, cellPx, cells }, boxes);
  expect(fitMark(drawn, words, { clean: true }).box).toEqual(meant);
});

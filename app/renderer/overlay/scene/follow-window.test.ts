import { expect, test } from "vitest";
import { createWindowFollower } from "./follow-window.ts";
import { type InkBeat, mountScene } from "./layer.ts";

const markAt = (x: number, more: Partial<InkBeat> = {}): InkBeat => ({
  kind: "shape",
  shape: "rect",
  coords: [],
  label: "",
  box: { x, y: 300, w: 80, h: 40 },
  ...more,
});
const unread = markAt(500);
const fileMenu = {
  kind: "point",
  x: 80,
  y: 10,
  label: "File",
  groundRole: "AXMenuBarItem",
  bounds: { x: 60, y: 0, w: 40, h: 20 },
} as const;

test.each([
  ["cannot be read at first", unread, unread],
  ["is in the menu bar", markAt(40), markAt(40, { __menu: true })],
  ["is a menu that is pointed at", fileMenu, { ...fileMenu }],
])("ink stays on the moved window when the next element %s", (_name, was, now) => {
  const layer = mountScene(document.body, 1, { w: 2400, h: 1600 });
  layer.chipBoxes.push({ x: 100, y: 200, w: 60, h: 20 });
  const follow = createWindowFollower();
  const moves = [
    follow(layer, markAt(100), markAt(800)),
    follow(layer, was, now),
    follow(layer, unread, markAt(1200)),
  ];
  expect(moves.map(({ x }) => x)).toEqual([700, 700, 700]);
  expect(layer.chipBoxes[0]?.x).toBe(800);
});

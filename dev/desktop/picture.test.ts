import { PNG } from "pngjs";
import { expect, onTestFinished, test } from "vitest";
import { createDesktop } from "./desktop.ts";
import { createPainter } from "./picture.ts";
import type { Rect } from "./scene.ts";
import { scenes } from "./scenes.ts";

test("boxes and words match the picture on displays of different scale", async () => {
  const displays = [
    { id: 1, label: "", at: { x: 0, y: 0, width: 760, height: 420 }, scale: 2 },
    { id: 2, label: "", at: { x: -1600, y: -120, width: 720, height: 640 }, scale: 1 },
  ];
  const desk = createDesktop({ ...scenes.morning, displays });
  const painter = createPainter(desk);
  onTestFinished(() => painter.close());
  for (const { id, at: display, scale } of desk.state.scene.displays) {
    const picture = PNG.sync.read((await painter.picture(id)) ?? Buffer.alloc(0));
    expect([picture.width, picture.height]).toEqual([
      display.width * scale,
      display.height * scale,
    ]);
    const pixel = (x: number, y: number) => {
      const i = (Math.round(y) * picture.width + Math.round(x)) * 4;
      return picture.data.readUIntBE(i, 3);
    };
    const native = ({ x, y, width, height }: Rect) => ({
      left: (x - display.x) * scale,
      top: (y - display.y) * scale,
      right: (x + width - display.x) * scale,
      bottom: (y + height - display.y) * scale,
    });

    // a button's fill starts and ends exactly at its box
    const button = desk.find(id === 1 ? "Style" : "Delete");
    if (!button) throw new Error("no button");
    const { left, top, right, bottom } = native(button.at);
    const middle = (top + bottom) / 2;
    for (const [inside, outside] of [
      [pixel(left, middle), pixel(left - 1, middle)],
      [pixel(right - 1, middle), pixel(right, middle)],
      [pixel(left + 20, top), pixel(left + 20, top - 1)],
      [pixel(left + 20, bottom - 1), pixel(left + 20, bottom)],
    ])
      expect(inside).not.toBe(outside);

    // a long word's ink fills its box: it reaches into the last points of each side, and not past them
    const word = desk.words().find((one) => one.text === (id === 1 ? "neighbours," : "caretaker"));
    const box = native(word?.at ?? display);
    const inked = (x: number) => {
      const paper = pixel(box.left - 3 * scale, box.top);
      for (let y = box.top; y < box.bottom; y++) if (pixel(x, y) !== paper) return true;
      return false;
    };
    const columns = (from: number, to: number) =>
      Array.from({ length: Math.round(to - from) }, (_, i) => inked(from + i));
    expect(columns(box.left, box.left + 2 * scale)).toContain(true);
    expect(columns(box.right - 2 * scale, box.right)).toContain(true);
    expect(columns(box.left - 2 * scale, box.left - scale / 2)).not.toContain(true);
    expect(columns(box.right + scale, box.right + 3 * scale)).not.toContain(true);
  }

  // what changes on one display costs the other nothing
  const pictures = () => Promise.all([painter.picture(1), painter.picture(2)]);
  const [first, second] = await pictures();
  desk.click({ x: 300, y: 300 }, { button: "right" });
  const [changed, unchanged] = await pictures();
  expect(changed?.equals(first ?? Buffer.alloc(0))).toBe(false);
  expect(unchanged).toBe(second);
});

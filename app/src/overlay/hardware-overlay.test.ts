import { EventEmitter } from "node:events";
import { expect, test } from "vitest";
import { createHardwareOverlay } from "./hardware-overlay.ts";

function backend({ made = true, drawn = true, presents = true } = {}) {
  const calls: string[] = [];
  const note =
    <T>(name: string, answer: T) =>
    (...args: unknown[]) => {
      calls.push([name, ...args].join(" "));
      return answer;
    };
  const surface = {
    createOverlay: note("create", { ok: made }),
    destroyOverlay: note("destroy", true),
    setPosition: note("move", true),
    setSize: note("size", true),
    isActive: () => true,
    renderText: note("text", drawn ? ({ ok: true } as const) : ({ ok: false } as const)),
    clear: note("clear", { ok: true } as const),
    renderMultiLineText: note("lines", { ok: true } as const),
    renderRegion: note("region", { ok: true } as const),
    clearRegion: note("clear region", { ok: true } as const),
    clearAllRegions: note("clear all", { ok: true } as const),
    ...(presents && { present: note("present", true) }),
  };
  return { surface, calls };
}

function windowAt(x: number, y: number) {
  const at = { x, y, width: 800, height: 600 };
  return Object.assign(new EventEmitter(), { at, isDestroyed: () => false, getBounds: () => at });
}

test("the surface follows its window, can be drawn on, and is destroyed with it", () => {
  const { surface, calls } = backend();
  const overlay = createHardwareOverlay(surface);
  const win = windowAt(10, 20);
  overlay.syncOverlay(win);
  overlay.syncOverlay(win);
  Object.assign(win.at, { x: 30, width: 900 });
  win.emit("resize");
  expect(overlay.renderContent("hi", 1, 2, 12, "ink")).toBe(true);
  win.emit("closed");
  expect(calls).toEqual([
    "create 10 20 800 600",
    "size 900 600",
    "move 30 20",
    "clear",
    "text hi 1 2 12 ink",
    "present",
    "destroy",
  ]);
  expect([overlay.isActive(), overlay.clearContent(), win.eventNames()]).toEqual([
    false,
    false,
    [],
  ]);
});

test("creates no surface if it cannot be drawn on", () => {
  const { surface, calls } = backend({ presents: false });
  const overlay = createHardwareOverlay(surface);
  const win = windowAt(0, 0);
  overlay.syncOverlay(win);
  expect([overlay.isActive(), overlay.renderContent("hi", 0, 0, 12, "ink")]).toEqual([
    false,
    false,
  ]);
  overlay.destroy(); // the addon's drawer is destroyed anyway
  expect([calls, win.eventNames()]).toEqual([["destroy"], []]);

  const refused = createHardwareOverlay(backend({ made: false }).surface);
  refused.syncOverlay(win);
  expect([refused.isActive(), win.eventNames()]).toEqual([false, []]);
});

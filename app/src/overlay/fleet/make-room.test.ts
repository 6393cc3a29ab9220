import { EventEmitter } from "node:events";
import { expect, test } from "vitest";
import type { ShellWindow } from "#main/shell/contract.ts";
import { createMakeRoom } from "./make-room.ts";

test("cards keep off the Edit Studio's question box while it can be typed into", () => {
  const told: unknown[] = [];
  const home = { getBounds: () => ({ x: 100, y: 0 }) } as ShellWindow;
  const room = createMakeRoom({
    primaryOverlay: () => home,
    informOverlay: (_, place, payload) => told.push([place, payload]),
    onBuilt: () => () => {},
  } as Parameters<typeof createMakeRoom>[0]);
  const now = { isInFront: true, asks: true };
  const studio = Object.assign(new EventEmitter(), {
    isDestroyed: () => false,
    isVisible: () => true,
    isMinimized: () => false,
    isFocused: () => now.isInFront,
    getBounds: () => ({ x: 240, y: 75, width: 1160, height: 776 }),
  });
  const show = () => room.forStudio(studio as unknown as ShellWindow, () => now.asks);
  const box = ["overlay:studio", { at: { x: 980, y: 667, w: 320, h: 184 } }];
  const none = ["overlay:studio", { at: null }];

  show();
  now.isInFront = false;
  studio.emit("blur");
  now.isInFront = true;
  studio.emit("focus");
  now.asks = false; // a plan
  show();
  expect(told).toEqual([box, none, box, none]);
});

import { EventEmitter } from "node:events";
import { expect, test } from "vitest";
import type { ShellWindow } from "#main/shell/contract.ts";
import { createMakeRoom } from "./make-room.ts";

function fixture() {
  const told: unknown[] = [];
  // The overlay starts at x 100, so global and overlay coordinates differ and a missing
  // subtraction would show.
  const home = { getBounds: () => ({ x: 100, y: 0 }) } as ShellWindow;
  const room = createMakeRoom({
    primaryOverlay: () => home,
    informOverlay: (_, place, payload) => told.push([place, payload]),
    onBuilt: () => () => {},
  } as Parameters<typeof createMakeRoom>[0]);
  const now = { isInFront: true, isVisible: true };
  const win = Object.assign(new EventEmitter(), {
    isDestroyed: () => false,
    isVisible: () => now.isVisible,
    isMinimized: () => false,
    isFocused: () => now.isInFront,
    getBounds: () => ({ x: 240, y: 75, width: 1160, height: 776 }),
  });
  return { room, now, told, win, shown: win as unknown as ShellWindow };
}

test("cards keep off the Edit Studio's question box while it can be typed into", () => {
  const { room, now, told, win, shown } = fixture();
  let asks = true;
  const show = () => room.forStudio(shown, () => asks);
  // x is 240 + 1160 - 320 - 100 = 980, and y is 75 + 776 - 184 = 667.
  const box = ["overlay:studio", { at: { x: 980, y: 667, w: 320, h: 184 } }];
  const none = ["overlay:studio", { at: null }];

  show();
  now.isInFront = false;
  win.emit("blur");
  now.isInFront = true;
  win.emit("focus");
  asks = false; // a plan
  // Listeners were attached by the first call only, so this one just looks again and adds one
  // message.
  show();
  expect(told).toEqual([box, none, box, none]);
});

test("cards keep off the main window's question box only while its page shows it", () => {
  const { room, now, told, win, shown } = fixture();
  // y is 75 + 776 - 72 = 779; x is 240 - 100 = 140.
  const box = ["overlay:ask-box", { at: { x: 140, y: 779, w: 1160, h: 56 } }];
  const none = ["overlay:ask-box", { at: null }];

  room.forAskBox(shown, true);
  now.isVisible = false;
  win.emit("hide");
  now.isVisible = true;
  win.emit("show");
  room.forAskBox(shown, false); // another page
  // The move listener stays attached after the page changes, so it reports null a second time.
  win.emit("move");
  expect(told).toEqual([box, none, box, none, none]);
});

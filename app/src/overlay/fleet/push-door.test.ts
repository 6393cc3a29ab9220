/*
 * Plays a page that is still loading: pushes wait in the door's queue until the emitter fires
 * did-finish-load, and `received` then shows which ones survived.
 */
import { EventEmitter } from "node:events";
import { expect, test } from "vitest";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { createOverlayDoor } from "./push-door.ts";

function loadingPage() {
  const received: unknown[] = [];
  const webContents = Object.assign(new EventEmitter(), {
    isDestroyed: () => false,
    isCrashed: () => false,
    send: (channel: string, payload: unknown) => received.push([channel, payload]),
  });
  const win = { webContents, isDestroyed: () => false } as unknown as ShellWindow;
  const door = createOverlayDoor(createTestSecrets(), () => "show");
  // Must come before any push; without a queue the door would send at once.
  door.awaitLoad(win);
  return { win, door, received, load: () => webContents.emit("did-finish-load") };
}

test("a drawing whose talk keys came up before the page had loaded never takes the mouse", () => {
  const { win, door, received, load } = loadingPage();
  door.sendOverlayEvent(win, "overlay:draw-start", { mode: "select" });
  door.sendOverlayEvent(win, "overlay:draw-start", { mode: "talk" });
  // While the page loads, this removes the queued talk drawing and is not queued itself, so
  // neither message arrives. The select drawing stays, because draw-end cancels only talk mode.
  door.tellOverlay(win, "overlay:draw-end");
  load();
  expect(received).toEqual([["overlay:draw-start", { mode: "select" }]]);
});

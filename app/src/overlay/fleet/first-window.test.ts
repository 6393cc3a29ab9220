import { expect, test, vi } from "vitest";
import type { OverlayArea } from "#main/platform/types.ts";
import type { Display, Shell } from "#main/shell/contract.ts";
import { openFirstWindow } from "./first-window.ts";

const bounds = { x: 1440, y: 0, width: 1920, height: 1080 };
const display = { id: 7, bounds, workArea: bounds, scaleFactor: 2 } as Display;

function open() {
  const win = { isDestroyed: () => false, destroy: vi.fn() };
  const shell = {
    BrowserWindow: function BrowserWindow() {
      return win;
    },
    screen: { getPrimaryDisplay: () => display },
  } as unknown as Shell;
  const area = { startBackground: () => null, screenFrame: () => null } as unknown as OverlayArea;
  return { win, first: openFirstWindow(shell, area) };
}

test("the display takes the window once, and it is not closed afterwards", () => {
  const { win, first } = open();
  expect(first.take(display)).toBe(win);
  expect(first.take(display)).toBeNull();
  first.discard();
  expect(win.destroy).not.toHaveBeenCalled();
});

test("a window for a display that has changed since is not used, but closed", () => {
  const { win, first } = open();
  expect(first.take({ ...display, scaleFactor: 1 })).toBeNull();
  first.discard();
  expect(win.destroy).toHaveBeenCalledOnce();
});

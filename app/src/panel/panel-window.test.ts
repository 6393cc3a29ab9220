/*
 * Runs the panel window against a fake shell, screen and clock. Views go in through `show`, page
 * sizes through `resize`, and focus or display events through the emitters; the tests then read
 * the window's bounds, its visibility and on-top flag, and the events reported back. The fake
 * window's state is changed by both the panel and the test, so the order of calls and clock steps
 * matters.
 */
import { EventEmitter } from "node:events";
import { expect, test, vi } from "vitest";
import type { PanelBackdrop, PanelState, PanelView } from "#bridge/types/panel.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { Shell, ShellWindow } from "#main/shell/contract.ts";
import type { Rect } from "#page/lib/common/geometry.ts";
import { createPanelWindow, type PanelWindowDeps } from "./panel-window.ts";

const SCREEN = { x: 0, y: 0, width: 1920, height: 1080 };
const HOME = { id: 1, bounds: SCREEN, workArea: { ...SCREEN, height: 1032 }, scaleFactor: 1 };
const BELOW = { id: 2, bounds: { ...SCREEN, y: 1080 }, workArea: { ...SCREEN, y: 1080 } };

/** A fake window system with one window, whose focus the test controls. */
function panel({ backdrop = "solid" as PanelBackdrop, displays = [HOME] as object[] } = {}) {
  const clock = createTestClock();
  const is = { visible: false, focused: false, onTop: false };
  let at: Rect = { x: 0, y: 0, width: 0, height: 0 };
  const states: PanelState[] = [];
  const window = Object.assign(new EventEmitter(), {
    webContents: Object.assign(new EventEmitter(), {
      setWindowOpenHandler() {},
      focus() {},
      send: (_channel: string, state: PanelState) => void states.push(state),
    }),
    isDestroyed: () => false,
    isVisible: () => is.visible,
    isFocused: () => is.focused,
    show: () => void (is.visible = true),
    showInactive: () => void (is.visible = true),
    hide: () => void (is.visible = false),
    focus() {},
    moveTop() {},
    destroy() {},
    setAlwaysOnTop: (on: boolean) => void (is.onTop = on),
    getBounds: () => at,
    setBounds: (to: Rect) => void (at = to),
    setShape() {},
    getNativeWindowHandle: () => Buffer.alloc(8),
    loadFile: async () => {},
  });
  const screen = Object.assign(new EventEmitter(), {
    getPrimaryDisplay: () => displays[0],
    getAllDisplays: () => displays,
  });
  // Replaced when the panel asks to be brought to the front, so the test decides when that request
  // is answered.
  let settleFront = (_result: "fronted" | "refused") => {};
  const deps = {
    clock,
    shell: {
      screen: screen as unknown as Shell["screen"],
      BrowserWindow: function () {
        // A constructor that returns an object makes `new` yield it, so the panel gets this one
        // fake window.
        return window as unknown as ShellWindow;
      } as unknown as Shell["BrowserWindow"],
    },
    overlay: {
      panelBackdrop: () => backdrop,
      reduceMotion: () => false,
      bringFront: () =>
        new Promise((done) => {
          settleFront = (result) => done({ ok: true, result });
        }),
    },
    stands: vi.fn(),
    isTalkOn: () => true,
  } satisfies PanelWindowDeps;
  const said: unknown[] = [];
  const onGone = vi.fn();
  const host = createPanelWindow({ onPage: (event) => said.push(event), onGone }, deps);
  return {
    ...host,
    clock,
    is,
    said,
    onGone,
    window,
    screen,
    states,
    stands: deps.stands,
    front: async (result: "fronted" | "refused") => {
      settleFront(result);
      // Awaiting the clock gives the code that waits on the promise a turn before the test goes
      // on.
      await clock.advance(0);
    },
    at: () => at,
    show: (view: PanelView, { front = false } = {}) =>
      host.apply({
        view,
        model: {
          phase: "idle",
          steps: [],
          pills: [],
          draft: { seq: 0, text: "" },
          skin: "",
          card: null,
        },
        ...(front && { front }),
      }),
    focus: (on: boolean) => {
      // Set before the event, so a handler that asks isFocused sees the new state.
      is.focused = on;
      window.emit(on ? "focus" : "blur");
    },
  };
}
/**
 * The typing box at rest: 30% of 1920 wide, 12 points from the right edge and 8 above the taskbar
 * (1032 - 8 - 143 = 881).
 */
const BOX = { x: 1332, y: 881, width: 576, height: 143 };

test("a click elsewhere closes the box, but focus changes while it opens do not", async () => {
  const { show, focus, said, front } = panel();
  show("compose", { front: true });
  focus(false); // the app that received the keys keeps the focus for a moment
  focus(true);
  focus(false);
  expect(said).toEqual([]);
  focus(true);
  // From here the box counts as opened, and the next blur is a dismissal.
  await front("fronted");
  focus(false);
  expect(said).toEqual([{ event: "dismiss" }]);
  show("status");
  focus(true);
  focus(false);
  expect(said).toHaveLength(1);
});

test("with a solid backdrop the window stays still, and hides once the card has sunk", async () => {
  const { show, at, is, clock, resize, stands } = panel();
  show("compose");
  expect(at()).toEqual({ ...BOX, height: 151 });
  resize({ height: 200, width: 90 });
  // The window is 200 + 8 = 208 high with the gap, so its top moves to 1032 - 208 = 824. The
  // reported width of 90 has no effect on the typing box.
  expect(at()).toEqual({ ...BOX, y: 824, height: 208 });
  expect(stands).toHaveBeenLastCalledWith({ ...BOX, y: 824, height: 200 });
  show("closed");
  await clock.advance(150);
  show("closed"); // a late draft does not delay the hide
  expect(is.visible).toBe(true);
  // This is 200 ms after the first close; had the repeated close restarted the wait, the window
  // would stay visible for longer.
  await clock.advance(50);
  expect(is.visible).toBe(false);
  expect(stands).toHaveBeenLastCalledWith(null);
  show("status");
  show("closed");
  // Showing a view again must cancel the pending hide.
  show("card");
  await clock.advance(500);
  expect(is.visible).toBe(true);
});

test("with the glass backdrop the window itself rises from behind the taskbar and sinks back", async () => {
  const { show, at, is, clock } = panel({ backdrop: "acrylic" });
  show("compose");
  // It starts at 881 + 143 + 8 = 1032 and not on top, so that the taskbar covers it while it
  // rises.
  expect([at(), is.onTop, is.visible]).toEqual([{ ...BOX, y: 1032 }, false, true]);
  await clock.advance(120);
  // Seven of the 15 frames have run. Even motion would be at about 962; easing out is already
  // further.
  expect(at().y).toBeLessThan(950);
  await clock.advance(120);
  expect([at(), is.onTop]).toEqual([BOX, true]);

  show("closed");
  await clock.advance(80);
  const { y } = at();
  expect(y).toBeGreaterThan(BOX.y);
  show("compose"); // interrupted, it rises from its current position
  expect(at().y).toBe(y);
  await clock.advance(240);
  expect(at()).toEqual(BOX);
  show("closed");
  await clock.advance(160);
  expect([is.visible, is.onTop]).toEqual([false, true]);
});

// The times are multiples of the 16 ms frame, so the display is missing for exactly one frame: the
// 1st, 8th or 15th.
test.each([
  { frame: "first", goneAt: 0 },
  { frame: "middle", goneAt: 112 },
  { frame: "last", goneAt: 224 },
])("finishes rising when the display is missing for the $frame frame", async ({ goneAt }) => {
  // The fake screen reads this same array, so pop and push make the display vanish and return.
  const displays = [HOME];
  const { show, at, is, clock } = panel({ backdrop: "acrylic", displays });
  show("compose");
  await clock.advance(goneAt);
  displays.pop();
  await clock.advance(16);
  displays.push(HOME);
  await clock.advance(240);
  expect([at(), is.onTop]).toEqual([BOX, true]);
});

test("never crosses a display below", async () => {
  const { show, at, is, clock } = panel({ backdrop: "acrylic", displays: [HOME, BELOW] });
  show("compose");
  // Starting at 1032, the box would reach down to 1175 and show on the display that begins at
  // 1080, so it appears in place at once.
  expect([at(), is.onTop]).toEqual([BOX, true]);
  show("closed");
  await clock.advance(199);
  expect([at(), is.visible]).toEqual([BOX, true]);
  await clock.advance(1);
  expect(is.visible).toBe(false);
});

test("follows the taskbar to another edge, and sinks behind it there", async () => {
  // A copy, because the test changes its work area and HOME is shared.
  const home = { ...HOME };
  const { show, at, clock, screen } = panel({ backdrop: "acrylic", displays: [home] });
  show("compose");
  await clock.advance(240);
  home.workArea = { ...SCREEN, y: 48, height: 1032 };
  screen.emit("display-metrics-changed");
  expect(at()).toEqual({ ...BOX, y: 56 });
  show("closed");
  await clock.advance(160);
  // Hidden behind a top taskbar, the card lies its own height plus the gap, 143 + 8 = 151, above
  // its place at 56.
  expect(at().y).toBe(56 - 151);
});

// A notice's width is held between 120 and 460 points.
test.each([
  { wish: 90, width: 120 },
  { wish: 300, width: 300 },
  { wish: 500, width: 460 },
])("a notice that wants $wish points gets $width", ({ wish, width }) => {
  const { show, resize, at } = panel();
  show("card");
  resize({ height: 40, width: wish });
  expect(at().width).toBe(width);
});

test("reports a crashed page once, and never a window that was closed on purpose", () => {
  const lost = panel();
  lost.window.webContents.emit("render-process-gone", {}, { reason: "crashed" });
  lost.window.emit("closed");
  expect(lost.onGone.mock.calls).toEqual([["crashed"]]);
  const closed = panel();
  closed.close();
  closed.window.emit("closed");
  expect(closed.onGone).not.toHaveBeenCalled();
  // The screen outlives the window, so a listener left on it would keep running for a closed
  // panel.
  expect(closed.screen.listenerCount("display-added")).toBe(0);
});

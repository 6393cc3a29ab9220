/**
 * NAME     mark-window: the transparent window that is shown while the marking keys are held
 * PURPOSE  It receives the drag, so the frontmost app keeps its menus and selection.
 * SCOPE    Exports createMarkSurface.
 * NOTES    Unlike the overlays it takes the mouse over a whole display, so it must never be left open.
 */
import { helperDeadline } from "#main/platform/io.ts";
import type { SenderCheck } from "#main/app/channel-registry.ts";
import { keepOnItsPage } from "#main/app/page-window.ts";
import type { OverlayArea } from "#main/platform/types.ts";
import { createLog, type Log } from "#main/shared/log.ts";
import { inApp } from "#main/shared/paths.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { Bounds, Shell, ShellWindow } from "#main/shell/contract.ts";
import type { Band } from "./gates/overlay-layer.ts";
import { overlayFrameFor, glassWindowOptions } from "./glass-window.ts";

const markLog = createLog("mark");

/** A shorter hold counts as a tap. */
export const MIN_HOLD_MS = 120;
/** The page reports an area on mouse-up, which can come just after the keys are released. */
export const DRAIN_MS = 250;
/** A longer hold means that the key release was lost. */
export const MAX_HOLD_MS = 15_000;

export interface MarkSurface {
  readonly MIN_HOLD_MS: number;
  /** Shows the window on the display under the pointer, reusing it if it is up. Returns null if it cannot be built. */
  show(): ShellWindow | null;
  /** Hides the window at once. Returns how long it was shown, in ms. */
  hide(): number;
  isUp(): boolean;
  window(): ShellWindow | null;
  /** True if the sender is the page of the current window, or of the one just hidden. */
  isFrom: SenderCheck;
  /** Handles an area reported by the page. */
  region(area: unknown): void;
}

interface Deps {
  BrowserWindow: Shell["BrowserWindow"];
  screen: Pick<Shell["screen"], "getCursorScreenPoint" | "getDisplayNearestPoint">;
  clock: Pick<Clock, "monotonic" | "after">;
  area: () => Pick<OverlayArea, "screenFrame" | "markNotFullscreen">;
  /** The window level of the overlays. */
  topBand: () => Band;
  onRegion: (area: unknown) => unknown;
  log?: Log["warn"];
}

export function createMarkSurface(deps: Deps): MarkSurface {
  const { clock, log = markLog.warn } = deps;
  let win: ShellWindow | null = null;
  let draining: ShellWindow | null = null;
  let heldAt = 0;
  let stopDeadman = () => {};
  const isUp = () => win !== null && !win.isDestroyed();

  function show(): ShellWindow | null {
    if (isUp()) return win;
    const frame = frameUnderPointer();
    win = build(frame);
    if (!win) return null;
    heldAt = clock.monotonic();
    const query = { ox: String(frame.x), oy: String(frame.y) };
    win
      .loadFile(inApp("renderer", "mark.html"), { query })
      .catch((error: unknown) => log("load failed:", error));
    stopDeadman();
    stopDeadman = clock.after(helperDeadline(MAX_HOLD_MS), () => {
      log("the keys were never let go");
      hide();
    });
    win.show(); // does not take the focus: the window is not focusable
    return win;
  }

  /** Assumes that the user is looking at the display under the pointer. */
  function frameUnderPointer(): Bounds {
    const display = deps.screen.getDisplayNearestPoint(deps.screen.getCursorScreenPoint());
    return overlayFrameFor(display, deps.area());
  }

  function build(frame: Bounds): ShellWindow | null {
    let made: ShellWindow | null = null;
    try {
      made = new deps.BrowserWindow({
        ...glassWindowOptions(frame),
        acceptFirstMouse: true, // the press that begins a drag
      });
      keepOnItsPage(made);
      settle(made, frame);
      return made;
    } catch (error) {
      log("window build failed:", error);
      attempt(() => made?.destroy());
      return null;
    }
  }

  function settle(made: ShellWindow, frame: Bounds): void {
    made.setIgnoreMouseEvents(false);
    const { onTop, level, relativeLevel } = deps.topBand();
    made.setAlwaysOnTop(onTop, level, relativeLevel);
    attempt(() => void deps.area().markNotFullscreen(made.getNativeWindowHandle()));
    made.setBounds(frame); // changing the level may have moved it
    // Without the last flag the app's Dock tile would blink.
    const everywhere = { visibleOnFullScreen: true, skipTransformProcessType: true };
    made.setVisibleOnAllWorkspaces(true, everywhere);
    made.webContents.on("console-message", ({ level: weight, message, sourceId, lineNumber }) =>
      log(`page ${weight}: ${message} (${sourceId}:${lineNumber})`),
    );
  }

  function hide(): number {
    stopDeadman();
    const old = win;
    win = null;
    if (!old || old.isDestroyed()) return 0;
    old.hide();
    draining = old;
    clock.after(DRAIN_MS, () => {
      if (!old.isDestroyed()) old.destroy();
      if (draining === old) draining = null;
    });
    return clock.monotonic() - heldAt;
  }

  return {
    MIN_HOLD_MS,
    show,
    hide,
    isUp,
    window: () => (isUp() ? win : null),
    isFrom: ({ senderFrame }) =>
      [win, draining].some(
        (one) =>
          senderFrame !== null &&
          attempt(() => one && !one.isDestroyed() && one.webContents.mainFrame) === senderFrame,
      ),
    region: (area) => void deps.onRegion(area),
  };
}

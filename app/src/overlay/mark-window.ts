/**
 * NAME     mark-window: the see-through window that stands while the marking keys are held
 * PURPOSE  a drag over whatever app is in front lands here, and the app never notices: its menus and selection stay
 * SCOPE    createMarkSurface
 * NOTES    every other overlay lets the mouse through; this one takes it, over a whole display. It must never stay behind.
 */
import type { SenderCheck } from "#main/app/channel-registry.ts";
import { keepOnItsPage } from "#main/app/page-window.ts";
import type { OverlayArea } from "#main/platform/types.ts";
import { createLog, type Log } from "#main/shared/log.ts";
import { inApp } from "#main/shared/paths.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { Bounds, Shell, ShellWindow } from "#main/shell/contract.ts";
import type { Band } from "./gates/overlay-layer.ts";
import { _overlayFrameFor, glassWindowOptions } from "./glass-window.ts";

const markLog = createLog("mark");

/** Let go sooner, the keys were only tapped. */
export const MIN_HOLD_MS = 120;
/** The page tells of an area as the mouse button comes up, which may be just after the keys did. */
export const DRAIN_MS = 250;
/** Nobody holds keys for so long: their release was lost. */
export const MAX_HOLD_MS = 15_000;

export interface MarkSurface {
  readonly MIN_HOLD_MS: number;
  /** Over the display under the pointer. The same window while it is up; null when none could be built. */
  show(): ShellWindow | null;
  /** Out of sight at once. Answers how long it was up, in ms. */
  hide(): number;
  isUp(): boolean;
  window(): ShellWindow | null;
  /** Its own page sent this, from the window that is up or the one that has just gone. */
  isFrom: SenderCheck;
  /** What the page sent. */
  region(area: unknown): void;
}

interface Deps {
  BrowserWindow: Shell["BrowserWindow"];
  screen: Pick<Shell["screen"], "getCursorScreenPoint" | "getDisplayNearestPoint">;
  clock: Pick<Clock, "monotonic" | "after">;
  area: () => Pick<OverlayArea, "screenFrame" | "markNotFullscreen">;
  /** Where his own windows stand. */
  topBand: () => Band;
  onRegion?: (area: unknown) => unknown;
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
    stopDeadman = clock.after(MAX_HOLD_MS, () => {
      log("the keys were never let go");
      hide();
    });
    win.show(); // it cannot take the front: it is not focusable
    return win;
  }

  /** What the user looks at is where his pointer is. */
  function frameUnderPointer(): Bounds {
    const display = deps.screen.getDisplayNearestPoint(deps.screen.getCursorScreenPoint());
    return _overlayFrameFor(display, deps.area());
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
    made.setBounds(frame); // a change of level may have moved it
    // without the last flag the app's Dock tile would blink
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
    region: (area) => void deps.onRegion?.(area),
  };
}

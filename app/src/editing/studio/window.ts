/**
 * NAME     window: the window in which one edit is changed by hand
 * PURPOSE  It opens in the middle of the display that the pointer is on, where the user has just clicked.
 * SCOPE    createStudioWindow; boundsFor and windowOptions, which are pure
 */
import { CLEAR, keepOnItsPage, pagePreferences } from "#main/app/page-window.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { isNumber } from "#main/shared/values.ts";
import type { Bounds, Displays, ShellWindow, ShellWindows } from "#main/shell/contract.ts";

const log = createLog("studio");

const SIZE = { width: 1160, height: 776 };
const MIN = { width: 960, height: 640 };
/** Kept free on each side when the full size doesn't fit. */
const MARGIN = 24;
/** A page that crashes again this soon isn't loaded again. */
const RELOAD_INTERVAL_MS = 60_000;
/** From the click on another surface until the app hears of it. */
const JUST_LEFT_MS = 1500;
const FALLBACK_AREA = {
  x: 0,
  y: 0,
  width: SIZE.width + 2 * MARGIN,
  height: SIZE.height + 2 * MARGIN,
};
/** Shown until the page paints. */
const GROUND = { dark: "#1C1C1E", light: "#F5F5F7" };
/** Windows draws no buttons over a page by itself. Their grey can be read on both grounds. */
const WINDOWS_CONTROLS = { color: CLEAR, symbolColor: "#7C7C80", height: 36 };

export interface StudioWindow {
  /** Brings an open window to the front. Without the user's click, it takes no focus. */
  open(options?: { isAsked?: boolean }): ShellWindow;
  /** Lets the page of an open window read another edit afresh. */
  reload(): void;
  close(): void;
  /** Tells the page to read its state again. */
  changed(): boolean;
  isOpen(): boolean;
  /** It has the focus, or had it until a moment ago. */
  wasFocused(): boolean;
  window(): ShellWindow | null;
}

export interface StudioWindowDeps {
  clock: Pick<Clock, "after" | "monotonic">;
  BrowserWindow: ShellWindows;
  screen: Pick<Displays, "getCursorScreenPoint" | "getDisplayNearestPoint" | "getPrimaryDisplay">;
  /** How much of the primary display's right edge Moxel takes. The window's controls stay clear of it. */
  moxelRoom: () => number;
  /** The page's file. */
  page: string;
  /** The name of its browsing session, which is kept in memory only. */
  partition: string;
  dark: () => boolean;
  isMac: boolean;
  /** Called once a click is to bring the window forward. The app under the clicked card would otherwise return. */
  noteRaise: () => void;
  /** The window came to the front, perhaps with another edit. */
  onShown: (win: ShellWindow) => void;
  onClosed: () => void;
}

/** In the middle, but clear of `right` at the right edge where the display is wide enough. */
export function boundsFor(workArea: Bounds | undefined, right = 0): Bounds {
  const isUsable = isPositive(workArea?.width) && isPositive(workArea?.height);
  const area = workArea && isUsable ? workArea : FALLBACK_AREA;
  const clear = area.width - right >= MIN.width ? area.width - right : area.width;
  const width = fit(SIZE.width, MIN.width, clear);
  const height = fit(SIZE.height, MIN.height, area.height);
  const middle = (area.width - width) / 2;
  const furthest = clear - width;
  const x = middle <= furthest ? middle : furthest / 2;
  return {
    x: Math.round(area.x + x),
    y: Math.round(area.y + (area.height - height) / 2),
    width,
    height,
  };
}

const isPositive = (size: unknown): boolean => isNumber(size) && size > 0;

const fit = (want: number, min: number, room: number): number =>
  Math.round(Math.min(room, Math.max(min, Math.min(want, room - 2 * MARGIN))));

export function windowOptions({
  bounds,
  dark,
  isMac,
  partition,
}: {
  bounds: Bounds;
  dark: boolean;
  isMac: boolean;
  partition: string;
}) {
  const isInMemory = partition !== "" && !partition.startsWith("persist:");
  return {
    ...bounds,
    minWidth: MIN.width,
    minHeight: MIN.height,
    title: "Edit Studio",
    show: false,
    fullscreenable: false,
    titleBarStyle: isMac ? ("hiddenInset" as const) : ("hidden" as const),
    ...(!isMac && { titleBarOverlay: WINDOWS_CONTROLS }),
    backgroundColor: dark ? GROUND.dark : GROUND.light,
    webPreferences: {
      ...pagePreferences("studio"),
      spellcheck: false,
      ...(isInMemory && { partition }),
    },
  };
}

export function createStudioWindow(deps: StudioWindowDeps): StudioWindow {
  const { clock, BrowserWindow, screen, page, partition, dark, isMac, moxelRoom } = deps;
  const { onShown, onClosed } = deps;
  let current: ShellWindow | null = null;
  let leftAt = -Infinity;
  const live = () => (current && !current.isDestroyed() ? current : null);
  const bringForward = (win: ShellWindow, isAsked: boolean) => {
    if (isAsked) {
      attempt(() => win.show());
      attempt(() => win.focus());
    } else if (attempt(() => win.isVisible()) !== true) attempt(() => win.showInactive());
    attempt(() => onShown(win));
  };

  /** The user would be left with an empty window, which every request for the Studio only brings to the front. */
  function reloadAfterCrash(win: ShellWindow): void {
    let reloadedAt = -Infinity;
    win.webContents.on("render-process-gone", () => {
      log.error("the page crashed");
      // Not at once: the shell cannot load a page while it reports the crash.
      clock.after(0, () => {
        if (live() !== win) return;
        const isAgain = clock.monotonic() - reloadedAt < RELOAD_INTERVAL_MS;
        reloadedAt = clock.monotonic();
        attempt(() => (isAgain ? win.destroy() : win.webContents.reload()));
      });
    });
  }

  return {
    open({ isAsked = true } = {}) {
      if (isAsked) attempt(deps.noteRaise);
      const shown = live();
      if (shown) {
        bringForward(shown, isAsked);
        return shown;
      }
      const display = attempt(() => screen.getDisplayNearestPoint(screen.getCursorScreenPoint()));
      const isMoxels = display?.id === attempt(() => screen.getPrimaryDisplay().id);
      const bounds = boundsFor(display?.workArea, isMoxels ? attempt(moxelRoom) : 0);
      const options = windowOptions({ bounds, dark: attempt(dark) === true, isMac, partition });
      const win = new BrowserWindow(options);
      current = win;
      keepOnItsPage(win);
      reloadAfterCrash(win);
      win.on("blur", () => (leftAt = clock.monotonic()));
      win.once("ready-to-show", () => {
        if (live() !== win) return;
        // It opens on the Space in front, and stays there. Only a click brings it over a full-screen one.
        attempt(() => win.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: isAsked }));
        bringForward(win, isAsked);
        attempt(() => win.setVisibleOnAllWorkspaces(false));
      });
      win.on("closed", () => {
        if (current === win) current = null;
        attempt(onClosed);
      });
      win.loadFile(page).catch((error: unknown) => {
        if (live() === win) log.error("the page did not load:", error);
      });
      return win;
    },
    reload() {
      attempt(() => live()?.webContents.reload());
    },
    close() {
      attempt(() => live()?.close());
    },
    changed() {
      const win = live();
      return attempt(() => (win?.webContents.send("studio:state-changed"), win !== null)) === true;
    },
    isOpen: () => live() !== null,
    wasFocused: () =>
      live()?.isFocused() === true ||
      (live() !== null && clock.monotonic() - leftAt < JUST_LEFT_MS),
    window: live,
  };
}

/**
 * NAME     own-surfaces: reports which parts of the screen belong to this app
 * PURPOSE  An agent run never clicks or reads what Moxel draws, but still reaches the apps beneath the overlays.
 * SCOPE    Exports createOwnSurfaces, for the overlay's painted-area reports and the computer-use lane.
 */
import { growBox, translateBox, type Box } from "#page/lib/common/geometry.ts";
import { readBox } from "./boxes.ts";
import type { ControlBoxes } from "./ipc/walk.ts";
import { attempt } from "#main/shared/errors.ts";
import type { ShellWindow } from "#main/shell/contract.ts";

const CU_PAINTED_MAX = 64;
const CU_PAINT_PAD = 4;
const FAR = 20_000;

export interface OwnSurfaces {
  cuOnPainted(win: ShellWindow, areas: unknown): void;
  /** Returns the areas where this app would handle a click itself. */
  cuCardRects(): Box[];
  /**
   * `windows` are the numbers of the windows that a run ignores; `rects` are the areas in them that it must
   * still avoid.
   */
  cuOwnSurfaces(): { windows: number[]; rects: Box[] };
}

interface Deps {
  overlays: () => ShellWindow[];
  /** The main window, unless it is showing Settings. */
  hiddenMain: () => ShellWindow | null;
  /** The overlay on which the user selects an area. It takes every click. */
  selectingOn: () => ShellWindow | null;
  controls: ControlBoxes;
  hotRects: () => Box[];
  startBackground: { notePainted(win: ShellWindow, areas: readonly unknown[]): unknown };
}

export function createOwnSurfaces(deps: Deps): OwnSurfaces {
  const painted = new WeakMap<ShellWindow, Box[]>();
  return {
    cuOnPainted(win, areas) {
      const boxes = Array.isArray(areas)
        ? areas.slice(0, CU_PAINTED_MAX).flatMap((area: unknown) => readArea(area) ?? [])
        : [];
      deps.startBackground.notePainted(win, boxes);
      painted.set(win, boxes);
    },
    cuCardRects: () => deps.hotRects().map((rect) => growBox(rect, CU_PAINT_PAD)),
    cuOwnSurfaces() {
      const windows: number[] = [];
      const rects: Box[] = [];
      const lookThrough = (
        win: ShellWindow | null,
        boxes: (win: ShellWindow) => readonly Box[],
      ) => {
        const number = win && cuWindowNumber(win);
        if (!win || !number) return; // the whole window then counts as ours
        const corner = win.getBounds();
        windows.push(number);
        for (const box of boxes(win)) rects.push(growBox(translateBox(box, corner), CU_PAINT_PAD));
      };
      const selectingOn = deps.selectingOn();
      for (const overlay of deps.overlays())
        lookThrough(overlay, (win) => {
          const { width, height } = win.getBounds();
          if (win === selectingOn) return [{ x: 0, y: 0, w: width, h: height }];
          return [...(painted.get(win) ?? []), ...(deps.controls.get(win) ?? [])];
        });
      lookThrough(deps.hiddenMain(), (win) => painted.get(win) ?? []);
      return { windows, rects };
    },
  };
}

/** Returns the number in the window's media source id, such as "window:1234:0". */
function cuWindowNumber(win: ShellWindow): number | null {
  const id = attempt(() => win.getMediaSourceId()) ?? "";
  return Number(/^window:(\d+):/.exec(id)?.[1]) || null;
}

function readArea(value: unknown): Box | null {
  const box = readBox(value, { w: FAR, h: FAR });
  return box && Math.abs(box.x) <= FAR && Math.abs(box.y) <= FAR ? box : null;
}

/**
 * NAME     own-surfaces: what on the screen is the app's own
 * PURPOSE  a run never clicks or reads what he draws, and still reaches the apps beneath his see-through windows
 * SCOPE    createOwnSurfaces, for the overlay's report of what it painted and for the computer-use lane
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
  _cuOnPainted(win: ShellWindow, areas: unknown): void;
  /** Where a click would be answered by the app itself. */
  _cuCardRects(): Box[];
  /** `windows`: numbers of the windows a run looks through; `rects`: what in them is ours all the same. */
  _cuOwnSurfaces(): { windows: number[]; rects: Box[] };
}

interface Deps {
  overlays: () => ShellWindow[];
  /** The main window, while it doesn't show Settings. */
  hiddenMain: () => ShellWindow | null;
  /** The marking window, while it is up. */
  marking: () => ShellWindow | null;
  controls: ControlBoxes;
  hotRects: () => Box[];
  startBackground: { notePainted(win: ShellWindow, areas: readonly unknown[]): unknown };
}

export function createOwnSurfaces(deps: Deps): OwnSurfaces {
  const painted = new WeakMap<ShellWindow, Box[]>();
  return {
    _cuOnPainted(win, areas) {
      const boxes = Array.isArray(areas)
        ? areas.slice(0, CU_PAINTED_MAX).flatMap((area: unknown) => readArea(area) ?? [])
        : [];
      deps.startBackground.notePainted(win, boxes);
      painted.set(win, boxes);
    },
    _cuCardRects: () => deps.hotRects().map((rect) => growBox(rect, CU_PAINT_PAD)),
    _cuOwnSurfaces() {
      const windows: number[] = [];
      const rects: Box[] = [];
      const lookThrough = (
        win: ShellWindow | null,
        boxes: (win: ShellWindow) => readonly Box[],
      ) => {
        const number = win && _cuWindowNumber(win);
        if (!win || !number) return; // it stays ours as a whole
        const corner = win.getBounds();
        windows.push(number);
        for (const box of boxes(win)) rects.push(growBox(translateBox(box, corner), CU_PAINT_PAD));
      };
      for (const overlay of deps.overlays())
        lookThrough(overlay, (win) => [
          ...(painted.get(win) ?? []),
          ...(deps.controls.get(win) ?? []),
        ]);
      lookThrough(deps.hiddenMain(), (win) => painted.get(win) ?? []);
      lookThrough(deps.marking(), (win) => {
        const { width, height } = win.getBounds();
        return [{ x: 0, y: 0, w: width, h: height }];
      });
      return { windows, rects };
    },
  };
}

/** As lists of the screen's windows name it: "window:1234:0". */
export function _cuWindowNumber(win: ShellWindow): number | null {
  const id = attempt(() => win.getMediaSourceId()) ?? "";
  return Number(/^window:(\d+):/.exec(id)?.[1]) || null;
}

function readArea(value: unknown): Box | null {
  const box = readBox(value, { w: FAR, h: FAR });
  return box && Math.abs(box.x) <= FAR && Math.abs(box.y) <= FAR ? box : null;
}

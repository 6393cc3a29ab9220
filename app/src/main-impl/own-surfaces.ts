/**
 * NAME     own-surfaces: what on the screen is the app's own
 * PURPOSE  a run never clicks or reads what he draws, and still reaches the apps beneath his see-through windows
 * SCOPE    createOwnSurfaces, for the overlay's report of what it painted and for the computer-use lane
 */
import type { Box } from "#bridge/types/overlay.ts";
import type { ControlBoxes } from "#main/overlay/ipc/walk.ts";
import { isRecord } from "#main/shared/record.ts";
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
    _cuCardRects: () => deps.hotRects().map((rect) => widened(rect)),
    _cuOwnSurfaces() {
      const windows: number[] = [];
      const rects: Box[] = [];
      const lookThrough = (
        win: ShellWindow | null,
        boxes: (win: ShellWindow) => readonly Box[],
      ) => {
        const number = win && _cuWindowNumber(win);
        if (!win || !number) return; // it stays ours as a whole
        const { x, y } = win.getBounds();
        windows.push(number);
        for (const box of boxes(win)) rects.push(widened({ ...box, x: x + box.x, y: y + box.y }));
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
  try {
    return Number(/^window:(\d+):/.exec(win.getMediaSourceId())?.[1]) || null;
  } catch {
    return null;
  }
}

function widened({ x, y, w, h }: Box): Box {
  const by = CU_PAINT_PAD;
  return { x: x - by, y: y - by, w: w + 2 * by, h: h + 2 * by };
}

function readArea(value: unknown): Box | null {
  if (!isRecord(value)) return null;
  const { x, y, w, h } = value;
  const isSide = (side: unknown): side is number =>
    typeof side === "number" && Math.abs(side) <= FAR;
  return isSide(x) && isSide(y) && isSide(w) && isSide(h) && w > 0 && h > 0 ? { x, y, w, h } : null;
}

/**
 * NAME     painted: reports to the main process which pixels Moxel and its cards cover
 * PURPOSE  The agent never clicks Moxel or its cards, and sees neither in its screenshots.
 * SCOPE    reportResidentPainted, residentPaintedSync
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { type Box, okBox, rectToBox, unionOf } from "#page/lib/common/geometry.ts";
import { sendToMain } from "../bridge.ts";
import { layoutBox, sayItems, stackElement } from "../say/stack.ts";
import { releaseStalePointer } from "../selection/pointer.ts";
import { releaseHover3d } from "./hover.ts";
import { resident, residentHome, residentIsAway } from "./state.ts";

const GRID = 8;
const TAIL_PT = 12;
const POLL_MS = 1_000;

let lastSent: string | null = null;
let isDayStill = true;
let poll: ReturnType<typeof setInterval> | undefined;

/** Reports now, and polls only while Moxel moves. The day passes `idle` when it goes still or starts to move. */
export function residentPaintedSync(idle?: boolean): void {
  isDayStill = idle ?? isDayStill;
  reportResidentPainted();
  if (resident.element && !resident.docked && (!isDayStill || resident.held)) {
    poll ??= setInterval(reportResidentPainted, POLL_MS);
  } else {
    clearInterval(poll);
    poll = undefined;
  }
}

/** Sent only on change, snapped to a grid that absorbs small movements. */
export function reportResidentPainted(): void {
  releaseHover3d();
  releaseStalePointer(); // whatever moved may have left a resting pointer
  const rects = attempt(() => [...characterRects(), ...sayPaintedRects()]);
  const text = JSON.stringify(rects);
  if (!rects || text === lastSent) return;
  lastSent = text;
  sendToMain((ov) => ov.reportPainted(rects));
}

/** The box still counts while Moxel is away, but not while docked. */
function characterRects(): Box[] {
  const home = residentHome();
  if (!home || !resident.element || resident.docked) return [];
  // The hidden 3D figure stopped in mid-motion, perhaps with large things beside it.
  if (resident.body3d && residentIsAway()) return [snapOut(home)];
  const figure = resident.body3d?.painted();
  if (figure) return okBox(figure) ? [snapOut(figure)] : [];
  const drawn = [...resident.element.children]
    .map((child) => rectToBox(child.getBoundingClientRect()))
    .filter(({ w, h }) => w > 0 && h > 0);
  return [snapOut(unionOf([home, ...drawn]) ?? home)];
}

/** For the main process's mask: the stack with its tails, and every open detail. */
function sayPaintedRects(): Box[] {
  const stack = stackElement();
  if (!stack || stack.hidden || sayItems().length === 0) return [];
  const { x, y, w, h } = layoutBox(stack);
  if (!(w > 0 && h > 0)) return [];
  const details = [...stack.querySelectorAll<HTMLElement>(".say-detail:not([hidden])")];
  return [{ x: x - TAIL_PT, y, w: w + 2 * TAIL_PT, h }, ...details.map(layoutBox)].map(snapOut);
}

function snapOut({ x, y, w, h }: Box): Box {
  const [x0, y0] = [Math.floor(x / GRID) * GRID, Math.floor(y / GRID) * GRID];
  return {
    x: x0,
    y: y0,
    w: Math.ceil((x + w) / GRID) * GRID - x0,
    h: Math.ceil((y + h) / GRID) * GRID - y0,
  };
}

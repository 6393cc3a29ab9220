/**
 * NAME     snip: lets the user drag a rectangle over a page
 * PURPOSE  The user selects part of the screen and sees exactly what will be captured.
 * SCOPE    Exports createSnip, for the overlay's draw session, and its pure geometry.
 * NOTES    The screen is captured right after the drag, so nothing may still be fading out then.
 */
import type { Box, Point } from "#page/lib/common/geometry.ts";
import { MOXEL_SKINS } from "#page/lib/moxel/character/skins.ts";
import { makeSvg } from "./make.ts";

/** Moxel's purple, which is visible on both white and black. */
const EDGE = MOXEL_SKINS.purple;
export const DIM = "rgba(38, 38, 36, 0.28)";
/** A smaller drag counts as a click. */
const MIN_SIDE = 16;
const FADE_MS = 140;
const RADIUS = 8;
const LINE = 2;
const LINE_WITH_CONTRAST = 3;

// ---- geometry -------------------------------------------------------------------------------------------------------

export function rectFrom(a: Point, b: Point): Box {
  const [x, y] = [Math.min(a.x, b.x), Math.min(a.y, b.y)];
  return { x, y, w: Math.abs(a.x - b.x), h: Math.abs(a.y - b.y) };
}

/** A drag past an edge of the screen stops there. */
export function clampRect(rect: Box, w: number, h: number): Box {
  const across = (at: number) => Math.min(Math.max(at, 0), w);
  const down = (at: number) => Math.min(Math.max(at, 0), h);
  return rectFrom(
    { x: across(rect.x), y: down(rect.y) },
    { x: across(rect.x + rect.w), y: down(rect.y + rect.h) },
  );
}

export function isSelection(rect: Box, min = MIN_SIDE): boolean {
  return rect.w >= min && rect.h >= min;
}

/** The whole screen with the selection cut out of it, for the even-odd rule. */
export function dimPath(rect: Box | null, w: number, h: number): string {
  const screen = `M0 0H${w}V${h}H0Z`;
  if (!rect || rect.w <= 0 || rect.h <= 0) return screen;
  const k = cornerOf(rect);
  const [left, top, right, bottom] = [rect.x, rect.y, rect.x + rect.w, rect.y + rect.h];
  const arcTo = (x: number, y: number) => `A${k} ${k} 0 0 1 ${x} ${y}`;
  return [
    `${screen}M${left + k} ${top}`,
    `H${right - k}${arcTo(right, top + k)}`,
    `V${bottom - k}${arcTo(right - k, bottom)}`,
    `H${left + k}${arcTo(left, bottom - k)}`,
    `V${top + k}${arcTo(left + k, top)}Z`,
  ].join("");
}

/** Returns the corner radius. A thin selection becomes a capsule. */
function cornerOf({ w, h }: Box): number {
  return Math.min(RADIUS, w / 2, h / 2);
}

// ---- DOM ------------------------------------------------------------------------------------------------------------

export interface SnipOptions {
  /** The full-window layer to draw into. */
  svg: SVGSVGElement;
  /** When to dim the screen: "start" from the beginning, "drag" only while dragging. */
  dim: "start" | "drag";
  /** Keeps every rectangle. Otherwise each new one replaces the last. */
  many: boolean;
  /** Called once for each drag, as soon as it is more than a click. */
  onDrag: () => void;
  onSelect: () => void;
}

export interface Snip {
  rects(): Box[];
  /** Ends the current drag as if the button had been released, and keeps its rectangle. */
  finish(): Box | null;
  /** Removes the listeners and leaves the drawing in place. */
  detach(): void;
}

interface Drawn {
  area: Box;
  edge: SVGRectElement;
}

export function createSnip({ svg, dim, many, onDrag, onSelect }: SnipOptions): Snip {
  const line = matchMedia("(prefers-contrast: more)").matches ? LINE_WITH_CONTRAST : LINE;
  const veil = makeSvg(document, "path", {
    fill: DIM,
    "fill-rule": "evenodd",
    visibility: "hidden",
  });
  svg.append(veil);
  const kept: Drawn[] = [];
  let live: (Drawn & { start: Point; isDrag: boolean }) | null = null;
  let isOver = false;

  function paint(): void {
    const shown = live ?? kept.at(-1);
    veil.setAttribute("d", dimPath(shown?.area ?? null, innerWidth, innerHeight));
    const isDim = live !== null || (dim === "start" && !isOver);
    const wasDim = veil.getAttribute("visibility") === "visible";
    if (isDim === wasDim) return;
    veil.setAttribute("visibility", isDim ? "visible" : "hidden");
    const isStill = matchMedia("(prefers-reduced-motion: reduce)").matches;
    if (isDim && !isStill)
      veil.animate([{ opacity: 0 }, { opacity: 1 }], { duration: FADE_MS, easing: "ease-out" });
  }

  /** Places the outline just outside the selection, so that it covers none of it. */
  function placeEdge({ area, edge }: Drawn): void {
    const round = area.w > 0 && area.h > 0 ? cornerOf(area) + line / 2 : 0;
    const place = {
      x: area.x - line / 2,
      y: area.y - line / 2,
      width: area.w + line,
      height: area.h + line,
      rx: round,
    };
    for (const [name, value] of Object.entries(place)) edge.setAttribute(name, String(value));
  }

  function press(event: MouseEvent): void {
    if (event.button) return;
    event.preventDefault();
    live?.edge.remove();
    if (!many) for (const { edge } of kept.splice(0)) edge.remove();
    isOver = false;
    const start = { x: event.clientX, y: event.clientY };
    const edge = makeSvg(document, "rect", { fill: "none", stroke: EDGE, "stroke-width": line });
    svg.append(edge);
    live = { start, area: rectFrom(start, start), edge, isDrag: false };
    placeEdge(live);
    paint();
  }

  function move({ clientX: x, clientY: y }: MouseEvent): void {
    if (!live) return;
    live.area = clampRect(rectFrom(live.start, { x, y }), innerWidth, innerHeight);
    placeEdge(live);
    paint();
    if (live.isDrag || !isSelection(live.area)) return;
    live.isDrag = true;
    onDrag();
  }

  function release(event: MouseEvent): void {
    if (event.button) return;
    move(event);
    if (finish()) onSelect();
  }

  function finish(): Box | null {
    const drawn = live;
    live = null;
    if (!drawn) return null;
    const isKept = isSelection(drawn.area);
    if (isKept) {
      kept.push(drawn);
      isOver = !many;
    } else drawn.edge.remove();
    paint();
    return isKept ? { ...drawn.area } : null;
  }

  const listening = new AbortController();
  const before = { capture: true, signal: listening.signal }; // capture phase: before any element of the page
  addEventListener("mousedown", press, before);
  addEventListener("mousemove", move, before);
  addEventListener("mouseup", release, before);
  paint();

  return {
    rects: () => kept.map(({ area }) => ({ ...area })),
    finish,
    detach: () => listening.abort(),
  };
}

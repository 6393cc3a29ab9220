/**
 * NAME     icons: the icons on cards
 * PURPOSE  A row, a step or a button is known by its shape as well as by its words.
 * SCOPE    svgOf, rowIcon, stepIcon and the marks of a card's own buttons
 * NOTES    Drawn on a 16-unit square in the text colour, and hidden from screen readers.
 */
import { type Attributes, makeSvg } from "../../dom/make.ts";

export type Shape = readonly [tag: "path" | "circle" | "rect", attributes: Attributes];

export function svgOf(doc: Document, shapes: readonly Shape[], className = ""): SVGSVGElement {
  const attributes = {
    viewBox: "0 0 16 16",
    class: className || null,
    fill: "none",
    stroke: "currentColor",
    "stroke-width": 1.6,
    "stroke-linecap": "round",
    "stroke-linejoin": "round",
    "aria-hidden": "true",
    focusable: "false",
  };
  const drawn = shapes.map(([tag, shape]) => makeSvg(doc, tag, shape));
  return makeSvg(doc, "svg", attributes, ...drawn);
}

const line = (d: string, more: Attributes = {}): Shape => ["path", { d, ...more }];
const ring = (cx: number, cy: number, r: number): Shape => ["circle", { cx, cy, r }];
const spot = (cx: number, cy: number, r: number): Shape => [
  "circle",
  { cx, cy, r, fill: "currentColor", stroke: "none" },
];
const box = (x: number, y: number, width: number, height: number, rx: number): Shape => [
  "rect",
  { x, y, width, height, rx },
];

export const INFO: readonly Shape[] = [ring(8, 8, 6.1), line("M8 7.4v3.5M8 5v.1")];
export const CLOSE: readonly Shape[] = [line("M4.5 4.5l7 7M11.5 4.5l-7 7")];
export const TICK: readonly Shape[] = [line("M3.5 8.5l3 3 6-6.5", { "stroke-width": 2.2 })];

const STEPS: ReadonlyMap<string, readonly Shape[]> = new Map([
  ["done", TICK],
  ["running", [line("M8 2a6 6 0 1 1-5.6 3.9", { "stroke-width": 2.4 })]],
  ["failed", CLOSE],
  ["skipped", [line("M4.5 8h7")]],
  ["vetoed", [["rect", { x: 4.5, y: 4.5, width: 7, height: 7, rx: 1, fill: "currentColor" }]]],
]);
const WAITING: readonly Shape[] = [ring(8, 8, 2.2)];

/** A step's state as a sign: a tick, a turning arc, or a dot while it waits. */
export function stepIcon(doc: Document, status: string): SVGSVGElement {
  return svgOf(doc, STEPS.get(status) ?? WAITING, "say-icon");
}

const DOT: readonly Shape[] = [spot(8, 8, 2.2)];
const ROWS: ReadonlyMap<string, readonly Shape[]> = new Map<string, readonly Shape[]>([
  ["dot", DOT],
  [
    "cut",
    [ring(4.4, 4.6, 1.9), ring(4.4, 11.4, 1.9), line("M5.9 5.8L13.5 11.6M5.9 10.2L13.5 4.4")],
  ],
  ["clips", [box(2.2, 5, 8.6, 7.6, 1.6), line("M5.4 2.9h6.8a1.6 1.6 0 0 1 1.6 1.6v5.6")]],
  ["captions", [box(2, 3.4, 12, 9.2, 1.8), line("M4.8 9.8h3M10.2 9.8h1")]],
  [
    "eye",
    [line("M1.8 8S4.2 3.9 8 3.9 14.2 8 14.2 8 11.8 12.1 8 12.1 1.8 8 1.8 8z"), ring(8, 8, 1.8)],
  ],
  [
    "folder",
    [
      line(
        "M2.2 12V4.6a1 1 0 0 1 1-1h3l1.5 1.7h5.1a1 1 0 0 1 1 1V12a1 1 0 0 1-1 1H3.2a1 1 0 0 1-1-1z",
      ),
    ],
  ],
  ["asks", [ring(8, 8, 6.1), line("M6.3 6.4a1.75 1.75 0 1 1 2.5 1.6c-.6.3-.8.6-.8 1.2M8 11.2v.1")]],
  ["clock", [ring(8, 8, 6.1), line("M8 4.6V8l2.3 1.5")]],
  ["gauge", [line("M3.7 12.9a6.1 6.1 0 1 1 8.6 0M8 8.6l2.5-2.7")]],
  ["shield", [line("M8 1.9l5 1.8v3.9c0 3.1-2 5.3-5 6.5-3-1.2-5-3.4-5-6.5V3.7z")]],
]);

export function rowIcon(doc: Document, key: string): SVGSVGElement {
  return svgOf(doc, ROWS.get(key) ?? DOT, "say-icon");
}

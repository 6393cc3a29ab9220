/**
 * NAME     clean-geometry: how a mark is painted where ink is clean
 * PURPOSE  Exact lines and fills, whether the mark was fitted here or built by the kit.
 * SCOPE    cleanGeometry
 */
import type { Point } from "../../script/beats/beat.ts";
import {
  boxCenter,
  boxOf,
  okBox,
  roundToTenth,
  scaleOf,
  usablePoints,
  type Box,
} from "#page/lib/common/geometry.ts";
import type { MarkBeat } from "../mark-kit/index.ts";
import { CLEAN, cleanRadius } from "./clean-fit.ts";

/** SVG path data: a line of that width, or a filled area. */
export type CleanPart = { d: string; width: number } | { d: string; fill: true };
export interface CleanGeometry {
  box: Box;
  parts: CleanPart[];
}

/** An arrow's open head, in points. */
const HEAD = { length: 12, half: 7 };
const MARKER_PT = 16;

/** Null for what has no clean form: a dot or a dimmed screen stays the kit's own. */
export function cleanGeometry(beat: MarkBeat, scale?: number): CleanGeometry | null {
  const k = scaleOf(scale);
  const [line, bar] = [CLEAN.w * k, CLEAN.ulW * k];
  const { clean, cleanBox, shape } = beat;
  if (clean && okBox(cleanBox)) {
    const { x, w } = cleanBox;
    const middle = boxCenter(cleanBox).y;
    const part: CleanPart =
      clean === "outline"
        ? { d: roundedRectPath(cleanBox, cleanRadius(cleanBox, k)), width: line }
        : clean === "highlight"
          ? { d: roundedRectPath(cleanBox, CLEAN.hiR * k), fill: true }
          : { d: `M${num(x)} ${num(middle)}H${num(x + w)}`, width: bar };
    return { box: cleanBox, parts: [part] };
  }

  const points = usablePoints(beat.coords);
  const [a, b] = points;
  const last = points.at(-1);
  const around = boxOf(points);
  if (!a || !b || !last || !around) return null;
  switch (shape) {
    case "circle":
    case "ellipse": {
      const r = Math.hypot(b[0] - a[0], b[1] - a[1]);
      const [rx, ry] = shape === "circle" ? [r, r] : [Math.abs(b[0]), Math.abs(b[1])];
      if (!(rx > 0 && ry > 0)) return null;
      const box = { x: a[0] - rx, y: a[1] - ry, w: 2 * rx, h: 2 * ry };
      return { box, parts: [{ d: oval(a, rx, ry), width: line }] };
    }
    case "rect": {
      const box = boxOf([a, b]);
      return box && { box, parts: [{ d: roundedRectPath(box, cleanRadius(box, k)), width: line }] };
    }
    case "arrow": {
      const length = Math.hypot(last[0] - a[0], last[1] - a[1]);
      const box = boxOf([a, last]);
      if (length === 0 || !box) return null;
      const [ux, uy] = [(last[0] - a[0]) / length, (last[1] - a[1]) / length];
      const [bx, by] = [last[0] - HEAD.length * k * ux, last[1] - HEAD.length * k * uy];
      const half = HEAD.half * k;
      const head: Point[] = [
        [bx - uy * half, by + ux * half],
        last,
        [bx + uy * half, by - ux * half],
      ];
      const parts = [run([a, last]), run(head)].map((d) => ({ d, width: line }));
      return { box, parts };
    }
    case "path":
    case "line":
    case "polygon": {
      if (beat.mark === "highlight" && shape !== "polygon") return marker(beat, around, k);
      const isBar = beat.mark === "underline" || beat.mark === "strike";
      return { box: around, parts: [{ d: run(points), width: isBar ? bar : line }] };
    }
    case "curve":
    case "sketch":
    case "dot":
    case "spot":
    case "group":
      return null;
  }
}

function marker({ width = 0 }: MarkBeat, around: Box, k: number): CleanGeometry {
  const h = width > 0 ? width : MARKER_PT * k;
  const [air, middle] = [CLEAN.hiX * k, boxCenter(around).y];
  const box = { x: around.x - air, y: middle - h / 2, w: around.w + 2 * air, h };
  return { box, parts: [{ d: roundedRectPath(box, CLEAN.hiR * k), fill: true }] };
}

/** Clockwise from the top edge. The radius is at most half of either side. */
function roundedRectPath({ x, y, w, h }: Box, r: number): string {
  const q = Math.max(0, Math.min(r, w / 2, h / 2));
  const [right, bottom] = [x + w, y + h];
  const arc = (toX: number, toY: number) => `A${num(q)} ${num(q)} 0 0 1 ${num(toX)} ${num(toY)}`;
  return (
    `M${num(x + q)} ${num(y)}H${num(right - q)}${arc(right, y + q)}` +
    `V${num(bottom - q)}${arc(right - q, bottom)}` +
    `H${num(x + q)}${arc(x, bottom - q)}V${num(y + q)}${arc(x + q, y)}Z`
  );
}

function oval([cx, cy]: Point, rx: number, ry: number): string {
  const arc = (x: number) => `A${num(rx)} ${num(ry)} 0 1 0 ${num(x)} ${num(cy)}`;
  return `M${num(cx - rx)} ${num(cy)}${arc(cx + rx)}${arc(cx - rx)}Z`;
}

function run(points: readonly Point[]): string {
  return points.map(([x, y], i) => `${i === 0 ? "M" : "L"}${num(x)} ${num(y)}`).join("");
}

function num(value: number): string {
  return String(roundToTenth(value));
}

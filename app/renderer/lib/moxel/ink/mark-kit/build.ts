/**
 * NAME     build: the drawing of each kind of mark around a box
 * PURPOSE  Every mark is one thin soft line that keeps off the thing it shows.
 * SCOPE    build, arrowFrom, arrowBeside, roundRect
 * NOTES    Native pixels in and out; every pad and radius is in points, so a mark looks alike on
 *          every display.
 */
import type { ColorWord, Point } from "../../script/beats/beat.ts";
import {
  boxCenter,
  clamp,
  okBox,
  roundToTenth,
  scaleOf,
  type Box,
} from "#page/lib/common/geometry.ts";
import type { MarkBeat, MarkKind } from "./mark.ts";

export interface BuildOptions {
  /** Native pixels per point. */
  k?: number;
  viewBox?: { w: number; h: number };
  color?: ColorWord;
  /** The number a badge carries. */
  step?: number;
  edge?: string;
  /** Which side a mark beside the thing takes. */
  side?: "left" | "right";
  /** An arrow comes from beside an open menu. */
  beside?: boolean;
  /** Where an arrow comes from, when the side with the most room won't do. */
  from?: ArrowSide;
  /** The share of its usual room that a loop takes, where neighbours are close. */
  room?: number;
}

type Form = Pick<MarkBeat, "shape" | "coords"> & Partial<MarkBeat>;

/** The box that a mark is drawn around, in native pixels. */
interface Thing extends Box {
  k: number;
  cx: number;
  cy: number;
  options: BuildOptions;
}

/** In points. */
const LOOP_PAD = 6;
const BAND_PAD = 3;
export const ARROW_PT = 70;
const ARROW_GAP_PX = 8;
const MENU_GAP_PT = 12;

const FORMS: Readonly<Record<MarkKind, (thing: Thing) => Form[]>> = {
  ring({ w, h, cx, cy, k, options }) {
    const [half, corner] = [Math.max(w, h) / 2, Math.hypot(w, h) / 2];
    // what stands in a square rarely reaches its corners
    const r = Math.max(half + 5 * roomOf(options) * k, corner - 3 * k);
    return [{ shape: "circle", coords: tidy([cx, cy], [cx + r, cy]) }];
  },
  oval({ w, h, cx, cy, k, options }) {
    // buttons have round corners, so an ellipse may come this close
    const reach = (side: number) => 0.6 * side + 4 * roomOf(options) * k;
    return [{ shape: "ellipse", coords: tidy([cx, cy], [reach(w), reach(h)]) }];
  },
  // the closer it is drawn, the tighter it turns
  box: (thing) => [loop(thing, LOOP_PAD, (6 + 6 * roomOf(thing.options)) * thing.k)],
  pill: (thing) => [loop(thing, LOOP_PAD, Infinity)],
  strip(thing) {
    const { x, y, w, h, k } = thing;
    const [thick, in_] = [8 * k, 4 * k];
    const edges: Record<string, Box> = {
      left: { x: x - in_, y, w: thick, h },
      right: { x: x + w - in_, y, w: thick, h },
      top: { x, y: y - in_, w, h: thick },
      bottom: { x, y: y + h - in_, w, h: thick },
    };
    const edge = edges[thing.options.edge ?? ""];
    return [loop({ ...thing, ...edge }, edge ? 0 : 4, Infinity)];
  },
  underline({ x, y, w, h, k }) {
    const below = y + h + 4 * k;
    return [{ shape: "path", coords: tidy([x, below], [x + w, below]) }];
  },
  highlight({ x, w, h, cy, k }) {
    const coords = tidy([x, cy], [x + w, cy]);
    return [{ shape: "path", coords, style: "marker", width: h + 2 * BAND_PAD * k }];
  },
  strike: ({ x, w, cy }) => [{ shape: "path", coords: tidy([x, cy], [x + w, cy]) }],
  bracket: (thing) => [{ shape: "path", coords: bracket(thing) }],
  corners: (thing) => corners(thing),
  arrow(thing) {
    const { k, options } = thing;
    const way = options.beside
      ? arrowBeside(thing, options.viewBox, k)
      : arrowFrom(
          thing,
          options.viewBox,
          ARROW_PT * Math.max(0.45, roomOf(options)) * k,
          options.from,
        );
    return [{ shape: "arrow", coords: tidy(way.tail, way.tip) }];
  },
  pin: ({ cx, cy, k }) => [{ shape: "dot", coords: tidy([cx, cy]), r: 2.5 * k, halo: 10 * k }],
  badge({ x, y, k, options }) {
    const { step = NaN } = options;
    const number = Number.isFinite(step) ? { number: step } : {};
    return [{ shape: "dot", coords: tidy([x - 4 * k, y - 4 * k]), r: 9 * k, ...number }];
  },
  tick: (thing) => [beside(thing, [TICK])],
  cross: (thing) => [beside(thing, CROSS)],
  snip(thing) {
    const { coords } = loop(thing, LOOP_PAD, Infinity);
    return [{ shape: "spot", coords, rx: 12 * thing.k }];
  },
};

/** The parts of one mark; none where nothing can be drawn. */
export function build(kind: MarkKind, box: Box, options: BuildOptions = {}): MarkBeat[] {
  if (!okBox(box)) return [];
  const { x: cx, y: cy } = boxCenter(box);
  const forms = FORMS[kind]({ ...box, cx, cy, k: scaleOf(options.k), options });
  const { color } = options;
  return forms.map((form) => asMark(form, kind, color));
}

function asMark(form: Form, mark: MarkKind, color: ColorWord | undefined): MarkBeat {
  const parts = form.parts?.map((part) => asMark(part, mark, color));
  return {
    kind: "shape",
    label: "",
    crisp: true,
    handles: [],
    mark,
    ...(color ? { color } : {}),
    ...form,
    ...(parts ? { parts } : {}),
  };
}

function roomOf({ room = 1 }: BuildOptions): number {
  return clamp(room, 0, 1);
}

function tidy(...points: Point[]): Point[] {
  return points.map(([x, y]) => [roundToTenth(x), roundToTenth(y)]);
}

/** A soft loop `pad` points outside the thing, but never off the screen. */
function loop({ x, y, w, h, k, options }: Thing, pad: number, radius: number): Form {
  const air = pad * roomOf(options) * k;
  const rim = 3 * k;
  const { viewBox } = options;
  const within = (at: number, size: number | undefined) =>
    size === undefined ? at : clamp(at, rim, Math.max(rim, size - rim));
  const [left, top] = [within(x - air, viewBox?.w), within(y - air, viewBox?.h)];
  const [right, bottom] = [within(x + w + air, viewBox?.w), within(y + h + air, viewBox?.h)];
  const rx = Math.min(radius, (right - left) / 2, (bottom - top) / 2);
  return { shape: "rect", coords: tidy([left, top], [right, bottom]), rx: roundToTenth(rx) };
}

/** A long soft bracket whose ends reach toward the thing. */
function bracket({ x, w, h, cy, k, options }: Thing): Point[] {
  const isLeft = options.side !== "right";
  const tall = Math.max(h + 2 * k, 16 * k);
  const [depth, turn] = [5.5 * k, Math.min(10 * k, tall / 2)];
  const near = isLeft ? x - 4 * k : x + w + 4 * k;
  const [top, bottom] = [cy - tall / 2, cy + tall / 2];
  const bend = (from: number, way: 1 | -1) =>
    [0, 0.25, 0.5, 0.75, 1].map((t): Point => {
      const angle = (t * Math.PI) / 2;
      const out = depth * Math.sin(angle);
      return [isLeft ? near - out : near + out, from + way * turn * (1 - Math.cos(angle))];
    });
  const bow = depth + Math.min(k, tall / 80);
  const middle: Point = [isLeft ? near - bow : near + bow, cy];
  return tidy(...bend(top, 1), middle, ...bend(bottom, -1).toReversed());
}

/** A panel that is as large as a window gets four soft corners, so that what lies along its sides stays free. */
function corners(thing: Thing): Form[] {
  const { x, y, w, h, k } = thing;
  if (Math.min(w, h) < 160 * k) return [loop(thing, BAND_PAD, 14 * k)];
  const inset = 4 * k;
  const [short, turn] = [Math.min(w, h), Math.min(14 * k, Math.min(w, h) / 4)];
  const arm = Math.min(30 * k, short / 3);
  const [left, top, right, bottom] = [x + inset, y + inset, x + w - inset, y + h - inset];
  const corner = (cx: number, cy: number, inX: 1 | -1, inY: 1 | -1): Form => {
    const bend = [0, 0.25, 0.5, 0.75, 1].map((t): Point => {
      const angle = (t * Math.PI) / 2;
      return [cx + inX * turn * (1 - Math.sin(angle)), cy + inY * turn * (1 - Math.cos(angle))];
    });
    const ends: [Point, Point] = [
      [cx + inX * arm, cy],
      [cx, cy + inY * arm],
    ];
    return { shape: "path", coords: tidy(ends[0], ...bend, ends[1]) };
  };
  return [
    corner(left, top, 1, 1),
    corner(right, top, -1, 1),
    corner(right, bottom, -1, -1),
    corner(left, bottom, 1, -1),
  ];
}

/** In a square of one by one, as the pen goes. */
const TICK: Point[] = [
  [0, 0.56],
  [0.14, 0.72],
  [0.32, 1],
  [0.46, 0.68],
  [0.7, 0.3],
  [1, 0],
];
const CROSS: Point[][] = [
  [
    [0.06, 0.04],
    [0.36, 0.32],
    [0.66, 0.66],
    [0.92, 1],
  ],
  [
    [0.94, 0],
    [0.66, 0.3],
    [0.32, 0.68],
    [0.04, 0.96],
  ],
];

/** A small sign as a teacher makes it: beside a line of words, and on the corner of anything that may have neighbours. */
function beside({ x, y, w, h, cy, k, options }: Thing, strokes: readonly Point[][]): Form {
  const size = 15 * k;
  const isLine = h < 24 * k;
  const out = isLine ? 6 * k : -0.7 * size;
  const left = options.side === "left" ? x - out - size : x + w + out;
  const top = isLine ? cy - size / 2 : y - 0.6 * size;
  const placed = strokes.map((stroke) =>
    tidy(...stroke.map(([u, v]): Point => [left + u * size, top + v * size])),
  );
  const [only] = placed;
  if (only && placed.length === 1) return { shape: "path", coords: only };
  return {
    shape: "group",
    coords: tidy([left, top], [left + size, top + size]),
    parts: placed.map((coords) => ({ kind: "shape", shape: "path", coords, label: "" })),
  };
}

export type ArrowSide = "below" | "left" | "right" | "above";
export interface ArrowWay {
  tail: Point;
  tip: Point;
}

/** From below, the way a hand points at something, unless there is no room; always at a slant. */
export function arrowFrom(
  { x, y, w, h }: Box,
  viewBox: { w: number; h: number } | undefined,
  length: number,
  from?: ArrowSide,
): ArrowWay {
  const [right, bottom] = [x + w, y + h];
  const [cx, cy] = [x + w / 2, y + h / 2];
  const below = viewBox ? viewBox.h - bottom : Infinity;
  const rooms: [ArrowSide, number][] = [
    ["below", below],
    ["left", x],
    ["right", viewBox ? viewBox.w - right : Infinity],
    ["above", y],
  ];
  const widest = rooms.reduce((best, room) => (room[1] > best[1] ? room : best))[0];
  const side = from ?? (below >= 1.3 * length ? "below" : widest);
  const gap = ARROW_GAP_PX;
  switch (side) {
    case "below":
      return {
        tail: [cx - 0.45 * length, bottom + gap + 0.85 * length],
        tip: [cx, bottom + gap],
      };
    case "above":
      return { tail: [cx - 0.45 * length, y - gap - 0.85 * length], tip: [cx, y - gap] };
    case "left":
      return { tail: [x - gap - 0.9 * length, cy + 0.4 * length], tip: [x - gap, cy] };
    case "right":
      return { tail: [right + gap + 0.9 * length, cy + 0.4 * length], tip: [right + gap, cy] };
  }
}

/** Toward an entry of an open menu, from the side with more room: nothing can be seen above the menu itself. */
export function arrowBeside(
  { x, y, w, h }: Box,
  viewBox: { w: number; h: number } | undefined,
  k: number,
): ArrowWay {
  const [length, gap, cy] = [ARROW_PT * k, MENU_GAP_PT * k, y + h / 2];
  const isRight = !viewBox || viewBox.w - (x + w) >= x;
  const [tip, way] = isRight ? [x + w + gap, 1] : [x - gap, -1];
  return { tail: [tip + way * 0.9 * length, cy + 0.4 * length], tip: [tip, cy] };
}

/** A closed outline, clockwise from the top right corner, its first point repeated at the end. */
export function roundRect(x0: number, y0: number, x1: number, y1: number, r: number): Point[] {
  const radius = Math.max(0, Math.min(r, Math.abs(x1 - x0) / 2, Math.abs(y1 - y0) / 2));
  const centres = [
    [x1 - radius, y0 + radius, -90],
    [x1 - radius, y1 - radius, 0],
    [x0 + radius, y1 - radius, 90],
    [x0 + radius, y0 + radius, 180],
  ] as const;
  const points = centres.flatMap(([cx, cy, from]) =>
    Array.from({ length: 7 }, (_, i): Point => {
      const angle = ((from + i * 15) * Math.PI) / 180;
      return [
        roundToTenth(cx + radius * Math.cos(angle)),
        roundToTenth(cy + radius * Math.sin(angle)),
      ];
    }),
  );
  return [...points, ...points.slice(0, 1)];
}

/** An arrow as it is painted: a shaft that a hand swings, never rules, and two short open strokes for its head. */
export function arrowInk(points: readonly Point[], k: number): Point[][] {
  const [from, to] = [points[0], points.at(-1)];
  if (!from || !to) return [];
  const shaft = points.length === 2 ? swung(from, to) : [...points];
  const before = shaft.at(-3) ?? from;
  const length = Math.hypot(to[0] - before[0], to[1] - before[1]) || 1;
  const [ux, uy] = [(to[0] - before[0]) / length, (to[1] - before[1]) / length];
  const [bx, by] = [to[0] - 12 * k * ux, to[1] - 12 * k * uy];
  const barb = (side: 1 | -1): Point[] => [[bx - side * 7 * k * uy, by + side * 7 * k * ux], to];
  return [shaft, barb(1), barb(-1)];
}

function swung([x0, y0]: Point, [x1, y1]: Point): Point[] {
  const aside = x1 >= x0 === y1 < y0 ? -0.16 : 0.16;
  const [cx, cy] = [(x0 + x1) / 2 - (y1 - y0) * aside, (y0 + y1) / 2 + (x1 - x0) * aside];
  return Array.from({ length: 9 }, (_, i): Point => {
    const t = i / 8;
    const [p, q, r] = [(1 - t) ** 2, 2 * t * (1 - t), t * t];
    return [p * x0 + q * cx + r * x1, p * y0 + q * cy + r * y1];
  });
}

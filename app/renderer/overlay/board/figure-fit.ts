/**
 * NAME     figure-fit: keeps a lesson's figure on the teaching board
 * PURPOSE  A figure that grows past the board's edge is scaled and moved back on as a whole.
 * SCOPE    Exports createFigure and boardFitTransform. Native pixels.
 * NOTES    A fit is always applied to a beat's geometry as it arrived, never to a fitted one.
 */
import {
  type Box,
  boxCenter,
  boxOf,
  containsBox,
  growBox,
  type Pair,
  type Point,
  unionOf,
} from "#page/lib/common/geometry.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import type { TextBeat } from "#page/lib/moxel/script/beats/beat.ts";
import { hasArea } from "../geometry/boxes.ts";
import { planSceneInk } from "../paint/page-fit.ts";
import { showWhole } from "../paint/reveal.ts";
import type { InkBeat, SceneLayer } from "../scene/layer.ts";

/** The margin inside the board's edge that a figure is moved into. */
const BOARD_FIT_IN_PT = 16;
/** A shape, or a label, this near to the figure is part of it. */
const BOARD_FIT_NEAR_PT = 24;
const BOARD_FIT_LABEL_PT = 48;
const WRAPPER = "moxel-board-fit";

/** Maps p to a·p + (bx, by). */
export interface Fit {
  a: number;
  bx: number;
  by: number;
}
const IDENTITY: Fit = { a: 1, bx: 0, by: 0 };

/** Call `start` before the beat is painted, and `done` after its last stroke. */
export interface FitHooks {
  start(): void;
  done(): void;
}

export interface Figure {
  readonly layer: SceneLayer;
  /** Returns null for a beat that is not part of the figure, such as the working beside it. */
  arrive(beat: InkBeat | TextBeat): FitHooks | null;
  /** Returns the points that a moved beat had before the first fit, or null if it is not part of the figure. */
  arrivedPoints(beat: unknown): readonly Pair[] | null;
  /** Moves a point that the model placed on the figure, or near it, to where the figure lies now. */
  movedPoint(at: Point): Point;
}

interface Member {
  readonly beat: InkBeat | TextBeat;
  readonly arrived: readonly Pair[];
  state: "queued" | "painting" | "done";
  drawnWith: Fit;
  elements: Element[];
  /** The obstacle boxes that its drawing added, each with its place as drawn. */
  obstacles: Map<Box, Box>;
  wrapper?: SVGGElement;
}

export function createFigure(layer: SceneLayer, board: Box): Figure {
  const members: Member[] = [];
  let box: Box | null = null;
  let fit = IDENTITY;

  function arrive(beat: InkBeat | TextBeat): FitHooks | null {
    const arrived: readonly Pair[] = beat.kind === "text" ? [[beat.x, beat.y]] : beat.coords;
    const own = arrived.flat().every(Number.isFinite) ? spanOf(beat, arrived) : null;
    if (!own || !belongs(beat, own, box, layer.k)) return null;
    const member: Member = {
      beat,
      arrived,
      state: "queued",
      drawnWith: IDENTITY,
      elements: [],
      obstacles: new Map(),
    };
    members.push(member);
    box = unionOf([box ?? own, own]) ?? own;
    const inner = growBox(board, -BOARD_FIT_IN_PT * layer.k);
    const next = containsBox(board, box) ? IDENTITY : boardFitTransform(box, inner);
    const following = isSameFit(next, fit) ? [member] : members;
    fit = next;
    if (!isSameFit(fit, IDENTITY)) follow(following);
    return hooksFor(member);
  }

  function follow(following: readonly Member[]): void {
    for (const member of following) {
      if (member.state === "painting") continue;
      rewrite(member, fit);
      if (member.state === "queued") member.drawnWith = fit;
      else slide(member, fit);
    }
    planSceneInk(layer);
  }

  function hooksFor(member: Member): FitHooks {
    const obstacles = () => [...layer.strokeBoxes.filter((it) => !it.planned), ...layer.chipBoxes];
    let before = new Set<Element | Box>();
    return {
      start() {
        member.state = "painting";
        before = new Set([...layer.svg.children, ...obstacles()]);
      },
      done() {
        const { children } = layer.svg;
        member.elements = [...children].filter(
          (el) => !before.has(el) && !el.matches(`.${WRAPPER}`),
        );
        for (const added of obstacles()) {
          if (!before.has(added)) member.obstacles.set(added, { ...added });
        }
        member.state = "done";
        if (!isSameFit(member.drawnWith, fit)) follow([member]);
      },
    };
  }

  return {
    layer,
    arrive,
    arrivedPoints: (beat) => members.find((member) => member.beat === beat)?.arrived ?? null,
    movedPoint({ x, y }) {
      const isNear = belongs({ kind: "text" }, { x, y, w: 0, h: 0 }, box, layer.k);
      return isNear ? { x: fit.a * x + fit.bx, y: fit.a * y + fit.by } : { x, y };
    },
  };
}

function spanOf(beat: InkBeat | TextBeat, points: readonly Pair[]): Box | null {
  const [centre, second] = points;
  if (beat.kind === "text" || !centre || !second) return boxOf(points);
  const at = { x: centre[0], y: centre[1], w: 0, h: 0 };
  if (beat.shape === "ellipse") return growBox(at, Math.abs(second[0]), Math.abs(second[1]));
  if (beat.shape === "circle") return growBox(at, Math.hypot(second[0] - at.x, second[1] - at.y));
  return boxOf(points);
}

/** The first shape starts the figure. A label never does. */
function belongs(
  beat: Pick<InkBeat | TextBeat, "kind">,
  own: Box,
  figure: Box | null,
  k: number,
): boolean {
  if (!figure) return beat.kind === "shape";
  const reach =
    beat.kind === "shape"
      ? BOARD_FIT_NEAR_PT * k
      : Math.max(BOARD_FIT_LABEL_PT * k, Math.hypot(figure.w, figure.h) / 4);
  const { x, y, w, h } = growBox(figure, reach);
  return own.x <= x + w && own.x + own.w >= x && own.y <= y + h && own.y + own.h >= y;
}

/** Scales a box about its centre, never up, and moves it as little as brings it inside. */
export function boardFitTransform(box: Box | null, inner: Box | null): Fit {
  if (!box || !hasArea(inner)) return IDENTITY;
  const a = Math.min(1, inner.w / box.w, inner.h / box.h);
  const centre = boxCenter(box);
  const along = (middle: number, size: number, from: number, room: number) => {
    const [low, high] = [middle - (a * size) / 2, middle + (a * size) / 2];
    return middle * (1 - a) + (low < from ? from - low : Math.min(0, from + room - high));
  };
  return {
    a,
    bx: along(centre.x, box.w, inner.x, inner.w),
    by: along(centre.y, box.h, inner.y, inner.h),
  };
}

function isSameFit(p: Fit, q: Fit): boolean {
  return Math.abs(p.a - q.a) < 1e-9 && Math.abs(p.bx - q.bx) < 1e-6 && Math.abs(p.by - q.by) < 1e-6;
}

/** Changes the beat in place, because the scene's plan knows it by identity. */
function rewrite({ beat, arrived }: Member, { a, bx, by }: Fit): void {
  const isEllipse = beat.kind === "shape" && beat.shape === "ellipse";
  const points = arrived.map(([x, y], i): Pair =>
    isEllipse && i === 1 ? [a * x, a * y] : [a * x + bx, a * y + by],
  );
  if (beat.kind === "shape") beat.coords = points;
  else [beat.x, beat.y] = points[0] ?? [beat.x, beat.y];
}

function slide(member: Member, to: Fit): void {
  const { elements, drawnWith, obstacles } = member;
  const [first] = elements;
  if (!first) return;
  if (!member.wrapper) {
    member.wrapper = makeSvg(document, "g", { class: WRAPPER });
    first.before(member.wrapper);
    showWhole(elements); // moving an element would replay its entrance
    member.wrapper.append(...elements);
    member.wrapper.getBoundingClientRect(); // gives the transition a style to start from
  }
  const r = to.a / drawnWith.a;
  const [dx, dy] = [to.bx - r * drawnWith.bx, to.by - r * drawnWith.by];
  member.wrapper.style.transform = `translate(${dx}px, ${dy}px) scale(${r})`;
  for (const [box, { x, y, w, h }] of obstacles) {
    Object.assign(box, { x: r * x + dx, y: r * y + dy, w: r * w, h: r * h });
  }
}

/**
 * NAME     place: chooses the spot for a mark's label
 * PURPOSE  A label sits beside its own line and inside one surface, and covers no words, ink or controls.
 * SCOPE    Exports placeChip. Native pixels.
 * NOTES    Every spot gets a cost, so a crowded page still yields its least bad spot.
 */
import {
  type Box,
  boxArea,
  boxCenter,
  boxesIntersect,
  boxOf,
  clamp,
  containsBox,
  containsPoint,
  growBox,
  nearestPoint,
  type Pair,
  type Point,
  type Size,
  unionOf,
} from "#page/lib/common/geometry.ts";
import { apartOf, lineHeight } from "#page/lib/moxel/ink/ink-fit/index.ts";
import { drawFix } from "../../draw-fix.ts";
import { coveredArea } from "../../geometry/boxes.ts";
import { besideSegment, segmentSpots, spotsAround } from "../../geometry/chip-spots.ts";
import { advanceSaturatedLabel, nudgeInkBox } from "../../geometry/label-steps.ts";
import { areaRegionsOf, regionInnerBox } from "../../geometry/regions.ts";
import { boxesAlong, strokeBoxesForShape } from "../../geometry/shape-boxes.ts";
import { page } from "../../page-state.ts";
import type { InkBeat, SceneLayer } from "../../scene/layer.ts";
import { measuredWords, pageLumUnder } from "../page-words.ts";
import { isOfPage, type Placed, type PlacedBox, placedBoxes } from "../placed-boxes.ts";
import { chipAnchor, menuArrowOf } from "./anchor.ts";
import { isLevel, namesOwnLine, pillOf } from "./naming.ts";
import { labelBarPx, labelOneShade } from "./surface-shade.ts";

const GAP_PT = 6;
const SCREEN_MARGIN_PT = 4;
/** The further gaps tried on a crowded page. */
const FARTHER_PT = [12, 20, 30, 42, 56, 72, 92, 116, 144, 180, 220];
/** A label farther than this from its mark is joined to it. */
const LEADER_FROM_PT = 18;
/** A label is taller than many list rows, and may overhang its row by this much. */
const OVERHANG_PT = 4;
/** An arrow that ends this close to a shape belongs to it. */
const LINK_REACH_PT = 16;
/** Clear of the arrow's head. */
const LINK_GAP_PT = 12;
/** In relative luminance. */
const PANE_CONTRAST = 0.25;

/** What each flaw costs, in points of distance from the mark. Distance along its own row counts half. */
const COST = {
  twoSurfaces: 70,
  lightAndDark: 100,
  unjoined: 120,
  otherSurface: 25,
  /** Where the edges are known, the coarse cells count for less: they also see a table's stripes. */
  twoShades: 15,
  ambiguous: 40,
  offRow: 30,
};

const TEXT: readonly Placed[] = ["words", "labels", "caption", "bottom", "cards"];
const OTHER_TEXT = TEXT.slice(1);
const SURFACES: readonly Placed[] = ["controls", "drawings", "marked", "insides"];
/** What it costs to cover each of these. */
const COVERING: readonly { cost: number; kinds: readonly Placed[] }[] = [
  { cost: 800, kinds: OTHER_TEXT },
  { cost: 400, kinds: ["words"] },
  { cost: 250, kinds: ["ink", "loops"] },
  { cost: 120, kinds: SURFACES },
];
/** Moxel makes way for a label, and the bounds keep off the system's bars. */
const MAY_COVER: readonly Placed[] = ["moxel", "system"];

export interface ChipPlace {
  box: Box;
  /** From under the chip to its mark. Null for a near chip, and where the line would cross something. */
  leader: readonly [Pair, Pair] | null;
}

interface Site {
  layer: SceneLayer;
  beat: InkBeat;
  size: Size;
  anchor: Point;
  /** Boxes close along the mark's own ink. */
  inks: readonly Box[];
  /** What the label stands beside. */
  mark: Box;
  bounds: Box;
}

export function placeChip(layer: SceneLayer, beat: InkBeat, size: Size): ChipPlace | null {
  const { k, viewBox } = layer;
  const anchor = chipAnchor(beat, k, true);
  const link = linkOf(layer, beat);
  const mark = anchor && markedBox(beat, link ? null : anchor, k);
  if (!anchor || !mark) return null;
  const inks = strokeBoxesForShape(beat, 1.5 * k, { ownRadius: true });
  const bar = labelBarPx(k);
  const bounds = growBox({ x: 0, y: bar, w: viewBox.w, h: viewBox.h - bar }, -SCREEN_MARGIN_PT * k);
  const site = { layer, beat, size, anchor, inks, mark, bounds };

  const taken = placedBoxes(layer, MAY_COVER, boxCenter(mark));
  const { costOf, leaderOf } = judgeOf(site, taken);
  const near = link ? linkSpots(link, size, LINK_GAP_PT * k) : nearSpots(site);
  const far = FARTHER_PT.flatMap((gap) =>
    link ? linkSpots(link, size, gap * k) : spotsAround(mark, size, gap * k),
  );
  const scored = [...near, ...far].map((at, i) => {
    const box = keptInside({ ...at, ...size }, bounds);
    // Among equals, the earlier spot wins.
    return { box, cost: costOf(box) + (i < near.length ? i / near.length : GAP_PT) };
  });
  const best = scored.reduce((least, next) => (next.cost < least.cost ? next : least)).box;

  const placed = taken.filter(({ is }) => OTHER_TEXT.includes(is));
  const isOnLabel = placed.some((other) => boxesIntersect(other, best));
  const dy = isOnLabel
    ? nudgeInkBox(best, placed, size.h, bounds) || advanceSaturatedLabel(best, placed, bounds)
    : 0;
  const box = { ...best, y: best.y + dy };
  const isInFigure = insideSpots(beat, size, GAP_PT * k).some(
    ({ x, y }) => x === box.x && y === box.y,
  );
  return { box, leader: isInFigure ? null : leaderOf(box) };
}

/**
 * Returns the box of the mark's line without its badge, together with the words that a bar lies under. `tip`: where an
 * arrow points, if its label names what is there.
 */
function markedBox(beat: InkBeat, tip: Point | null, k: number): Box | null {
  const isPointer = beat.shape === "arrow" || menuArrowOf(beat);
  if (tip && isPointer) return growBox({ ...tip, w: 0, h: 0 }, 4 * k);
  const lines = beat.parts?.filter(({ shape }) => shape !== "dot") ?? [beat];
  const drawn = unionOf(
    lines.flatMap((line) => strokeBoxesForShape(line, 1.5 * k, { ownRadius: true })),
  );
  const { box } = beat;
  if (!drawn || !box) return drawn;
  // A list row or a field can be much wider than the words that were ringed in it.
  const isPartOfRow =
    drawn.x > box.x - GAP_PT * 2 * k && box.w - drawn.w > 40 * k && drawn.w > 20 * k;
  return unionOf([drawn, isPartOfRow ? { ...box, x: drawn.x, w: drawn.w } : box]);
}

/** Returns the ends of an arrow that leads from one shape to another. */
function linkOf({ regions, k }: SceneLayer, beat: InkBeat): readonly [Pair, Pair] | null {
  const [tail, tip] = [beat.coords[0], beat.coords.at(-1)];
  if (beat.shape !== "arrow" || beat.box || !tail || !tip) return null;
  const shapesAt = ([x, y]: Pair) =>
    regions.filter(({ corners }) => {
      const span = boxOf(corners);
      return span && containsPoint(growBox(span, LINK_REACH_PT * k), { x, y });
    });
  const [from, to] = [shapesAt(tail), shapesAt(tip)];
  const isLink = from.some((one) => !to.includes(one)) && to.some((one) => !from.includes(one));
  return isLink ? [tail, tip] : null;
}

/** Such an arrow is named at its middle. At its tip, the name would read as that of the next shape. */
function linkSpots(link: readonly [Pair, Pair], size: Size, gap: number): Point[] {
  return [0.5, 0.4, 0.6].flatMap((t) => besideSegment(link, t, size, gap));
}

/** Returns the spots that touch the mark, the best first. */
function nearSpots({ layer: { k }, beat, size, anchor, inks, mark }: Site): Point[] {
  const { w, h } = size;
  const gap = GAP_PT * k;
  const level = boxCenter(mark).y - h / 2;
  const sidesOf = (box: Box) =>
    [box.x + box.w + gap, box.x - gap - w].map((x) => ({ x, y: level }));
  const beside = [...sidesOf(mark), ...sidesOf(unionOf([mark, ...inks]) ?? mark)];
  const isRound = beat.shape === "circle" || beat.shape === "ellipse";
  const hanging = {
    x: anchor.x + (isRound ? gap : 1.5 * gap),
    y: anchor.y - (isRound ? h : 0.55 * h),
  };
  const [above, below] = [mark.y - gap - h, mark.y + mark.h + gap];
  const flush = [above, below].flatMap((y) => [mark.x + mark.w - w, mark.x].map((x) => ({ x, y })));
  const slid = [-0.2, 0.2].flatMap((by) => beside.map(({ x, y }) => ({ x, y: y + by * h })));

  return [
    ...insideSpots(beat, size, gap),
    ...(drawFix("nearInk") ? segmentSpots(beat, w, h, gap + 2 * k) : []),
    ...(isOneRow(beat, mark, size) ? beside : []),
    hanging,
    ...spotsAround(mark, size, gap),
    ...slid,
    ...flush,
  ];
}

/** The label of one line of text, or of one control, belongs on its row. */
function isOneRow(beat: InkBeat, mark: Box, chip: Size): boolean {
  return !!beat.box && mark.h <= 2 * chip.h;
}

/** A figure's name stands in its middle, if it fits there. */
function insideSpots(beat: InkBeat, { w, h }: Size, pad: number): Point[] {
  const [region] = drawFix("areaInside") && !beat.box ? areaRegionsOf([beat]) : [];
  const inner = region && regionInnerBox(region, pad / 2);
  if (!inner || inner.w < w || inner.h < h) return [];
  const { x, y } = boxCenter(inner);
  return [{ x: x - w / 2, y: y - h / 2 }];
}

/** Gathers what lies around the mark once, for judging all of its spots. */
function judgeOf({ layer: { k }, beat, size, inks, mark }: Site, taken: readonly PlacedBox[]) {
  const map = page.occupancy;
  const reach = growBox(mark, (FARTHER_PT.at(-1) ?? 0) * k + size.w + size.h);
  const near = <Item extends Box>(boxes: readonly Item[] | null | undefined) =>
    (boxes ?? []).filter((box) => boxesIntersect(box, reach));

  const ink = [...inks, ...aheadOfTip(beat, k)].map((box) => ({ ...box, is: "ink" as const }));
  const around = near([...taken, ...ink]).map((box) =>
    TEXT.includes(box.is) ? { ...growBox(box, 2 * k), is: box.is } : box,
  );
  const edges = near([map?.edges, map?.vedges, map?.cedges].flatMap((list) => list ?? []));
  const inTheWay = around.filter((box) => {
    if (TEXT.includes(box.is)) return !containsBox(mark, box, 4 * k);
    return SURFACES.includes(box.is) && !boxesIntersect(box, mark);
  });
  const sides = near(map?.vedges).filter((edge) => apartOf(edge, mark) > 2 * k);

  const lines = near(measuredWords());
  const metrics = { k, lineH: lineHeight(lines, k), edges: map?.edges ? near(map.edges) : null };
  const rivals = lines
    .filter((line) => !boxesIntersect(line, mark))
    .map((line) => ({ line, face: pillOf(line, metrics) }));
  const naming = { lineH: metrics.lineH, own: [mark], rivals };

  const isFar = (chip: Box) =>
    [...(beat.box ? [mark] : []), ...inks].every((own) => apartOf(own, chip) > LEADER_FROM_PT * k);
  const leaderOf = (chip: Box): ChipPlace["leader"] => {
    if (!isFar(chip)) return null;
    const spine = growBox(chip, -chip.h / 2);
    const from = nearestPoint(spine, boxCenter(mark));
    // The corners of a round mark's box are empty, so the leader ends on the line itself.
    const ends = beat.box && isLevel(chip, mark) ? [mark] : inks;
    const end = ends.reduce(
      (a, b) => (apartOf(b, spine) < apartOf(a, spine) ? b : a),
      ends[0] ?? mark,
    );
    const to = nearestPoint(end, from);
    const line = [[from.x, from.y] as const, [to.x, to.y] as const] as const;
    const pieces = boxesAlong(line, 0);
    return inTheWay.some((box) => pieces.some((piece) => boxesIntersect(piece, box))) ? null : line;
  };

  const isOnRow = (chip: Box) => isOneRow(beat, mark, chip) && isLevel(chip, mark);
  const costOf = (chip: Box) => {
    // The marked row or field is a surface that its label may lie on, and so is what a figure was drawn over.
    const isInFigure = !beat.box && containsBox(mark, chip);
    const foreign = around.filter((box) => {
      const isOwn = containsPoint(box, boxCenter(mark)) && containsBox(box, chip, k);
      return !SURFACES.includes(box.is) || !(isOwn || (isInFigure && isOfPage(box)));
    });
    const covering = COVERING.reduce((sum, { cost, kinds }) => {
      const under = foreign.filter(({ is }) => kinds.includes(is));
      const share = coveredArea(chip, under) / boxArea(chip);
      return share > 0 ? sum + cost * (0.5 + Math.min(1, share)) : sum;
    }, 0);
    const core = isOnRow(chip) ? growBox(chip, 0, -OVERHANG_PT * k) : chip;
    const between = unionOf([chip, mark].map((box) => ({ ...boxCenter(box), w: 0, h: 0 }))) ?? chip;
    const twoShades = map?.edges ? COST.twoShades : COST.twoSurfaces;
    return (
      Math.max(0, apartOf(chip, mark) / k - 2 * GAP_PT) * (isOnRow(chip) ? 0.5 : 1) +
      covering +
      (edges.some((edge) => boxesIntersect(edge, core)) ? COST.twoSurfaces : 0) +
      (spansLightAndDark(chip) ? COST.lightAndDark : 0) +
      (labelOneShade(map, chip) ? 0 : twoShades) +
      (sides.some((edge) => boxesIntersect(edge, between)) ? COST.otherSurface : 0) +
      (beat.box && isFar(chip) && !leaderOf(chip) ? COST.unjoined : 0) +
      (beat.box && !namesOwnLine(chip, naming) ? COST.ambiguous : 0) +
      (isOneRow(beat, mark, chip) && !isLevel(chip, mark) ? COST.offRow : 0)
    );
  };
  return { costOf, leaderOf };
}

/** Sees a pane's side from the cells alone, since the page's edges can arrive after the label. */
function spansLightAndDark({ x, y, w, h }: Box): boolean {
  const lumAt = (across: number) => pageLumUnder({ x: across, y, w: 0, h });
  return Math.abs(lumAt(x) - lumAt(x + w)) > PANE_CONTRAST;
}

/** Returns an arrow's head and the place that it points at, which its label must leave visible. */
function aheadOfTip({ shape, coords }: InkBeat, k: number): Box[] {
  const [tail, tip] = [coords[0], coords.at(-1)];
  if (shape !== "arrow" || !tail || !tip) return [];
  const angle = Math.atan2(tip[1] - tail[1], tip[0] - tail[0]);
  const around = (ahead: number, radius: number) => {
    const [x, y] = [tip[0] + ahead * k * Math.cos(angle), tip[1] + ahead * k * Math.sin(angle)];
    return growBox({ x, y, w: 0, h: 0 }, radius * k);
  };
  return [around(-6, 9), around(14, 12)];
}

function keptInside(box: Box, { x, y, w, h }: Box): Box {
  const left = clamp(box.x, x, Math.max(x, x + w - box.w));
  return { ...box, x: left, y: clamp(box.y, y, y + h - box.h) };
}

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
  clamp,
  growBox,
  type Point,
  type Size,
  unionOf,
} from "#page/lib/common/geometry.ts";
import { apartOf, lineHeight, markLinePoints } from "#page/lib/moxel/ink/ink-fit/index.ts";
import { drawFix } from "../../draw-fix.ts";
import { coveredArea } from "../../geometry/boxes.ts";
import { chipSpotBesideMark, segmentSpots, spotsAround } from "../../geometry/chip-spots.ts";
import { advanceSaturatedLabel, nudgeInkBox } from "../../geometry/label-steps.ts";
import { areaRegionsOf, regionInnerBox } from "../../geometry/regions.ts";
import { strokeBoxesForShape } from "../../geometry/shape-boxes.ts";
import { page } from "../../page-state.ts";
import type { InkBeat, SceneLayer } from "../../scene/layer.ts";
import { measuredWords, pageClutter, pageWords } from "../page-words.ts";
import { placedBoxes } from "../placed-boxes.ts";
import { chipAnchor, menuArrowOf } from "./anchor.ts";
import { isLevel, namesOwnLine, pillOf } from "./naming.ts";
import { labelBarPx, labelOneShade } from "./surface-shade.ts";

/** In points. */
const GAP_PT = 6;
const SCREEN_MARGIN_PT = 4;
/** The further gaps tried on a crowded page. */
const FARTHER_PT = [12, 20, 30, 42, 56, 72, 92, 116, 144];

/** What each flaw costs, in points of distance from the mark. The first three are for covering at all. */
const COST = { words: 400, ink: 250, controls: 120, twoSurfaces: 45, ambiguous: 30, offRow: 4 };

export interface ChipPlace {
  box: Box;
  /** What the label hangs from. */
  mark: Box;
}

export function placeChip(layer: SceneLayer, beat: InkBeat, size: Size): ChipPlace | null {
  const { k, viewBox } = layer;
  const anchor = chipAnchor(beat, k, true);
  const inks = strokeBoxesForShape(beat, 1.5 * k, { ownRadius: true });
  const drawn = unionOf(inks);
  if (!anchor || !drawn) return null;
  const isArrow = beat.shape === "arrow" || !!menuArrowOf(beat);
  const mark = isArrow ? growBox({ ...anchor, w: 0, h: 0 }, 4 * k) : markedBox(beat, drawn);
  const bar = labelBarPx(k);
  const bounds = growBox({ x: 0, y: bar, w: viewBox.w, h: viewBox.h - bar }, -SCREEN_MARGIN_PT * k);
  const site = { layer, beat, size, anchor, inks, mark, bounds, isArrow };

  const costOf = costFunction(site);
  const near = nearSpots(site);
  const far = FARTHER_PT.flatMap((gap) => spotsAround(mark, size, gap * k));
  const scored = [...near, ...far].map((at, i) => {
    const box = keptInside({ ...at, ...size }, bounds);
    const distance = i < near.length ? i / near.length : apartOf(box, mark) / k;
    return { box, cost: costOf(box) + distance };
  });
  const { box } = scored.reduce((best, next) => (next.cost < best.cost ? next : best));

  const placed = placedBoxes(layer);
  const dy =
    nudgeInkBox(box, placed, size.h / 2, bounds) || advanceSaturatedLabel(box, placed, bounds);
  return { box: { ...box, y: box.y + dy }, mark };
}

interface Site extends Pick<ChipPlace, "mark"> {
  layer: SceneLayer;
  beat: InkBeat;
  size: Size;
  anchor: Point;
  /** Boxes close along the mark's own line. */
  inks: readonly Box[];
  bounds: Box;
  isArrow: boolean;
}

/** An underline lies off its words, and a ring around a button's words may lie inside the button. */
function markedBox({ box, parts }: InkBeat, drawn: Box): Box {
  const lines = parts?.filter(({ shape }) => shape !== "dot") ?? [];
  const withoutBadge = unionOf(lines.flatMap((part) => strokeBoxesForShape(part, 1))) ?? drawn;
  return unionOf([withoutBadge, ...(box ? [box] : [])]) ?? drawn;
}

/** The spots that touch the mark, the best first. */
function nearSpots({ layer, beat, size, anchor, inks, mark, bounds }: Site): Point[] {
  const { k, markAreas, chipBoxes } = layer;
  const { w, h } = size;
  const gap = GAP_PT * k;
  const level = boxCenter(mark).y - h / 2;
  const beside = [mark.x + mark.w + gap, mark.x - gap - w].map((x) => ({ x, y: level }));
  const hanging = { x: anchor.x + gap, y: anchor.y - (beat.shape === "rect" ? 0.55 * h : h) };
  const [above, below] = [mark.y - gap - h, mark.y + mark.h + gap];
  const flush = [above, below].flatMap((y) => [mark.x + mark.w - w, mark.x].map((x) => ({ x, y })));
  const slid = [-0.25, 0.25].flatMap((by) => beside.map(({ x, y }) => ({ x, y: y + by * h })));

  const spots = [
    ...insideSpots(beat, size, gap),
    ...(drawFix("nearInk") ? segmentSpots(beat, w, h, gap + 2 * k) : []),
    // The label of one line of text stands on that line's row.
    ...(beat.box && mark.h <= 2 * h ? beside : []),
    hanging,
  ];
  if (page.occupancy && !measuredWords()) {
    // Only the busy cells are known so far.
    const search = { mark, inks, gap, bounds, spots, avoid: markAreas, boxes: chipBoxes };
    spots.unshift(chipSpotBesideMark({ ...search, placed: { ...hanging, w, h }, grid: page.occupancy }));
  }
  return [...spots, ...spotsAround(mark, size, gap), ...slid, ...flush];
}

/** A figure's name stands in its middle, if it fits there. */
function insideSpots(beat: InkBeat, { w, h }: Size, pad: number): Point[] {
  const [region] = drawFix("areaInside") && !beat.box ? areaRegionsOf([beat]) : [];
  const inner = region && regionInnerBox(region, pad / 2);
  if (!inner || inner.w < w || inner.h < h) return [];
  const { x, y } = boxCenter(inner);
  return [{ x: x - w / 2, y: y - h / 2 }];
}

function costFunction({ layer, beat, size, inks, mark, isArrow }: Site): (chip: Box) => number {
  const { k } = layer;
  const map = page.occupancy;
  const reach = growBox(mark, (FARTHER_PT.at(-1) ?? 0) * k + size.w + size.h);
  const near = (boxes: readonly Box[] | null | undefined) =>
    (boxes ?? []).filter((box) => boxesIntersect(box, reach));

  const words = near(pageWords()).map((word) => growBox(word, 2 * k));
  const strokes = layer.strokeBoxes.filter(({ sketch }) => !sketch || !isArrow);
  const ink = near([...inks, ...strokes, ...layer.markAreas, ...aheadOfTip(beat, k)]);
  const placed = near(placedBoxes(layer)).map((box) => growBox(box, 2 * k));
  const controls = near(pageClutter());
  const edges = near([map?.edges, map?.vedges, map?.cedges].flatMap((list) => list ?? []));

  const lines = near(measuredWords());
  const metrics = { k, lineH: lineHeight(lines, k), edges: map?.edges ? near(map.edges) : null };
  const rivals = lines
    .filter((line) => !boxesIntersect(line, mark))
    .map((line) => ({ line, face: pillOf(line, metrics) }));
  const naming = { lineH: metrics.lineH, own: [mark], rivals };

  return (chip) => {
    const covering = (boxes: readonly Box[], cost: number) => {
      const share = coveredArea(chip, boxes) / boxArea(chip);
      return share > 0 ? cost * (0.5 + Math.min(1, share)) : 0;
    };
    const isOnOneSurface =
      !edges.some((edge) => boxesIntersect(edge, chip)) && labelOneShade(map, chip);
    return (
      covering(placed, 2 * COST.words) +
      covering(words, COST.words) +
      covering(ink, COST.ink) +
      covering(controls, COST.controls) +
      (isOnOneSurface ? 0 : COST.twoSurfaces) +
      (!beat.box || namesOwnLine(chip, naming) ? 0 : COST.ambiguous) +
      (!beat.box || mark.h > 2 * chip.h || isLevel(chip, mark) ? 0 : COST.offRow)
    );
  };
}

/** The place that an arrow points at, which its label must leave visible. */
function aheadOfTip(beat: InkBeat, k: number): Box[] {
  const points = beat.shape === "arrow" ? markLinePoints(beat) : [];
  const [tail, tip] = [points[0], points.at(-1)];
  if (!tail || !tip) return [];
  const angle = Math.atan2(tip[1] - tail[1], tip[0] - tail[0]);
  const [x, y] = [tip[0] + 14 * k * Math.cos(angle), tip[1] + 14 * k * Math.sin(angle)];
  return [growBox({ x, y, w: 0, h: 0 }, 16 * k), growBox({ x: tip[0], y: tip[1], w: 0, h: 0 }, 9 * k)];
}

function keptInside(box: Box, { x, y, w, h }: Box): Box {
  return { ...box, x: clamp(box.x, x, Math.max(x, x + w - box.w)), y: clamp(box.y, y, y + h - box.h) };
}

/**
 * NAME     shapes: paints one shape of a scene
 * PURPOSE  Marks on an app are one thin line in Moxel's colour. Lesson shapes are drawn with the
 *          pen.
 * SCOPE    paintShape, paintCrisp
 */
import { boxOf, type Box } from "#page/lib/common/geometry.ts";
import type { Point } from "#page/lib/moxel/script/beats/beat.ts";
import { inkFor } from "#page/lib/moxel/ink/handwriting/index.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import { fitMark } from "#page/lib/moxel/ink/ink-fit/index.ts";
import {
  arrowInk,
  handRuns,
  type InkPart,
  markInk,
  runPath,
} from "#page/lib/moxel/ink/mark-kit/index.ts";
import { alongCurve, type Style } from "#page/lib/moxel/ink/teach-style.ts";
import { page } from "../page-state.ts";
import { inkTextColor, MARK_SKIN, skinOfColor } from "../paint/ink-palette.ts";
import { paintLabelChip } from "../paint/label-chips/index.ts";
import { measuredWords, pageLumUnder } from "../paint/page-words.ts";
import type { InkBeat, SceneLayer } from "../scene/layer.ts";

/** The pen's line width, in points. */
const PEN_LINE_PT = 3;
const EDGE = "#262624";

/** Incremented for each mark, so that no two wobble alike. */
let shapeSeed = 0;
/** A scene that is painted again gets the same ink. */
export function restartSeeds(): void {
  shapeSeed = 0;
}

export function paintShape(scene: SceneLayer, drawn: InkBeat, style: Style = "marks"): void {
  if (drawn.__unresolvedPlaceholder) return;
  const { k, viewBox, marks: placed } = scene;
  const words = measuredWords() ?? [];
  const skin = drawn.color ?? "coral";
  const beat = fitMark(drawn, words, { k, viewBox, placed, skin, asked: page.showAsked });
  if (beat.mark) placed.push(beat);
  if (beat.shape === "sketch") return paintSketch(scene, beat);
  const plain = plainForm(beat, k);
  if (style === "pen" && !beat.crisp && !beat.mark) paintFree(scene, plain);
  else paintCrisp(scene, plain);
}

/** A mark of the kit: one thin line in its colour. */
export function paintCrisp(scene: SceneLayer, beat: InkBeat): void {
  const { k, viewBox } = scene;
  const color = MARK_SKIN.get(skinOfColor(beat.color)) ?? EDGE;
  const { parts, runs } = markInk(beat, {
    seed: ++shapeSeed,
    k,
    color,
    viewBox,
    isLight: (lines) => isLight(lines, k),
  });
  if (parts.length === 0) return;
  const group = makeSvg(document, "g", { class: "moxel-mark" });
  group.append(...parts.map((part) => element(part, color)));
  finish(scene, beat, group, runs, boxOf(runs.flat()) ?? boxOf(beat.coords), color);
}

/** Samples the page along the line itself, since the ringed element may be dark on a light page. */
function isLight(runs: readonly Point[][], k: number): boolean {
  const pieces = runs.flatMap((run) => boxesAlong(run, 40 * k));
  const sum = pieces.reduce((light, piece) => light + pageLumUnder(piece), 0);
  return sum >= 0.5 * pieces.length;
}

function element(part: InkPart, color: string): SVGElement {
  switch (part.is) {
    case "line":
      return stroke(part.d, part.color, part.width, part.className, part.opacity);
    case "fill": {
      const { d, color: fill, opacity = 1, className } = part;
      return makeSvg(document, "path", { d, fill, "fill-opacity": opacity, class: className });
    }
    case "number": {
      const [x, y] = part.at;
      const look = { x, y, dy: "0.35em", "text-anchor": "middle", "font-size": part.size };
      const words = { ...look, fill: inkTextColor(color), class: "moxel-mark-number" };
      return makeSvg(document, "text", words, part.text);
    }
  }
}

/** Paints a lesson's shape with the pen, in the colour that the script names. */
function paintFree(scene: SceneLayer, beat: InkBeat): void {
  const { k } = scene;
  const isArrow = beat.shape === "arrow";
  const runs = isArrow ? arrowInk(beat.coords, k) : handRuns(beat, ++shapeSeed, k);
  const box = boxOf(runs.flat());
  if (!box) return;
  const { hex, isEdged } = penInk(beat, box);
  const group = makeSvg(document, "g", { class: "moxel-free" });
  const lines = runs.map((run, i) => ({
    d: runPath(beat, run),
    head: isArrow && i > 0 ? " moxel-mark-head" : "",
  }));
  for (const { d, head } of isEdged ? lines : [])
    if (!head) group.append(stroke(d, EDGE, (PEN_LINE_PT + 1.4) * k, "moxel-mark-edge", 0.28));
  for (const { d, head } of lines)
    group.append(stroke(d, hex, PEN_LINE_PT * k, `moxel-pen-line${head}`));
  finish(scene, beat, group, runs, box, hex);
}

/** On a light page the colour stays and gets an edge, so that a figure's parts can be told apart. */
function penInk(beat: InkBeat, box: Box): { hex: string; isEdged: boolean } {
  const skin = skinOfColor(beat.color);
  const lum = pageLumUnder(box);
  const own = MARK_SKIN.get(skin);
  return own && lum >= 0.5
    ? { hex: own, isEdged: true }
    : { hex: inkFor(skin, lum).hex, isEdged: false };
}

function finish(
  scene: SceneLayer,
  beat: InkBeat,
  group: SVGGElement,
  runs: readonly Point[][],
  box: Box | null,
  color: string,
): void {
  scene.svg.append(group);
  for (const run of runs) scene.strokeBoxes.push(...boxesAlong(run, 16 * scene.k));
  if (beat.box) scene.markAreas.push(beat.box);
  paintLabelChip(scene, beat, box, color);
}

/** A small picture, drawn on a square of 100 by 100 units. */
function paintSketch(scene: SceneLayer, beat: InkBeat): void {
  const box = boxOf(beat.coords);
  if (!beat.d || !box || !(box.w > 0 && box.h > 0)) return;
  const { hex } = penInk(beat, box);
  const line = stroke(beat.d, hex, PEN_LINE_PT, "moxel-pen-line");
  line.setAttribute(
    "transform",
    `translate(${box.x} ${box.y}) scale(${box.w / 100} ${box.h / 100})`,
  );
  line.setAttribute("vector-effect", "non-scaling-stroke"); // its width is then in points
  scene.svg.append(makeSvg(document, "g", { class: "moxel-free" }, line));
  scene.strokeBoxes.push(box);
  paintLabelChip(scene, beat, box, hex);
}

/** A curve flows through its points, a drawn path keeps its corners, and a free box gets soft ones. */
function plainForm(beat: InkBeat, k: number): InkBeat {
  const [a, b] = beat.coords;
  if (!a || !b) return beat;
  switch (beat.shape) {
    case "curve":
      return { ...beat, shape: "path", coords: alongCurve(beat.coords) ?? [a, b] };
    case "rect":
      return { ...beat, rx: beat.rx ?? 12 * k };
    case "path":
      return beat.mark ? beat : { ...beat, shape: "line" };
    case "arrow":
    case "circle":
    case "ellipse":
    case "line":
    case "polygon":
    case "sketch":
    case "dot":
    case "spot":
    case "group":
      return beat;
  }
}

function stroke(
  d: string,
  color: string,
  width: number,
  className: string,
  opacity?: number,
): SVGPathElement {
  return makeSvg(document, "path", {
    d,
    class: `moxel-target-shape ${className}`,
    fill: "none",
    stroke: color,
    "stroke-width": width,
    "stroke-opacity": opacity,
    "stroke-linecap": "round",
    "stroke-linejoin": "round",
  });
}

/** Boxes that follow the line, so that a place inside a ring stays free. */
function boxesAlong(run: readonly Point[], each: number): Box[] {
  const boxes: Box[] = [];
  let piece: Point[] = [];
  let length = 0;
  for (const point of run) {
    const last = piece.at(-1);
    if (last) length += Math.hypot(point[0] - last[0], point[1] - last[1]);
    piece.push(point);
    if (length < each) continue;
    boxes.push(...[boxOf(piece)].filter((box) => box !== null));
    [piece, length] = [[point], 0];
  }
  return [...boxes, ...[boxOf(piece)].filter((box) => box !== null)];
}

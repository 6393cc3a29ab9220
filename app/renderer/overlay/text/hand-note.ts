/**
 * NAME     hand-note: a note in his own hand
 * PURPOSE  a few words stand beside what they explain, on nobody else's words, written stroke by stroke
 * SCOPE    paintHandText
 */
import type { Box } from "#bridge/types/overlay.ts";
import { makeSvg } from "#page/lib/make.ts";
import { middleOf } from "#page/lib/moxel/boxes.ts";
import type { TextBeat } from "#page/lib/moxel/beats/beat.ts";
import {
  inkFor,
  inkPath,
  inkWidths,
  layout,
  type Note,
  sizeFor,
} from "#page/lib/moxel/handwriting/index.ts";
import { columnOf, noteSpot, type Spot } from "#page/lib/moxel/ink-fit/index.ts";
import { pathOfPoints, PEN, penHop, strokeTiming } from "#page/lib/moxel/motion.ts";
import { grown, union } from "../coordinates.ts";
import { page, reducedMotion } from "../page-state.ts";
import { skinOfColor } from "../paint/ink-palette.ts";
import { measuredWords, pageLumUnder, pageWords } from "../paint/page-words.ts";
import { himInNative } from "../resident/index.ts";
import { inkOf, type SceneLayer } from "../scene/layer.ts";
import type { PaintedText } from "./index.ts";

/** How wide a note may grow before it wraps, in writing sizes. */
const WIDEST_EM = 16;
/** How far from its subject a note may be moved, in points. */
const REACH_PT = 260;

/** Null when the hand has no form for one of its characters. */
export function paintHandText(scene: SceneLayer, beat: TextBeat): PaintedText | null {
  const { k, viewBox } = scene;
  const figure = page.showLane.startsWith("teach") ? union(scene.strokeBoxes) : null;
  const size = sizeFor({ k, vbW: viewBox.w, ...(figure ? { figure } : {}) });
  const room = viewBox.w - beat.x - 12 * k;
  const maxWidth = Math.max(5 * size, Math.min(WIDEST_EM * size, room));
  const laid = layout(beat.text, { x: beat.x, y: beat.y, size, maxWidth });
  if (!laid.ok) return null;

  const { dx, dy } = place(scene, laid.box);
  const box = { ...laid.box, x: laid.box.x + dx, y: laid.box.y + dy };
  scene.chipBoxes.push(box);
  const { hex } = inkFor(skinOfColor(beat.color), pageLumUnder(box));
  const group = makeSvg(document, "g", {
    class: "moxel-hand-note",
    transform: `translate(${dx} ${dy})`,
    fill: hex,
  });
  scene.svg.append(group);
  return { box, show: (at) => (at === "once" ? whole(group, laid, k) : write(group, laid, k)) };
}

/** Where the reply put it, unless words, ink or he himself are there; then the nearest free place of its column. */
function place(scene: SceneLayer, box: Box): { dx: number; dy: number } {
  const { k, viewBox } = scene;
  const him = himInNative(k);
  const words = measuredWords() ?? [];
  const busy = words.length > 0 ? [] : pageWords(); // not yet read: whatever is there is in the way
  const blocks = [...inkOf(scene), ...busy, ...(him ? [him] : [])];
  const screen = grown({ x: 0, y: 0, ...viewBox }, -8 * k);
  const column = columnOf(middleOf(box), words, screen, { k });
  const isNear = ({ clear, dist = 0 }: Spot) => clear && dist <= REACH_PT * k;
  const inColumn = noteSpot(box, blocks, { bounds: column, k, words });
  if (isNear(inColumn)) return inColumn;
  const anywhere = noteSpot(box, blocks, { bounds: screen, k, words });
  if (isNear(anywhere)) return anywhere;
  // a crowded page: close to the words, but on none of them
  return noteSpot(box, [...blocks, ...words], { bounds: screen, k });
}

async function whole(group: SVGGElement, note: Note, k: number): Promise<void> {
  for (const { pts } of note.strokes) {
    group.append(makeSvg(document, "path", { d: inkPath(pts, inkWidths(pts, note.pen, k)) }));
  }
}

/** The ink runs out of an unseen nib at the pace of a hand. */
async function write(group: SVGGElement, note: Note, k: number): Promise<void> {
  if (reducedMotion()) return whole(group, note, k);
  const plan = note.strokes.map((stroke, i) => {
    const points = stroke.pts.map(([x, y]) => [x / k, y / k] as const);
    const before = note.strokes[i - 1];
    return {
      pts: stroke.pts,
      widths: inkWidths(stroke.pts, note.pen, k),
      timing: strokeTiming(pathOfPoints(points)),
      rest: before ? hopMs(before, stroke, k) : 0,
    };
  });
  const total = plan.reduce((sum, { timing, rest }) => sum + timing.T + rest, 0);
  const pace = Math.max(WRITE_PACE, total / (note.lines * LINE_MAX_MS));

  // one clock for the whole note: a slow frame is caught up with, not added
  let next = performance.now();
  for (const { pts, widths, timing, rest } of plan) {
    const start = next + rest / pace;
    next = start + timing.T / pace;
    while (performance.now() < start) await frame();
    const path = makeSvg(document, "path");
    group.append(path);
    for (let now = performance.now(); now < next; now = performance.now()) {
      if (!group.isConnected) return;
      path.setAttribute("d", inkPath(pts, widths, timing.at((now - start) * pace).s * k));
      await frame();
    }
    path.setAttribute("d", inkPath(pts, widths));
  }
}

/** Letters come quicker than drawn lines, and a long line quicker still. */
const WRITE_PACE = 1.35;
const LINE_MAX_MS = 4500;

type Stroke = Note["strokes"][number];
function hopMs(from: Stroke, to: Stroke, k: number): number {
  const [end, start] = [from.pts.at(-1), to.pts[0]];
  if (!end || !start) return 0;
  const rest = from.word !== to.word ? PEN.WORD_MS : from.g !== to.g ? PEN.GLYPH_MS : PEN.LIFT_MS;
  return rest + penHop(end[0] / k, end[1] / k, start[0] / k, start[1] / k).T;
}

function frame(): Promise<void> {
  return new Promise((done) => requestAnimationFrame(() => done()));
}

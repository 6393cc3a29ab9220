/**
 * NAME     shape-strokes: draws a shape's armed strokes with the pen
 * PURPOSE  Each stroke's dash ends at the nib, and its faint edge is laid with it.
 * SCOPE    Exports penDraw. Native pixels.
 */
import { clamp, type Pair } from "#page/lib/common/geometry.ts";
import { type ArmedStroke, foldMarkEdges, layStroke, revealCompanions } from "../cursor/trace.ts";
import { strokeLength } from "../paint/reveal.ts";
import type { SceneLayer } from "../scene/layer.ts";
import { type Manner, type PenRun, penRun } from "./run.ts";

/** Bounds the work for coordinates far off the screen, which would otherwise freeze the page. */
const MAX_SAMPLES = 6000;

/** Always lifts the shape: no path keeps Moxel clear of a ring that is smaller than the body. */
export function penDraw(
  layer: SceneLayer,
  armed: readonly ArmedStroke[],
  manner: Manner,
  lift: (inks: Element[]) => void,
): Promise<PenRun | null> {
  const strokes = penStrokesOf(armed);
  const finished = new Set<ArmedStroke>();
  const lay = ({ stroke, edges }: (typeof strokes)[number], f: number) => {
    for (const { el } of [stroke, ...edges]) layStroke(el, f);
    if (f < 1 || finished.has(stroke)) return;
    finished.add(stroke);
    revealCompanions(stroke);
  };
  return penRun(
    layer,
    { strokes, lines: 1, pen: 2 * layer.k },
    {
      manner,
      pace: 1,
      body: { soft: true, search: false },
      before: () => lift(armed.map(({ el }) => el)),
      ink: (stroke, s) => lay(stroke, stroke.L > 0 ? clamp(s / stroke.L, 0, 1) : 1),
      showAll() {
        for (const stroke of strokes) lay(stroke, 1);
      },
    },
  );
}

/** The whole shape is one letter, so the pen only lifts between its strokes. */
function penStrokesOf(armed: readonly ArmedStroke[]) {
  return foldMarkEdges(armed).map((folded) => ({
    ...folded,
    pts: pointsAlong(folded.stroke.el),
    line: 0,
    word: 0,
    g: 0,
  }));
}

/** About one point per pixel. A stroke that cannot be read is two points at the origin. */
function pointsAlong(el: SVGGeometryElement): Pair[] {
  const length = strokeLength(el);
  const steps = clamp(Math.ceil(length), 1, MAX_SAMPLES);
  try {
    return Array.from({ length: steps + 1 }, (_, i): Pair => {
      const { x, y } = el.getPointAtLength((length * i) / steps);
      return [x, y];
    });
  } catch {
    return [
      [0, 0],
      [0, 0],
    ];
  }
}

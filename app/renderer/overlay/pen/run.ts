/**
 * NAME     run: plays the writer's plan on the teach cursor
 * PURPOSE  Ink is laid up to the nib at every frame, while Moxel moves beside it and the arm reaches.
 * SCOPE    Exports penRun and Manner. Native pixels.
 */
import { clamp, type Point, type Size } from "#page/lib/common/geometry.ts";
import type { CursorLife, Ending } from "#page/lib/moxel/ink/teach-play/index.ts";
import {
  type Body,
  body as planBody,
  type BodyOptions,
  type PenLayout,
  type PenStroke,
  plan as planPen,
  play,
} from "#page/lib/moxel/ink/writer/index.ts";
import { placeCursor, setCursorPencil, setCursorWriting } from "../cursor/node.ts";
import type { InkKind } from "../cursor/step-aside.ts";
import { ensureTeachCursor } from "../cursor/teach-cursor.ts";
import { page, type TeachCursor } from "../page-state.ts";
import { isLiveLayer, type SceneLayer } from "../scene/layer.ts";
import { layerTiming } from "../scene/timing.ts";

/** How Moxel moves around the pen's work: plainly, or with Moxel Life. */
export interface Manner {
  /** Flies to where the ink starts, and updates `teach.pos`. */
  fly(teach: TeachCursor, to: Point, layer: SceneLayer): Promise<Ending>;
  stepAside(layer: SceneLayer, kind: InkKind): Promise<void>;
  lifeFor(node: SVGGElement): CursorLife | null;
}

export interface PenRunOptions<Stroke> {
  manner: Manner;
  /** Inks a stroke of length `L` up to `s`. */
  ink(stroke: Stroke & { L: number }, s: number): void;
  /** Called instead of `ink` under reduced motion, and when the run is cut short. */
  showAll(): void;
  /** Called just before the first ink. */
  before?(body: Body): void;
  pace?: number;
  body?: BodyOptions;
}

export interface PenRun {
  /** The draw generation of this run. */
  gen: number;
  node: SVGGElement;
}

/** Resolves null when the scene is gone or there is nothing to write. The ink always ends up whole. */
export async function penRun<Stroke extends PenStroke>(
  layer: SceneLayer,
  layout: PenLayout<Stroke>,
  options: PenRunOptions<Stroke>,
): Promise<PenRun | null> {
  let run: PenRun | null = null;
  try {
    const [x, y] = layout.strokes[0]?.pts[0] ?? [];
    if (x === undefined || y === undefined) return null;
    const teach = await ensureTeachCursor(layer.viewBox, { x, y }, layer.id);
    run = teach && isLiveLayer(layer) ? await write(teach, layer, layout, options) : null;
    return run;
  } finally {
    if (!run) options.showAll();
  }
}

async function write<Stroke extends PenStroke>(
  teach: TeachCursor,
  layer: SceneLayer,
  layout: PenLayout<Stroke>,
  options: PenRunOptions<Stroke>,
): Promise<PenRun | null> {
  const { k, viewBox } = layer;
  const { manner, pace } = options;
  const node = teach.cursorNode;
  const life = manner.lifeFor(node);
  life?.unpoint();
  const plan = planPen(layout, { k, settle: true, ...(pace && { pace }) });
  const body = planBody(plan, { ...options.body, k });
  // From a place on the screen the hand cannot reach such ink, so it is drawn without the pencil.
  const isHeldOn = leavesScreen(body, viewBox);
  const standAt = (at: Point) => (isHeldOn ? heldOnScreen(at, body, viewBox) : at);
  const place = (x: number, y: number) => {
    teach.pos = standAt({ x, y });
    placeCursor(node, teach.pos.x, teach.pos.y);
  };
  // Taken before the flight, so that the previous run's stow leaves the pencil out.
  const run = { gen: ++page.teachDrawGen, node };

  const timing = layerTiming(layer);
  if (timing.reduceMotion) {
    options.showAll();
    const end = body.at(plan.T);
    place(end.x, end.y);
    return run;
  }
  if ((await manner.fly(teach, standAt(body.at(0)), layer)) !== "done") return null;
  if (isHeldOn) setCursorPencil(node, false);
  else setCursorWriting(node, true);
  life?.drawing(true);
  options.before?.(body);

  const arms = node.querySelectorAll<SVGElement>(".moxel-arm-l");
  const palms = node.querySelectorAll<SVGElement>(".moxel-hand-l");
  const ending = await play({
    ...timing,
    plan,
    body,
    place,
    settleFromRest: true,
    ink(i, s) {
      const stroke = plan.strokes[i];
      if (stroke) options.ink(stroke, s);
    },
    pose(arm, hand) {
      if (isHeldOn) return;
      for (const { style } of arms) style.transform = `rotate(${arm}deg)`;
      for (const { style } of palms) style.transform = `rotate(${hand}deg)`;
    },
  });
  return ending === "done" ? run : null;
}

function leavesScreen(body: Body, { w, h }: Size): boolean {
  const { x0, y0, x1, y1 } = body.span();
  return x0 < -1 || y0 < -1 || x1 > w + 1 || y1 > h + 1;
}

function heldOnScreen({ x, y }: Point, { box }: Body, { w, h }: Size): Point {
  return { x: clamp(x, -box.x0, w - box.x1), y: clamp(y, -box.y0, h - box.y1) };
}

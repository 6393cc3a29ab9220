/**
 * NAME     pen: Moxel draws and writes with the pencil in the right hand
 * PURPOSE  Every stroke of a lesson comes out of the pencil. Moxel then steps aside and stows it.
 * SCOPE    startPen registers the plain entries. Teaching with Moxel Life uses queueInk, penShape and
 *          penNote with its own manner.
 */
import type { TextBeat } from "#page/lib/moxel/script/beats/beat.ts";
import { boardFitArrive } from "../board/index.ts";
import { paintHeldBack } from "../cursor/draw-shape.ts";
import { setCursorPencil } from "../cursor/node.ts";
import { type InkKind, stepAside } from "../cursor/step-aside.ts";
import { ensureTeachCursor, flyTeachCursor } from "../cursor/teach-cursor.ts";
import { pieces } from "../registry.ts";
import { page } from "../page-state.ts";
import { fitOwnInkMark } from "../paint/page-fit.ts";
import { rearmSceneEnd } from "../scene/index.ts";
import { type InkBeat, isLiveLayer, type SceneLayer } from "../scene/layer.ts";
import { pause, queueTeachJob } from "../scene/timing.ts";
import { type PaintedText, paintText } from "../text/index.ts";
import { liftAbove } from "./lift.ts";
import type { Manner, PenRun } from "./run.ts";
import { penDraw } from "./shape-strokes.ts";
import { glyphWrite, handWrite } from "./words.ts";

/** The pencil stays out this long, in case more ink follows. */
const STOW_MS = 900;

const PLAIN: Manner = { fly: flyTeachCursor, stepAside, lifeFor: () => null };

export function startPen(): void {
  pieces.penShape = (layer, beat) =>
    queueInk(layer, beat, () => penShape(layer, fitOwnInkMark(layer, beat), PLAIN));
  pieces.penText = (layer, beat) =>
    queueInk(layer, beat, () => penNote(layer, paintText(layer, beat, true), PLAIN));
}

/** Queues the job that draws a beat. A part of a figure is first brought onto the teaching board. */
export function queueInk(
  layer: SceneLayer,
  beat: InkBeat | TextBeat,
  draw: () => Promise<void>,
): void {
  const fit = boardFitArrive(beat, layer);
  queueTeachJob(layer.id, async () => {
    if (!isLiveLayer(layer)) return;
    fit?.start();
    try {
      await draw();
    } finally {
      fit?.done();
      rearmSceneEnd();
    }
  });
}

/** `beat` is already fitted. */
export async function penShape(layer: SceneLayer, beat: InkBeat, manner: Manner): Promise<void> {
  const held = paintHeldBack(layer, beat);
  if (!held) return;
  const { strokes, target, release } = held;
  try {
    if (!target) return;
    if (strokes.length > 0) {
      const draw = (lift: Lift) => penDraw(layer, strokes, manner, lift).finally(release);
      return await withPencil(layer, "shape", manner, draw);
    }
    // A dot or a fill has no line, so Moxel only visits it.
    const teach = await ensureTeachCursor(layer.viewBox, target, layer.id);
    if (!teach || (await manner.fly(teach, target, layer)) !== "done") return;
  } finally {
    release();
  }
  await manner.stepAside(layer, "shape");
}

/** A typed note is left to fade in. */
export async function penNote(
  layer: SceneLayer,
  note: PaintedText | null,
  manner: Manner,
): Promise<void> {
  if (!note || note.kind === "typed") return;
  const kind = note.kind === "hand" && note.layout.lines > 1 ? "wrapped" : "text";
  await withPencil(layer, kind, manner, (lift) =>
    note.kind === "hand" ? handWrite(layer, note, manner, lift) : glyphWrite(layer, note, manner),
  );
}

type Lift = (inks: Element[]) => void;

/** Ink that `draw` lifts stays above Moxel until the step aside is over. */
async function withPencil(
  layer: SceneLayer,
  kind: InkKind,
  manner: Manner,
  draw: (lift: Lift) => Promise<PenRun | null>,
): Promise<void> {
  let restore: (() => void) | undefined;
  try {
    const run = await draw((inks) => {
      if (page.teach) restore = liftAbove(inks, page.teach.svg);
    });
    if (!run) {
      // The cursor outlives a step that was left in mid-stroke.
      if (page.teach && page.activeSceneId === layer.id) stowPencil(page.teach.cursorNode, manner);
      return;
    }
    await manner.stepAside(layer, kind);
    void pause(STOW_MS, layer.id).then((isLive) => {
      if (isLive && run.gen === page.teachDrawGen) stowPencil(run.node, manner);
    });
  } finally {
    restore?.();
  }
}

function stowPencil(node: SVGGElement, manner: Manner): void {
  if (!node.isConnected) return;
  setCursorPencil(node, false);
  manner.lifeFor(node)?.drawing(false);
}

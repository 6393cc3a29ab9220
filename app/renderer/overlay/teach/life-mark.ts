/**
 * NAME     life-mark: Moxel points at a part of an app while its mark appears
 * PURPOSE  An app is shown, never drawn on: no pencil comes out.
 * SCOPE    Exports lifeMark, a job for the teach queue. Native pixels.
 */
import { boxCenter } from "#page/lib/common/geometry.ts";
import { markBox, showMark } from "#page/lib/moxel/ink/teach-play/index.ts";
import { asMark } from "#page/lib/moxel/ink/teach-style.ts";
import { freeSpot, placedBeside } from "../cursor/step-aside.ts";
import { ensureTeachCursor } from "../cursor/teach-cursor.ts";
import { page } from "../page-state.ts";
import { isKitShape } from "../paint/clean-ink.ts";
import { paintedBy } from "../paint/reveal.ts";
import { type InkBeat, isLiveLayer, type SceneLayer } from "../scene/layer.ts";
import { layerTiming } from "../scene/timing.ts";
import { paintShape } from "../shapes/index.ts";
import { lifeCursorFor } from "./cursor-lives.ts";
import { placerOf, stowPencil, turnArm } from "./life-moves.ts";

/** `beat` is already fitted. */
export async function lifeMark(layer: SceneLayer, beat: InkBeat): Promise<void> {
  const { k, viewBox, id } = layer;
  const mark = isKitShape(beat) ? beat : (asMark(beat) ?? beat);
  const hint = boxCenter(markBox(mark) ?? { x: 0, y: 0, ...viewBox });
  const teach = await ensureTeachCursor(viewBox, hint, id);
  if (!teach || !isLiveLayer(layer)) return;
  const node = teach.cursorNode;
  page.teachDrawGen++;
  const life = lifeCursorFor(node);
  const shown = await showMark({
    ...layerTiming(layer),
    mark,
    k,
    viewBox,
    life,
    from: teach.pos,
    place: placerOf(teach),
    setPencil: () => stowPencil(node),
    paint: (final) => paintedBy(layer, () => paintShape(layer, final)),
    placed: () => placedBeside(layer, hint),
    // With no free place beside the box, Moxel points from further off instead of standing on words.
    offAll: (box) => freeSpot(layer, boxCenter(box)),
    turnArm: (side, degrees) => turnArm(node, side, degrees),
  });
  if (!shown) life?.unpoint(); // the cursor outlives a step that was left
}

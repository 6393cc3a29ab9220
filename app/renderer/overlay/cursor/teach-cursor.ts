/**
 * NAME     teach-cursor: the one cursor node that draws a scene
 * PURPOSE  Moxel visibly gets up from home the first time there is something to draw.
 * SCOPE    ensureTeachCursor, mountTeachCursor, flyTeachCursor, teachCursorBox
 */
import { attempt } from "#page/lib/common/attempt.ts";
import type { Box, Point, Size } from "#page/lib/common/geometry.ts";
import type { Ending } from "#page/lib/moxel/ink/teach-play/index.ts";
import { drawnBody } from "#page/lib/moxel/ink/teach-style.ts";
import { showTalking } from "../caption/narration.ts";
import { inkScale, toPoints } from "../coordinates.ts";
import { pieces } from "../registry.ts";
import { isLiveScene, page, type TeachCursor } from "../page-state.ts";
import { residentSeedNativePx } from "../resident/state.ts";
import { takeResident } from "../scene/index.ts";
import { liveLayers, mountCursorLayer, type SceneLayer } from "../scene/layer.ts";
import { type FlightOptions, runFlight } from "./flight.ts";
import { readCursorNativePx } from "./live-pointer.ts";
import { cursorPivot, makeMoxelCursorNode, placeCursor } from "./node.ts";

/**
 * Resolves null when the scene is gone. On a display without the resident, Moxel starts at the
 * pointer, or at `hint` if that cannot be read.
 */
export async function ensureTeachCursor(
  viewBox: Size,
  hint: Point,
  sceneId: number,
): Promise<TeachCursor | null> {
  if (!isLiveScene(sceneId)) return null;
  if (page.teach) return page.teach;
  const seed = residentSeedNativePx(viewBox) ?? (await readCursorNativePx(viewBox, hint));
  if (!isLiveScene(sceneId)) return null;
  return page.teach ?? mountTeachCursor(viewBox, seed, sceneId);
}

export function mountTeachCursor(viewBox: Size, pos: Point, sceneId: number): TeachCursor {
  const { svg } = mountCursorLayer(sceneId, viewBox);
  const cursorNode = makeMoxelCursorNode(inkScale(viewBox));
  placeCursor(cursorNode, pos.x, pos.y);
  svg.append(cursorNode);
  page.teach = { svg, cursorNode, pos };
  takeResident();
  showTalking();
  attempt(() => pieces.attachCursor3d?.(cursorNode));
  return page.teach;
}

/** Flies from the cursor's last place, and records where it stopped, also when cancelled. */
export async function flyTeachCursor(
  teach: TeachCursor,
  to: Point,
  { id, k, svg }: SceneLayer,
  { durationMs, cancelIf }: Pick<FlightOptions, "durationMs" | "cancelIf"> = {},
): Promise<Ending> {
  const { cursorNode, pos } = teach;
  const ending = await runFlight({
    startX: pos.x,
    startY: pos.y,
    endX: to.x,
    endY: to.y,
    cursorNode,
    sceneId: id,
    dpr: k,
    durationMs,
    cancelIf: () => !svg.isConnected || cancelIf?.() === true,
  });
  teach.pos = cursorPivot(cursorNode) ?? pos;
  return ending;
}

/** Moxel's body while drawing or pointing, in window points. */
export function teachCursorBox(): Box | null {
  for (const { svg, k } of liveLayers()) {
    const node = svg.querySelector<SVGGElement>(":scope > .moxel-point-cursor");
    const body = node && drawnBody(cursorPivot(node), k);
    if (body) return toPoints(body, k);
  }
  return null;
}

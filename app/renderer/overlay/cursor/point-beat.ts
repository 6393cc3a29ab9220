/**
 * NAME     point-beat: Moxel leaves the user's pointer, shows a target and glides back
 * PURPOSE  Leads the eye from where the user is looking to the thing that the answer is about.
 * SCOPE    paintPointBeat; its steps are exported for other ways to point
 * NOTES    A spoken turn rings the target. Any other turn labels it.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { type Box, clamp, containsPoint, growBox, type Point } from "#page/lib/common/geometry.ts";
import { markBox } from "#page/lib/moxel/ink/teach-play/index.ts";
import { pointLandOffWords, pointNibInTarget } from "../geometry/pointing.ts";
import { pointRingBeat } from "../geometry/target-outline.ts";
import { pieces } from "../registry.ts";
import { isLiveScene, NO_SCENE, page, sceneRoot } from "../page-state.ts";
import { fitOwnInkMark } from "../paint/page-fit.ts";
import { isOfPage, type Placed, placedBoxes } from "../paint/placed-boxes.ts";
import { armReveal } from "../paint/reveal.ts";
import { rearmSceneEnd, returnResident, takeResident } from "../scene/index.ts";
import {
  type InkBeat,
  isLiveLayer,
  mountCursorLayer,
  type PlacedPoint,
  type PointScene,
  type SceneLayer,
} from "../scene/layer.ts";
import { pause } from "../scene/timing.ts";
import { paintShape } from "../shapes/index.ts";
import { runFlight } from "./flight.ts";
import { pointerMovedFrom, readCursorNativePx } from "./live-pointer.ts";
import { makeMoxelCursorNode, placeCursor } from "./node.ts";
import {
  dismissPointLabel,
  makePointBalloonNode,
  placePointLabel,
  springBalloonIn,
  streamCharacters,
} from "./point-label.ts";

const POINT_HOLD_MS = 3000;
/** A step can be left during the hold, so the hold is waited in slices. */
const HOLD_SLICE_MS = 250;
const EDGE_PT = 20;
/** The nib lands on the target itself, or close to the ring around it. */
const MAY_COVER: readonly Placed[] = [
  ...(["ink", "loops", "marked", "insides"] as const),
  ...(["drawings", "system", "moxel"] as const),
];
const ARM_OUT = "moxel-point-cursor--landed";

export async function paintPointBeat(beat: PlacedPoint, scene: PointScene): Promise<void> {
  const { layer } = scene;
  const { id, viewBox, k } = layer;
  const pointer = await readCursorNativePx(viewBox, scene.cursorPos ?? beat);
  if (!isLiveLayer(layer)) return;
  const isLeft = () => !isLiveLayer(layer);
  const { pointLayer, cursorNode, start } = beginPoint(layer, pointer);
  const fly = (from: Point, to: Point, cancelIf: () => boolean) =>
    runFlight({
      startX: from.x,
      startY: from.y,
      endX: to.x,
      endY: to.y,
      cursorNode,
      sceneId: id,
      dpr: k,
      cancelIf,
    });
  let label: HTMLElement | null = null;
  try {
    // What the scene has marked already needs no second ring.
    const marked = layer.markAreas.find((area) => containsPoint(area, beat));
    const ring = page.spokenTurn && !marked ? ringFor(beat, scene) : null;
    const ringed = ring ? markBox(ring) : page.spokenTurn ? marked : null;
    const land = landingSpot(beat, ringed ?? null, layer);
    if ((await fly(start, land, isLeft)) !== "done") return;
    cursorNode.classList.add(ARM_OUT);
    if (ring) {
      paintShape(layer, fitOwnInkMark(layer, ring));
      armReveal(layer);
    } else if (!page.spokenTurn && beat.label.trim()) {
      label = makePointBalloonNode();
      await typeLabel(label, beat.label.trim(), land, pointLayer);
    }
    await holdPoint(layer);
    if (isLeft()) return;
    const back = await readCursorNativePx(viewBox, pointer);
    if (isLeft()) return;
    cursorNode.classList.remove(ARM_OUT);
    if (label) dismissPointLabel(label);
    await fly(land, back, () => isLeft() || pointerMovedFrom(back, viewBox));
  } finally {
    cleanupPoint(pointLayer, label);
  }
}

/** Leaves time to hear the sentence or read the label. */
export async function holdPoint(layer: SceneLayer): Promise<void> {
  for (let held = 0; held < POINT_HOLD_MS && isLiveLayer(layer); held += HOLD_SLICE_MS) {
    await pause(HOLD_SLICE_MS, layer.id);
  }
}

/**
 * Mounts the point's own layer and node, and holds the scene. There is only one Moxel: a teach
 * cursor that is already out is replaced, and the point starts from its place.
 */
export function beginPoint(
  { id, viewBox, k }: SceneLayer,
  pointer: Point,
): { pointLayer: SceneLayer; cursorNode: SVGGElement; start: Point } {
  const { teach } = page;
  const start = teach?.pos ?? pointer;
  if (teach) {
    attempt(() => pieces.lifeCursorsStop?.(teach.svg));
    teach.svg.remove();
    page.teach = null;
  }
  const pointLayer = mountCursorLayer(id, viewBox);
  const cursorNode = makeMoxelCursorNode(k);
  placeCursor(cursorNode, start.x, start.y);
  pointLayer.svg.append(cursorNode);
  page.pointBeatActive = id;
  takeResident();
  attempt(() => pieces.attachCursor3d?.(cursorNode));
  return { pointLayer, cursorNode, start };
}

/** A point of an older scene never touches the scene that replaced it. */
export function cleanupPoint(pointLayer: SceneLayer, label: HTMLElement | null): void {
  attempt(() => pieces.lifeCursorsStop?.(pointLayer.svg));
  pointLayer.svg.remove();
  label?.remove();
  if (!isLiveScene(pointLayer.id)) return;
  page.pointBeatActive = NO_SCENE;
  returnResident();
  rearmSceneEnd();
}

/** A lesson closes quietly: its last point draws no circle around a mere guess. */
function spokenPointInks(ring: InkBeat, afterTeach: boolean): boolean {
  return !afterTeach || ring.mark !== undefined || ring.__grounded === true;
}

export function ringFor(beat: PlacedPoint, { layer, afterTeach }: PointScene): InkBeat | null {
  const role = beat.groundRole ?? beat.role;
  const ring = pointRingBeat({ ...beat, ...(role && { role }) }, layer.k, layer.viewBox);
  return spokenPointInks(ring, afterTeach) ? ring : null;
}

/** Beside a ring, which marks the target by itself. Otherwise the nib must be on the target. */
function landingSpot(beat: PlacedPoint, ringed: Box | null, layer: SceneLayer): Point {
  const { k, viewBox } = layer;
  const taken = placedBoxes(layer, MAY_COVER);
  const around = {
    k,
    words: taken.filter(isOfPage),
    placed: taken.filter((box) => !isOfPage(box)),
    vbW: viewBox.w,
    vbH: viewBox.h,
  };
  let land: Point;
  if (ringed) {
    const target = growBox(ringed, 10 * k);
    // The body is above and left of the nib, so from here the raised arm points at the target.
    const beside = { x: target.x - 2 * k, y: target.y + Math.min(target.h / 2, 16 * k) };
    land = pointLandOffWords({ ...around, land: beside, target });
  } else {
    const target = targetOf(beat, k);
    // Just inside an element's left edge, the body leaves the element's own words readable.
    const inside = { x: beat.bounds ? target.x + 3 * k : beat.x, y: beat.y };
    land = pointNibInTarget({ ...around, land: inside, target });
  }
  const edge = EDGE_PT * k;
  return { x: clamp(land.x, edge, viewBox.w - edge), y: clamp(land.y, edge, viewBox.h - edge) };
}

/** Centred on the point. A large element is cut down, so that the nib stays near the spot meant. */
export function targetOf({ x, y, bounds }: PlacedPoint, k: number): Box {
  const w = Math.min(bounds?.w ?? 8 * k, 240 * k);
  const h = Math.min(bounds?.h ?? 8 * k, 60 * k);
  return { x: x - w / 2, y: y - h / 2, w, h };
}

export function typeLabel(
  label: HTMLElement,
  text: string,
  nib: Point,
  layer: SceneLayer,
): Promise<void> {
  sceneRoot().append(label);
  springBalloonIn(label, layer.id);
  return streamCharacters(label, text, layer.id, () => placePointLabel(label, nib, layer));
}

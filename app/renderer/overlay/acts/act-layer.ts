/**
 * NAME     act-layer: the layer on which Moxel acts out a run
 * PURPOSE  It lies outside the scene root, so that a run stays visible through lessons and clears.
 * SCOPE    ensureActLayer, liveActLayer, actEnd, actClear; native pixels
 */
import type { Point, Size } from "#page/lib/common/geometry.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import { cursorHalf, makeMoxelCursorNode, placeCursor } from "../cursor/node.ts";
import { residentSeedNativePx } from "../resident/state.ts";
import { returnResident, takeResident } from "../scene/index.ts";
import { actAttach3d, actDetach3d, actReclaim3d } from "./act-3d.ts";
import { makeOwnPointer, type OwnPointer } from "./own-pointer.ts";

const ACT_END_HOLD_MS = 900;
/** The style sheet's fade, and a frame to spare. */
const ACT_FADE_MS = 420;
const FADING = "is-fading";

export interface ActLayer {
  readonly svg: SVGSVGElement;
  readonly viewBox: Size;
  /** Native pixels per point. */
  readonly k: number;
  readonly cursorNode: SVGGElement;
  readonly pointer: OwnPointer | null;
  /** The nib. Every move updates it when it ends. */
  pos: Point;
}

let act: ActLayer | null = null;
/** First the hold before the fade, then the fade before the clear. */
let endTimer: ReturnType<typeof setTimeout> | undefined;

export function liveActLayer(): ActLayer | null {
  return act;
}

/** Returns the layer fully visible, and cancels a pending end. */
export function ensureActLayer(): ActLayer {
  clearTimeout(endTimer);
  if (act) {
    act.svg.classList.remove(FADING);
    actReclaim3d(act.cursorNode);
  }
  act ??= mountActLayer();
  takeResident();
  return act;
}

function mountActLayer(): ActLayer {
  const k = window.devicePixelRatio || 1;
  const viewBox = { w: Math.round(window.innerWidth * k), h: Math.round(window.innerHeight * k) };
  const cursorNode = makeMoxelCursorNode(k);
  // The press animates this group, because a style transform on the node would replace its position.
  const press = makeSvg(document, "g", { class: "moxel-act-press" }, ...cursorNode.children);
  const half = cursorHalf(cursorNode);
  press.style.transformOrigin = `${half}px ${half}px`;
  cursorNode.append(press);
  const pos = residentSeedNativePx(viewBox) ?? { x: viewBox.w / 2, y: viewBox.h / 2 };
  placeCursor(cursorNode, pos.x, pos.y);
  const pointer = makeOwnPointer(k);
  const svg = makeSvg(
    document,
    "svg",
    {
      class: "moxel-act-svg",
      viewBox: `0 0 ${viewBox.w} ${viewBox.h}`,
      preserveAspectRatio: "none",
      "aria-hidden": "true",
    },
    cursorNode,
    pointer?.node,
  );
  document.body.append(svg);
  actAttach3d(cursorNode);
  return { svg, viewBox, k, cursorNode, pointer, pos };
}

/** Holds the layer for a moment, fades it and clears it. */
export function actEnd(): void {
  if (!act) return returnResident();
  const { svg } = act;
  clearTimeout(endTimer);
  endTimer = setTimeout(() => {
    svg.classList.add(FADING);
    endTimer = setTimeout(actClear, ACT_FADE_MS);
  }, ACT_END_HOLD_MS);
}

export function actClear(): void {
  clearTimeout(endTimer);
  if (act) {
    act.svg.remove();
    actDetach3d(act.cursorNode);
  }
  act = null;
  returnResident();
}

/**
 * NAME     own-pointer: the arrow that shows where Moxel is about to act
 * PURPOSE  The user sees the spot before the real pointer goes there.
 * SCOPE    makeOwnPointer, ownPointerTo, hideOwnPointer; native pixels
 * NOTES    The outer group carries the position. Animations go on the inner one, because a style
 *          transform would replace the position.
 */
import type { Box, Point } from "#page/lib/common/geometry.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import { pointsToPath } from "#page/lib/moxel/ink/hand-drawn.ts";
import { pointerMark } from "#page/lib/moxel/ink/mark-kit/pointer.ts";
import { minJerk } from "#page/lib/moxel/ink/motion.ts";
import { run } from "#page/lib/moxel/ink/teach-play/index.ts";
import { page, reducedMotion } from "../page-state.ts";
import { sceneTiming } from "../scene/timing.ts";

const ACT_POINTER_GLIDE_MS = 320;
/** The style sheet hides the pointer without this class, and pops it in when the class is added. */
const SHOWN = "is-shown";

export interface OwnPointer {
  readonly node: SVGGElement;
  readonly shape: SVGGElement;
  /** The outline's box, relative to the tip. */
  readonly box: Box;
  /** The target of the latest move. Null while hidden. */
  tip: Point | null;
}

export function makeOwnPointer(k: number): OwnPointer | null {
  const mark = pointerMark([0, 0], { k, skin: page.residentSkin });
  if (!mark) return null;
  const d = pointsToPath(mark.outline, true);
  const outline = (fill: string, stroke: string, width: number) =>
    makeSvg(document, "path", {
      d,
      fill,
      stroke,
      "stroke-width": width,
      "stroke-linejoin": "round",
      "paint-order": "stroke",
    });
  const shape = makeSvg(
    document,
    "g",
    { class: "moxel-own-pointer-shape" },
    outline("none", mark.line, mark.lineW),
    outline(mark.fill, mark.edge, mark.edgeW),
  );
  const node = makeSvg(document, "g", { class: "moxel-own-pointer" }, shape);
  return { node, shape, box: mark.box, tip: null };
}

/** Resolves when the tip is there, a newer move has taken over, or `isStopped` turns true. */
export async function ownPointerTo(
  pointer: OwnPointer,
  to: Point,
  isStopped: () => boolean,
): Promise<void> {
  const from = pointer.tip;
  const tip = { ...to };
  pointer.tip = tip;
  const place = ({ x, y }: Point) => pointer.node.setAttribute("transform", `translate(${x} ${y})`);
  if (!from || reducedMotion()) {
    place(tip);
    pointer.node.classList.add(SHOWN);
    return;
  }
  let at = from;
  const ending = await run({
    ...sceneTiming(null),
    total: ACT_POINTER_GLIDE_MS,
    cancelIf: () => pointer.tip !== tip || isStopped(),
    step(ms) {
      const share = minJerk(ms / ACT_POINTER_GLIDE_MS);
      at = { x: from.x + (tip.x - from.x) * share, y: from.y + (tip.y - from.y) * share };
      place(at);
    },
    end: () => place(tip),
  });
  if (ending !== "done" && pointer.tip === tip) pointer.tip = at;
}

/** The next move pops it in at the new spot. */
export function hideOwnPointer(pointer: OwnPointer): void {
  pointer.node.classList.remove(SHOWN);
  pointer.tip = null;
}

/**
 * NAME     mark-for: the finished mark on a thing of the screen
 * PURPOSE  A target becomes a mark that a page can paint, and draw again once the thing has moved.
 * SCOPE    markFor, inMenuBar
 */
import { boxCenter, okBox, scaleOf, type Box } from "#page/lib/common/geometry.ts";
import { ARROW_PT, arrowBeside, arrowFrom, build } from "./build.ts";
import { chooseKind, type MarkContext, type Target } from "./choose.ts";
import { isMarkKind, type MarkBeat } from "./mark.ts";

export function markFor(target: Target, context: MarkContext = {}): MarkBeat | null {
  const { box } = target;
  if (!okBox(box)) return null;
  const { viewBox, color, menuBar = 0, intent, step = NaN } = context;
  const k = scaleOf(context.k);
  const isBarred = inMenuBar(box, menuBar);
  // an open menu stands above the overlay, as the menu bar does
  const isMenuRow = !isBarred && menuBar > 0 && target.role === "AXMenuItem";
  const asked = isMarkKind(context.kind) ? context.kind : null;
  const kind = isBarred || isMenuRow ? "arrow" : (asked ?? chooseKind(target, context));

  const around = isBarred ? { ...box, h: Math.max(box.h, menuBar - box.y) } : box;
  const isLeft = box.x < (viewBox ? viewBox.w / 2 : Infinity) && box.x >= 16 * k;
  const options = {
    k,
    ...(viewBox ? { viewBox } : {}),
    ...(color ? { color } : {}),
    ...(Number.isFinite(step) ? { step } : {}),
    ...(target.edge ? { edge: target.edge } : {}),
    beside: isMenuRow,
    side: isLeft ? ("left" as const) : ("right" as const),
  };
  const parts = build(kind, around, options);
  if (Number.isFinite(step) && kind !== "badge") {
    const way = isBarred
      ? arrowFrom(around, viewBox, ARROW_PT * k)
      : isMenuRow
        ? arrowBeside(box, viewBox, k)
        : null;
    const at = way ? { x: way.tail[0] - 6 * k, y: way.tail[1] + 14 * k, w: 1, h: 1 } : box;
    parts.push(...build("badge", at, options));
  }

  const [first] = parts;
  if (!first) return null;
  const whole: MarkBeat =
    parts.length === 1
      ? first
      : {
          kind: "shape",
          shape: "group",
          coords: [
            [box.x, box.y],
            [box.x + box.w, box.y + box.h],
          ],
          label: "",
          crisp: true,
          handles: [],
          ...(color ? { color } : {}),
          parts,
        };
  return {
    ...whole,
    mark: kind,
    label: target.label ?? "",
    box: { ...box },
    center: boxCenter(box),
    __grounded: true,
    ...(target.key ? { __key: target.key } : {}),
    ...(target.token ? { __token: target.token } : {}),
    ...(target.edge ? { __edge: target.edge } : {}),
    ...(target.role ? { __role: target.role } : {}),
    ...(asked ? { __askedMark: asked } : {}),
    ...(Number.isFinite(step) ? { __step: step } : {}),
    ...(typeof intent === "string" ? { __intent: intent } : {}),
    ...(isBarred || isMenuRow ? { __menu: true as const } : {}),
  };
}

/** A box that begins in the menu bar's strip: only what lies below the bar can be seen there. */
export function inMenuBar(box: Box, menuBar = 0): boolean {
  return menuBar > 0 && okBox(box) && box.y < menuBar && box.y + box.h > 0;
}

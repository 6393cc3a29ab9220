/**
 * NAME     under-point: the element and the dialog at a point
 * PURPOSE  A click acts on the smallest element under it, and a plain button does what its dialog says.
 * SCOPE    axAtPoint, standBoundsOf, dialogTextAt; pure
 */
import { dialogAt, type DialogScene } from "#main/agents/gates/dialogs.ts";
import type { AxTarget, SceneRecord } from "#main/screen/ax/reader/types.ts";
import { type Box, boxArea, containsPoint, okBox, type Point } from "#page/lib/common/geometry.ts";
import { CONTAINER_ROLES, isArea } from "../computer-text/index.ts";

export type ElementSummary = Pick<AxTarget, "role" | "subrole" | "label" | "help"> & {
  bounds: Box;
};

type Elements = Pick<SceneRecord, "targets"> | null | undefined;
type Bounded = AxTarget & { bounds: Box };

export function axAtPoint(scene: Elements, point: Point): ElementSummary | null {
  const found = smallestAt(scene, point, () => true);
  if (!found) return null;
  const { role, subrole, label, help, bounds } = found;
  return { role, subrole, label, help, bounds };
}

/** Among elements of the same size, the first one. */
function smallestAt(
  scene: Elements,
  point: Point,
  test: (target: AxTarget) => boolean,
): Bounded | undefined {
  let smallest: Bounded | undefined;
  for (const target of scene?.targets ?? []) {
    if (!hasBounds(target) || !containsPoint(target.bounds, point) || !test(target)) continue;
    if (!smallest || boxArea(target.bounds) < boxArea(smallest.bounds)) smallest = target;
  }
  return smallest;
}

/** Returns the box beside which the character may stand. It never stands beside a page or a window. */
export function standBoundsOf(
  element: { role?: string; bounds?: Box | null } | null | undefined,
  displayBounds: Box | null | undefined,
): Box | null {
  const { role = "", bounds } = element ?? {};
  if (!okBox(bounds) || bounds.w === 0 || bounds.h === 0) return null;
  return CONTAINER_ROLES.has(role) || isArea(bounds, displayBounds) ? null : { ...bounds };
}

/** Returns an empty text outside of dialogs. */
export const dialogTextAt = (scene: DialogScene | null | undefined, point: Point): string =>
  dialogAt(scene, point)?.text ?? "";

function hasBounds(target: AxTarget): target is Bounded {
  return target.bounds !== null;
}

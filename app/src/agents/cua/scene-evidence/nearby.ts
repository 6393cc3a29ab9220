/**
 * NAME     nearby: what stands beside a control
 * PURPOSE  A price beside a plain button makes it a purchase, and a control beside a filled field may send it.
 * SCOPE    nearbyOf, openedTexts, besideField; pure
 */
import type { AxTarget, SceneRecord } from "#main/screen/ax/reader/types.ts";
import { isSameData } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import type { Box, Point } from "#page/lib/common/geometry.ts";
import { CONTAINER_ROLES } from "../computer-text/index.ts";

/** How far away a neighbour may be, in points. */
const NEAR_PT = 80;
const NEIGHBOURS = 6;
const VALUE_MAX = 80;

/** They span everything, so they are beside nothing. */
const AREA_ROLES_NEAR: ReadonlySet<string> = new Set([
  ...CONTAINER_ROLES,
  "AXToolbar",
  "AXTabGroup",
  "AXMenuBar",
]);

export interface Neighbour extends Pick<AxTarget, "label" | "help" | "role" | "value"> {
  /** The distance in points. */
  d: number;
}

/** `spot` is a point, or the box of the control that a key acts on. Returns the nearest first. */
export function nearbyOf(
  scene: Pick<SceneRecord, "targets"> | null | undefined,
  spot: Point | Box | null | undefined,
  radius = NEAR_PT,
  most = NEIGHBOURS,
): Neighbour[] {
  if (!scene || !spot) return [];
  const from: Box = { w: 0, h: 0, ...spot };
  const isOwn = (bounds: Box): boolean => from.w > 0 && from.h > 0 && isSameData(bounds, from);
  return scene.targets
    .flatMap(({ role, label, help, value, bounds }): Neighbour[] => {
      if (!bounds || AREA_ROLES_NEAR.has(role) || isOwn(bounds)) return [];
      if (!label.trim() && !value.trim()) return [];
      return [{ label, help, role, value: cutText(value, VALUE_MAX), d: gapBetween(bounds, from) }];
    })
    .filter(({ d }) => d <= radius)
    .toSorted((a, b) => a.d - b.d)
    .slice(0, most);
}

/** Returns the texts of the row that a press opens. From a menu, those are the selected rows. */
export function openedTexts(
  scene: Pick<SceneRecord, "targets"> | null,
  hit: Pick<AxTarget, "role" | "bounds"> | null,
): string[] {
  if (!scene || !hit) return [];
  const { targets } = scene;
  const rows = hit.role === "AXMenuItem" ? targets.filter(({ selected }) => selected) : [hit];
  return rows.flatMap(({ bounds: row }) =>
    targets
      .filter(({ bounds }) => row && bounds && isOnLine(bounds, row))
      .map(({ label, value }) => value || label),
  );
}

const isOnLine = (bounds: Box, { y, h }: Box): boolean =>
  bounds.h <= 2 * h && Math.abs(bounds.y + bounds.h / 2 - y - h / 2) < h / 2;

/** Zero for boxes that touch or overlap. */
function gapBetween(a: Box, b: Box): number {
  const across = Math.max(a.x - (b.x + b.w), 0, b.x - (a.x + a.w));
  const down = Math.max(a.y - (b.y + b.h), 0, b.y - (a.y + a.h));
  return Math.hypot(across, down);
}

const BESIDE_PT = 48;
/** A field's own buttons stand in its row, to the right. */
const ROW_SLACK_PT = 8;
const ROW_REACH_PT = 400;

export function besideField(
  point: Point | null | undefined,
  field: Box | null | undefined,
): boolean {
  if (!point || !field) return false;
  const { x, y, w, h } = field;
  if (gapBetween({ ...point, w: 0, h: 0 }, field) <= BESIDE_PT) return true;
  const isInRow = point.y >= y - ROW_SLACK_PT && point.y <= y + h + ROW_SLACK_PT;
  return isInRow && point.x >= x && point.x <= x + w + ROW_REACH_PT;
}

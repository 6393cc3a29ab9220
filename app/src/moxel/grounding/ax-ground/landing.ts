/**
 * NAME     landing: checks that an element is still in place before it is ringed
 * PURPOSE  The window can change while an answer is generated, and a ring around nothing misleads.
 * SCOPE    landingCheckable, stillPresentInRead and landingCandidates, the rules of a talk turn's landing check
 */
import { boxCenter, containsPoint, distanceBetween, type Box } from "#page/lib/common/geometry.ts";
import { normLabel } from "./label-match.ts";
import { type GroundTarget, wholeLimit } from "./rank-targets.ts";

export interface LandingPoint {
  label?: string;
  groundLabel?: string;
  bounds?: Box | null;
  /** Set when the scene ledger placed the point. */
  key?: string;
  ledgerKind?: string;
}

/** The element data that a scene ledger adds to a plain accessibility read. */
interface LandingLedger {
  targets?: readonly (GroundTarget & { key?: string; win?: number | null })[];
  windows?: readonly { index: number; focused: boolean }[];
}

/** Roles that appear only in a read of the whole scene. A Mac's menu bar is in no window. */
const FRONTMOST_UNREADABLE_ROLES: ReadonlySet<string> = new Set([
  "AXMenuBarItem",
  "AXHandle",
  "AXValueIndicator",
  "AXSplitter",
  "AXRulerMarker",
  "AXLayoutItem",
  "AXLayoutArea",
  "AXStaticText",
  "AXHeading",
  "AXImage",
  "AXCell",
  "AXColumn",
  "AXList",
  "AXTable",
  "AXOutline",
  "AXGroup",
  "AXToolbar",
  "AXTabGroup",
  "AXScrollArea",
  "AXScrollBar",
  "AXWebArea",
  "AXDocument",
  "AXProgressIndicator",
  "AXHelpTag",
  "AXUnknown",
]);

/** Whether a fresh read of the frontmost window could contain the element. */
export function landingCheckable(
  point: LandingPoint | null | undefined,
  ledger?: LandingLedger | null,
): boolean {
  if (!point || point.ledgerKind === "menu") return false;
  const element = elementOf(point, ledger?.targets ?? []);
  if (!element) return true;
  if (FRONTMOST_UNREADABLE_ROLES.has(element.role ?? "")) return false;
  const focused = ledger?.windows?.find((window) => window.focused)?.index;
  return focused === undefined || typeof element.win !== "number" || element.win === focused;
}

function elementOf<T extends GroundTarget & { key?: string }>(
  point: LandingPoint,
  targets: readonly T[],
): T | undefined {
  const byKey = point.key ? targets.find(({ key }) => key === point.key) : undefined;
  const place = usable(point.bounds);
  if (byKey || !place) return byKey;
  const wanted = wantedLabel(point);
  return targets.find(({ label, bounds }) => {
    const at = usable(bounds);
    const isSame = at?.x === place.x && at.y === place.y && at.w === place.w && at.h === place.h;
    return isSame && normLabel(label) === wanted;
  });
}

/** Whether an element with that name is still inside the ring. */
export function stillPresentInRead(point: LandingPoint, targets: readonly GroundTarget[]): boolean {
  const ring = usable(point.bounds);
  const wanted = wantedLabel(point);
  if (!ring || !wanted) return false;
  return targets.some(({ label, bounds }) => {
    const at = usable(bounds);
    if (!at || normLabel(label) !== wanted) return false;
    return containsPoint(ring, boxCenter(at)) && containsPoint(at, boxCenter(ring));
  });
}

/**
 * Selects as many candidates as one decision accepts: same name first, then other named ones,
 * nearest first. Keeps the read's order.
 */
export function landingCandidates<T extends GroundTarget>(
  point: LandingPoint | null | undefined,
  targets: readonly T[],
  limit?: number,
): T[] {
  const most = wholeLimit(limit ?? 0);
  if (targets.length <= most) return [...targets];
  const wanted = point ? wantedLabel(point) : "";
  const ring = usable(point?.bounds);
  const judged = targets.map((target, order) => {
    const label = normLabel(target.label);
    const at = usable(target.bounds);
    return {
      target,
      order,
      other: wanted && label === wanted ? 0 : 1,
      nameless: label ? 0 : 1,
      away: ring && at ? distanceBetween(boxCenter(ring), boxCenter(at)) : Number.MAX_VALUE,
    };
  });
  return judged
    .sort(
      (a, b) =>
        a.other - b.other || a.nameless - b.nameless || a.away - b.away || a.order - b.order,
    )
    .slice(0, most)
    .sort((a, b) => a.order - b.order)
    .map(({ target }) => target);
}

function wantedLabel({ groundLabel, label }: LandingPoint): string {
  return normLabel(groundLabel) || normLabel(label);
}

/** Returns null for an empty rectangle. */
function usable(box: Box | null | undefined): Box | null {
  if (!box) return null;
  const { x, y, w, h } = box;
  return Number.isFinite(x + y) && w > 0 && h > 0 ? box : null;
}

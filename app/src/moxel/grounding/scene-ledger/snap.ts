/**
 * NAME     snap: snaps a point on the screenshot to the element under it
 * PURPOSE  An estimated position becomes exact, unless two controls could be meant.
 * SCOPE    snapPointViaLedger
 */
import { imagePxToDip, makeFrame } from "#main/screen/capture/coord-transform.ts";
import type { Point } from "#main/shell/contract.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { onScreen } from "./rank.ts";
import { type Entry, hitOf, isMenu } from "./resolve.ts";
import type { LedgerHit, SceneLedger } from "./types.ts";

const RADIUS_DIP = 20;

/** `point`: in the picture's pixels. */
export function snapPointViaLedger(
  point: Point | null | undefined,
  ledger: SceneLedger | null | undefined,
  { radiusDip = RADIUS_DIP }: { radiusDip?: number } = {},
): { hit: LedgerHit | null; candidates: Entry[] } {
  const at =
    point && Number.isFinite(point.x + point.y)
      ? imagePxToDip(point, makeFrame(ledger?.frame))
      : null;
  if (!at || !ledger) return { hit: null, candidates: [] };
  const radius = Number.isFinite(radiusDip) && radiusDip > 0 ? radiusDip : RADIUS_DIP;
  // include disabled ones, or a point on a disabled button would move to its neighbour
  const near = [...ledger.targets, ...ledger.menus].flatMap((entry) => {
    const { bounds } = entry;
    const isNear = bounds && onScreen(bounds, ledger) && distanceTo(bounds, at) <= radius;
    return isNear ? [{ entry, bounds }] : [];
  });
  const parents = new Set(near.map(({ entry }) => (isMenu(entry) ? null : entry.parent)));
  const inner = near.filter(({ entry }) => !parents.has(entry.token));
  const left = inner
    .filter(({ bounds }) => !inner.some((other) => frames(bounds, other.bounds)))
    .map(({ entry }) => entry);
  const [only] = left;
  return { hit: only && left.length === 1 ? hitOf(only, "snap", ledger) : null, candidates: left };
}

function distanceTo({ x, y, w, h }: Box, point: Point): number {
  const beside = (at: number, from: number, size: number): number =>
    Math.max(from - at, 0, at - from - size);
  return Math.hypot(beside(point.x, x, w), beside(point.y, y, h));
}

/** Whether `outer` contains `inner` and is larger. */
function frames(outer: Box, inner: Box): boolean {
  return (
    inner.w * inner.h < outer.w * outer.h &&
    inner.x >= outer.x &&
    inner.y >= outer.y &&
    inner.x + inner.w <= outer.x + outer.w &&
    inner.y + inner.h <= outer.y + outer.h
  );
}

/**
 * NAME     diff: what changed on the screen between two ledgers
 * PURPOSE  A step's outcome can be detected from the elements alone.
 * SCOPE    diffLedgers
 */
import { boxCenter } from "#page/lib/common/geometry.ts";
import type { LedgerTarget, SceneLedger } from "./types.ts";

/** In points. A smaller shift counts as a redraw. */
const MOVED_PX = 4;

/** Lists of elements' keys. */
export interface LedgerDiff {
  appeared: string[];
  disappeared: string[];
  moved: string[];
  selectionChanged: string[];
  valueChanged: { key: string; from: string; to: string }[];
  windowChanged: boolean;
}

export function diffLedgers(
  before: SceneLedger | null | undefined,
  after: SceneLedger | null | undefined,
): LedgerDiff {
  const [was, is] = [byKey(before), byKey(after)];
  const diff: LedgerDiff = {
    appeared: [...is.keys()].filter((key) => !was.has(key)),
    disappeared: [],
    moved: [],
    selectionChanged: [],
    valueChanged: [],
    windowChanged:
      (before?.bundle ?? "") !== (after?.bundle ?? "") ||
      (before?.windowTitle ?? "") !== (after?.windowTitle ?? ""),
  };
  for (const [key, old] of was) {
    const now = is.get(key);
    if (!now) {
      diff.disappeared.push(key);
      continue;
    }
    if (hasMoved(old, now)) diff.moved.push(key);
    if ((old.selected ?? false) !== (now.selected ?? false)) diff.selectionChanged.push(key);
    const [from, to] = [old.value ?? "", now.value ?? ""];
    if (from !== to) diff.valueChanged.push({ key, from, to });
  }
  return diff;
}

/** For duplicate keys, the first wins. */
function byKey(ledger: SceneLedger | null | undefined): Map<string, LedgerTarget> {
  const found = new Map<string, LedgerTarget>();
  for (const target of ledger?.targets ?? []) {
    if (target.key && !found.has(target.key)) found.set(target.key, target);
  }
  return found;
}

function hasMoved({ bounds: from }: LedgerTarget, { bounds: to }: LedgerTarget): boolean {
  if (!from || !to) return false;
  const [a, b] = [boxCenter(from), boxCenter(to)];
  return Math.hypot(a.x - b.x, a.y - b.y) >= MOVED_PX;
}

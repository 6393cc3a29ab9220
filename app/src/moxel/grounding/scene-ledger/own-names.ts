/**
 * NAME     own-names: names in a list that are the person's own
 * PURPOSE  a file or a friend is marked only when the words say its name, never as an example
 * SCOPE    ownNameInList, columnHeaderOf
 */
import type { AxBounds } from "#main/screen/ax/reader/types.ts";
import type { LedgerTarget, SceneLedger, TargetRef } from "./types.ts";

/** Points, within which edges stand in one line. */
const LINE_UP_TOL = 3;
const HEADER_ROLE = "AXButton";
const TEXT_ENTRIES: ReadonlySet<string> = new Set(["AXTextField", "AXTextArea"]);

type Placed = LedgerTarget & { bounds: AxBounds };

/** Empty for everything that is no such name. */
export function ownNameInList(ref: TargetRef, { targets }: Pick<SceneLedger, "targets">): string {
  const own = targets.find(({ token }) => token === ref.token);
  if (!own || !readByItsText(own)) return "";
  const header = columnHeaderOf(own, targets);
  const isListed =
    header !== null &&
    targets.some(
      (other) =>
        other !== own &&
        readByItsText(other) &&
        windowOf(other) === windowOf(own) &&
        linesUp(other.bounds.h, own.bounds.h) &&
        !linesUp(other.bounds.y, own.bounds.y) &&
        columnHeaderOf(other, targets) === header,
    );
  return isListed ? (own.label?.trim() ?? "") : "";
}

/** The button above a cell that names its column: one of a row of such buttons. */
export function columnHeaderOf(
  cell: LedgerTarget,
  targets: readonly LedgerTarget[],
): LedgerTarget | null {
  const { bounds } = cell;
  if (!bounds) return null;
  const headers = targets.filter(
    (one): one is Placed =>
      one.role === HEADER_ROLE && !!one.bounds && windowOf(one) === windowOf(cell),
  );
  const stands = ({ bounds: at }: Placed): boolean =>
    at.y + at.h <= bounds.y + LINE_UP_TOL &&
    at.x <= bounds.x + LINE_UP_TOL &&
    at.x + at.w >= bounds.x + bounds.w - LINE_UP_TOL;
  const isInRow = (one: Placed): boolean =>
    headers.some((other) => other !== one && areNeighbours(one.bounds, other.bounds));
  return headers.find((one) => stands(one) && isInRow(one)) ?? null;
}

function areNeighbours(a: AxBounds, b: AxBounds): boolean {
  const touch = linesUp(b.x, a.x + a.w) || linesUp(b.x + b.w, a.x);
  return touch && linesUp(a.y, b.y) && linesUp(a.h, b.h);
}

/** An entry that has no name but the text in it: the name of a file, not a field called Name. */
function readByItsText(one: LedgerTarget): one is Placed {
  const { role = "", label = "", value = "", help = "", bounds } = one;
  const text = label.trim();
  return TEXT_ENTRIES.has(role) && !!bounds && text !== "" && value.trim() === text && !help.trim();
}

function windowOf({ win }: LedgerTarget): number | null {
  return win ?? null;
}

function linesUp(a: number, b: number): boolean {
  return Math.abs(a - b) <= LINE_UP_TOL;
}

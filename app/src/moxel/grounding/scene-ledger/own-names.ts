/**
 * NAME     own-names: detects personal names in lists, such as files and contacts
 * PURPOSE  A file or a contact is marked only when the user named it, never as an example.
 * SCOPE    ownNameInList, columnHeaderOf; isAskedByName for the user's words
 */
import type { Box } from "#page/lib/common/geometry.ts";
import { namedBy, scoreLabelMatch } from "../ax-ground/index.ts";
import type { LedgerTarget, SceneLedger, TargetRef } from "./types.ts";

/** Edges within this many points count as aligned. */
const LINE_UP_TOL = 3;
const HEADER_ROLE = "AXButton";
const TEXT_ENTRIES: ReadonlySet<string> = new Set(["AXTextField", "AXTextArea"]);

type Placed = LedgerTarget & { bounds: Box };

/** Returns an empty string if the element is not such a name. */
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

/** Whether the user's words have one of its words, or all of it without the ending: "my CV" is CV.pdf. */
export function isAskedByName(name: string, asked: string): boolean {
  return namedBy(name, asked) > 0 || scoreLabelMatch(withoutEnding(name), asked) > 0;
}

export function withoutEnding(name: string): string {
  return name.replace(/(?<=.)\.\w{1,5}$/, "");
}

/** Returns the column header above a cell: one of a row of header buttons. */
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

function areNeighbours(a: Box, b: Box): boolean {
  const touch = linesUp(b.x, a.x + a.w) || linesUp(b.x + b.w, a.x);
  return touch && linesUp(a.y, b.y) && linesUp(a.h, b.h);
}

/**
 * Whether an entry is named only by its text content: a file name, as opposed to a field labelled
 * Name.
 */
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

/**
 * NAME     revision-card: a change to a delivered edit, with its price
 */
import { isPositiveCount } from "#main/shared/values.ts";
import { notYetRow, priceRows } from "./plan-card.ts";
import { bit, type LaneCard, listBit, sheet } from "./sheet.ts";
import { cleanName, movieName, shortened } from "./text.ts";

const PUNCHES_MOVE_LINE =
  "The punch-ins are chosen again for the new words. What you changed yourself stays.";
/**
 * Reads the version from the marker in the project's name. The closing bracket must follow one to
 * four digits, so a longer number doesn't match.
 */
const VERSION = /\(Ottervale r(\d{1,4})\)/;

export interface RevisionCardInput {
  from?: string | null;
  /** The project that the change writes. */
  project?: string | null;
  request?: string | null;
  /**
   * The row about the starting version appears only when this is a positive count.
   */
  startsFrom?: number | null;
  changes?: readonly string[];
  keeps?: readonly string[];
  punchesMove?: boolean;
  blocked?: unknown;
  eta_s?: number | null;
  credits?: number | null;
  engine?: string | null;
}

/**
 * When the card is too long, sheet shortens the redone parts first (2), then the kept parts (3),
 * then what can't be done yet (4). It doesn't shrink the title or subline, which is why the
 * request is limited to 120 here.
 */
export function revisionCard(change: RevisionCardInput): LaneCard {
  const request = cleanName(change.request, 400);
  // “Talk (Ottervale r3)” gives 3 and the row “Makes version 3”. Without a marker this is NaN,
  // which fails the later test for more than 1, as does version 1, so both read as a new project.
  const version = Number(VERSION.exec((change.project ?? "").slice(0, 200))?.[1]);
  const { startsFrom } = change;
  // Names that clean to nothing stay in this array; listBit leaves them out and gives no row if
  // none remain.
  const short = (names: readonly string[] = []) => names.map((name) => cleanName(name, 30));
  return sheet("revision", {
    title: `Change ${movieName(change.from) || "your edit"}?`,
    subline: request && `“${shortened(request, 120)}”`,
    rows: [
      isPositiveCount(startsFrom)
        ? {
            icon: "dot",
            bits: [bit(`This change starts from version ${startsFrom}, the latest Moxel made.`)],
          }
        : null,
      {
        icon: "cut",
        bits: [listBit(short(change.changes), (list) => `Redoes ${list}`, 2, { first: 5 })],
      },
      change.punchesMove ? { icon: "dot", bits: [bit(PUNCHES_MOVE_LINE)] } : null,
      {
        icon: "dot",
        bits: [listBit(short(change.keeps), (list) => `Keeps ${list} unchanged`, 3, { first: 4 })],
      },
      notYetRow(change.blocked, 4, 60, 3),
      {
        icon: "folder",
        bits: [
          bit(
            version > 1
              ? `Makes version ${version}; the one before stays as it is`
              : "Makes a new project; the old one stays as it is",
          ),
        ],
      },
      ...priceRows({ credits: change.credits, engine: change.engine, eta_s: change.eta_s }),
    ],
  });
}

/**
 * NAME     sheet: lays a card out as a title, a subline and rows, cut to fit
 * PURPOSE  The card surface refuses a longer card. What costs time or credits is never cut.
 */
import { CARD_ACTIONS, CARD_ICONS, type CardAction, type LaneCardKind } from "./actions.ts";
import { listed, shortened } from "./text.ts";

export const MAX_CARD = 600;
const ROW_MAX = 200;
export const MAX_ROWS = 8;

export type RowIcon = "cut" | "eye" | "folder" | "dot" | "asks" | "clock" | "gauge" | "shield";

export interface CardRow {
  icon: RowIcon;
  text: string;
}

export interface LaneCard {
  icon: string;
  /** The whole card in words. */
  text: string;
  actions: CardAction[];
  /** 0: stays until it is answered. */
  timeoutMs: number;
  kind?: "done";
  /** Absent when a row doesn't fit whole. The surface then draws the text's lines. */
  rows?: CardRow[];
  /** Behind the card's ⓘ. */
  detail?: string;
  /** How many recordings it prices. */
  batch?: number;
}

/** Part of a row. One without a rank is never cut; the lowest rank is cut first. */
export interface Bit {
  text: () => string;
  /** Cuts the text to about this length. */
  shrink: (max: number) => void;
  rank: number | null;
  /** The fewest characters that a soft cut leaves. */
  floor: number;
  isList: boolean;
}

export function bit(words: string | null | undefined, rank?: number, floor = 0): Bit | null {
  if (!words) return null;
  let text = words;
  return {
    text: () => text,
    shrink(max) {
      text = shortened(text, max);
    },
    rank: rank ?? null,
    floor,
    isList: false,
  };
}

/** Shows fewer items before it cuts an item's own words. */
export function listBit(
  items: readonly (string | null | undefined)[],
  say: (list: string) => string,
  rank: number,
  { separator = ", ", first = Infinity }: { separator?: string; first?: number } = {},
): Bit | null {
  const all = items.filter((item) => typeof item === "string" && item !== "").map(String);
  if (all.length === 0) return null;
  let shown = Math.min(Math.max(1, first), all.length);
  let cutTo = Infinity;
  const text = () => {
    const more = all.length - shown;
    const list = all.slice(0, shown);
    const whole = separator === ", " ? listed(list) : list.join(separator);
    return shortened(say(more > 0 ? `${list.join(separator)} and ${more} more` : whole), cutTo);
  };
  return {
    text,
    shrink(max) {
      while (shown > 1 && text().length > max) shown -= 1;
      if (text().length > max) cutTo = max;
    },
    rank,
    floor: 0,
    isList: true,
  };
}

export interface Row {
  icon: RowIcon;
  bits: readonly (Bit | null)[];
}

export interface Layout {
  title: string;
  subline?: string | null;
  rows?: readonly (Row | null)[];
}

interface SheetOptions {
  timeoutMs?: number;
  /** A step sends still frames of the footage to a model. */
  stills?: boolean;
  batch?: number;
}

export const STILLS_LINE =
  "To do this, a few still frames of your footage go to a model. They are not kept.";

const DONE_KINDS: ReadonlySet<string> = new Set([
  "done",
  "done-project",
  "done-file",
  "done-editor",
]);

export function sheet(
  kind: LaneCardKind,
  { title, subline, rows = [] }: Layout,
  { timeoutMs = 0, stills = false, batch }: SheetOptions = {},
): LaneCard {
  const kept = rows.flatMap((row) => {
    const bits = (row?.bits ?? []).filter((part) => part !== null);
    return row && bits.length > 0 ? [{ icon: row.icon, bits }] : [];
  });
  const rowsNow = () =>
    kept
      .map(({ icon, bits }) => ({ icon, bits, text: joined(bits) }))
      .filter(({ text }) => text !== "");
  const textOf = (lines: readonly { text: string }[]) =>
    [title, subline, ...lines.map(({ text }) => `• ${text}`)].filter(Boolean).join("\n");
  const excess = () => {
    const now = rowsNow();
    const extra = splitLong(now).length - now.length;
    return textOf(now).length - (MAX_CARD - 2 * extra);
  };

  const ranked = kept
    .flatMap(({ bits }) => bits)
    .filter((part) => part.rank !== null)
    .toSorted((a, b) => (a.rank ?? 0) - (b.rank ?? 0));
  for (const isSoft of [true, false]) {
    for (const part of ranked) {
      const over = excess();
      if (over <= 0) break;
      part.shrink(Math.max(part.text().length - over, isSoft ? part.floor : 1));
    }
  }
  const split = splitLong(rowsNow());
  const text = textOf(split);
  const fits =
    text.length <= MAX_CARD &&
    split.length >= 1 &&
    split.length <= MAX_ROWS &&
    split.every((row) => row.text.length <= ROW_MAX);
  return {
    icon: CARD_ICONS[kind],
    text: shortened(text, MAX_CARD),
    actions: CARD_ACTIONS[kind].map((action) => ({ ...action })),
    timeoutMs,
    ...(DONE_KINDS.has(kind) && { kind: "done" }),
    ...(fits && { rows: split }),
    ...(stills && { detail: STILLS_LINE }),
    ...(batch !== undefined && { batch }),
  };
}

/** The card with a line of news in place of its subline. Null if that doesn't fit. */
export function withSubline(card: LaneCard, subline: string): LaneCard | null {
  const [title, ...lines] = card.text.split("\n");
  const rows = lines.filter((line) => line.startsWith("• "));
  const text = [title, subline, ...rows].join("\n");
  return text.length <= MAX_CARD ? { ...card, text } : null;
}

function joined(bits: readonly Bit[]): string {
  return bits
    .map((part) => part.text())
    .filter((words) => words && words !== "…") // nothing was left of it
    .reduce((words, more) => {
      if (!words) return more;
      return `${words}${/[.!?…]$/.test(words) ? "" : "."} ${more}`;
    }, "");
}

interface Line extends CardRow {
  bits: readonly Bit[];
}

/** Only a row of one sentence part is split, at the end of a clause. */
function splitLong(rows: readonly Line[]): CardRow[] {
  const split: CardRow[] = [];
  rows.forEach(({ icon, text, bits }, index) => {
    let rest = text;
    const isPlain = bits.length === 1 && bits[0]?.isList === false;
    const left = rows.length - index - 1;
    while (isPlain && rest.length > ROW_MAX && split.length + left + 1 < MAX_ROWS) {
      const start = rest.slice(0, ROW_MAX + 1);
      const at = Math.max(start.lastIndexOf(". "), start.lastIndexOf("; "));
      if (at <= 0) break;
      split.push({ icon, text: rest.slice(0, rest.charAt(at) === "." ? at + 1 : at) });
      rest = rest.slice(at + 2);
    }
    split.push({ icon, text: rest });
  });
  return split;
}

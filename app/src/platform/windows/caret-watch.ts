/**
 * NAME     caret-watch: detects that the user moved the caret while a long text is typed
 * PURPOSE  The rest would go in there, or over what they selected. Apps correct, complete and delay what is typed, and
 *          some report a caret that never moves, so the text stops only when the evidence is clear.
 * SCOPE    createCaretWatch, one for each text
 */
import type { Clock } from "#main/shared/clock.ts";
import { sleep } from "#main/shared/async.ts";
import { isCount, type UnknownRecord } from "#main/shared/values.ts";

/** How long an app may take to show what was typed, before the caret counts as moved. */
const SHOWN_WAIT_MS = 1500;
const SHOWN_RETRY_MS = 150;
/** After a slow read, the text goes on for this many times as long before the next one. */
const READ_SHARE = 4;
/** How much text before the caret is compared, and how much of it an app's corrections must leave as it was typed. */
const COMPARED = 24;
const ALIKE = 6;
/** A list of suggestions can have the focus while the keys still go into the field. */
const FIELDS: ReadonlySet<unknown> = new Set(["Edit", "Document"]);

interface Deps {
  clock: Pick<Clock, "after" | "monotonic">;
  /** Both return an empty record if the focused element cannot be read. */
  readField: () => Promise<UnknownRecord>;
  readSelection: () => Promise<UnknownRecord>;
}

interface Place {
  /** The text before the caret or the selection. */
  shown: string;
  isSelected: boolean;
}

/** The field in which the caret was seen after the typed text, and that text. */
interface Home {
  id: unknown;
  typed: string;
}

/** `typed`: the text that should stand before the caret. `latest`: how much of its end was typed since the last call. */
export type HasMoved = (typed: string, latest: number) => Promise<boolean>;

export function createCaretWatch({ clock, readField, readSelection }: Deps): HasMoved {
  let home: Home | null = null;
  /** How much was typed since the caret was last seen after the typed text. */
  let unseen = 0;
  /** False once this app has proved unreadable or misleading. */
  let isTrusted = true;
  let nextAt = -Infinity;

  async function read(): Promise<Place | null> {
    const start = clock.monotonic();
    const place = placeIn(await readField());
    const end = clock.monotonic();
    nextAt = end + READ_SHARE * (end - start);
    return place;
  }

  return async function hasMoved(typed, latest) {
    const start = clock.monotonic();
    unseen += latest;
    if (!isTrusted || start < nextAt) return false;
    for (;;) {
      const place = await read();
      if (!place) return (isTrusted = false);
      const isThere = isAfter(place, typed, unseen);
      if (isThere) {
        home ??= { id: (await readSelection())["id"], typed };
        unseen = 0;
      }
      if (isThere !== false || !home) return false;
      if (clock.monotonic() - start >= SHOWN_WAIT_MS) {
        const focused = await readSelection();
        return (isTrusted = isElsewhere(place, focused, { home, typed, unseen }));
      }
      await sleep(clock, SHOWN_RETRY_MS);
    }
  };
}

function placeIn({ source, text, caret, selLength }: UnknownRecord): Place | null {
  if (source !== "text-pattern" || typeof text !== "string") return null;
  if (!isCount(caret) || !isCount(selLength)) return null;
  return { shown: text.slice(0, caret), isSelected: selLength > 0 };
}

/** Null if too little was typed to tell. */
function isAfter({ shown, isSelected }: Place, typed: string, unseen: number): boolean | null {
  // An address bar or a cell selects its own completion of the typed words.
  if (isSelected) return typed ? plainEnd(shown).endsWith(plainEnd(typed, ALIKE)) : null;
  // The latest part may itself have landed elsewhere.
  const isPlaceAlike = endsAlike(shown, withoutEnd(typed, unseen), 3 * unseen);
  return isPlaceAlike !== false && endsAlike(shown, typed);
}

/** False if the field only lags behind, takes no more text, or has emptied itself. */
function isElsewhere(
  { shown, isSelected }: Place,
  { controlType, id }: UnknownRecord,
  { home, typed, unseen }: { home: Home; typed: string; unseen: number },
): boolean {
  if (!FIELDS.has(controlType)) return false;
  if (isSelected) return true;
  const around = plainEnd(endsAlike(shown, typed) ? withoutEnd(shown, unseen) : shown);
  if (!around.trim()) return id !== home.id;
  return !plain(home.typed).includes(around) && !plain(typed).includes(around);
}

/**
 * Returns true if the last `within` units of `shown` contain a piece of the end of `typed`. Null if `typed` is too short
 * to tell.
 */
function endsAlike(shown: string, typed: string, within = COMPARED): boolean | null {
  const expected = plainEnd(typed);
  if (expected.length < ALIKE) return null;
  const end = plainEnd(shown, Math.max(within, COMPARED));
  for (let at = 0; at + ALIKE <= expected.length; at++)
    if (end.includes(expected.slice(at, at + ALIKE))) return true;
  return false;
}

function plainEnd(text: string, units = COMPARED): string {
  return plain(text.slice(-4 * units)).slice(-units);
}

/** The text apart from its capitals, and from how an app wraps and spaces its lines. */
function plain(text: string): string {
  return text.toLowerCase().replace(/\s+/g, " ");
}

function withoutEnd(text: string, units: number): string {
  return text.slice(0, Math.max(0, text.length - units));
}

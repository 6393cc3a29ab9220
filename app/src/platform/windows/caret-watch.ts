/**
 * NAME     caret-watch: detects that the user moved the caret while a long text is typed
 * PURPOSE  The rest would go in there, or over what they selected. Apps correct, complete and delay what is typed, and
 *          some report a caret that never moves, so the text stops only when the evidence is clear.
 * SCOPE    createCaretWatch, one for each text
 */
import type { Clock } from "#main/shared/clock.ts";
import { sleep } from "#main/shared/async.ts";
import { isCount, type UnknownRecord } from "#main/shared/values.ts";
import { endsAlike, plainEnd } from "./type-chunks.ts";

/** How long an app may take to show what was typed, before the caret counts as moved. */
const SHOWN_WAIT_MS = 1500;
const SHOWN_RETRY_MS = 150;
/** After a slow read, the text goes on for this many times as long before the next one. */
const READ_SHARE = 4;
/** How many typed units must stand unchanged before a completion that the app has selected. */
const EXACT = 6;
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
        isTrusted = isElsewhere(place, typed, await readSelection(), home);
        return isTrusted;
      }
      await sleep(clock, SHOWN_RETRY_MS);
    }
  };

  /** False if the field only lags behind, takes no more text, or has emptied itself. */
  function isElsewhere(
    { shown, isSelected }: Place,
    typed: string,
    { controlType, id }: UnknownRecord,
    from: Home,
  ): boolean {
    if (!FIELDS.has(controlType)) return false;
    if (isSelected) return true;
    const around = plainEnd(endsAlike(shown, typed) ? withoutEnd(shown, unseen) : shown);
    if (!around.trim()) return id !== from.id;
    return ![from.typed, typed].some((text) => plainEnd(text, text.length).includes(around));
  }
}

function placeIn({ source, text, caret, selLength }: UnknownRecord): Place | null {
  if (source !== "text-pattern" || typeof text !== "string") return null;
  if (!isCount(caret) || !isCount(selLength)) return null;
  return { shown: text.slice(0, caret), isSelected: selLength > 0 };
}

/** Null if too little was typed to tell. */
function isAfter({ shown, isSelected }: Place, typed: string, unseen: number): boolean | null {
  // An address bar or a cell selects its own completion of the typed words.
  if (isSelected) return typed ? plainEnd(shown).endsWith(plainEnd(typed, EXACT)) : null;
  const isAlike = endsAlike(shown, typed);
  // The latest part may itself have landed elsewhere.
  const isPlaceAlike = endsAlike(shown, withoutEnd(typed, unseen), 3 * unseen);
  return isPlaceAlike === false ? false : isAlike;
}

function withoutEnd(text: string, units: number): string {
  return text.slice(0, Math.max(0, text.length - units));
}

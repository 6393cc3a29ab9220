/**
 * NAME     spoken-lines: the lines that Moxel says in the app's own words
 * PURPOSE  A language without a line gets silence for it, never English.
 * SCOPE    SPOKEN_LINES, acksFor, lineFor, and the sets that narration and the audio cache test against
 */
import {
  type AckIntent,
  type DayLines,
  type LanguageLines,
  LINES_BY_LANGUAGE,
  type LineName,
} from "./lines.ts";

export type { AckIntent, DayLines, LineName };

type ByLanguage<T> = Readonly<Record<string, T>>;

export const SPOKEN_LINES = Object.freeze({
  ack: column((lines) => lines.ack),
  runItOffer: column((lines) => lines.runItOffer),
  taskStart: column((lines) => lines.taskStart),
  tasksOffActing: column((lines) => lines.tasksOffActing),
  tasksOffSpoken: column((lines) => lines.tasksOffSpoken),
  editStillRunning: column((lines) => lines.editStillRunning),
  selectionUnread: column((lines) => lines.selectionUnread),
  rewriteNotTyped: column((lines) => lines.rewriteNotTyped),
  codeOmitted: column((lines) => lines.codeOmitted),
  greetFirst: column((lines) => lines.greetFirst(lines.keys.mac)),
  greetFirstPc: column((lines) => lines.greetFirst(lines.keys.pc)),
  greetStart: column((lines) => lines.greetStart(lines.keys.mac)),
  greetStartPc: column((lines) => lines.greetStart(lines.keys.pc)),
});

const { ack, editStillRunning, codeOmitted, ...CACHEABLE } = SPOKEN_LINES;

export const ALL_ACK_TEXTS: ReadonlySet<string> = new Set(textsIn(ack));
/** The only texts whose audio may be kept on disk. */
export const ALL_FIXED_TEXTS: ReadonlySet<string> = new Set(textsIn([ack, CACHEABLE]));

/** Returns a copy of the acknowledgements. Small talk has none. */
export function acksFor(lang: string | null | undefined, intent: unknown): string[] {
  if (intent !== "teach" && intent !== "point" && intent !== "guide") return [];
  return [...(ownEntry(ack, lang)?.[intent] ?? [])];
}

/** Returns null when the language has no such line. */
export function lineFor(
  name: LineName | (string & {}),
  lang: string | null | undefined,
): string | null {
  const kinds: Record<string, ByLanguage<unknown>> = {
    ...CACHEABLE,
    editStillRunning,
    codeOmitted,
  };
  const line = ownEntry(ownEntry(kinds, name) ?? {}, lang);
  return typeof line === "string" ? line : null;
}

function ownEntry<T>(table: ByLanguage<T>, key: string | null | undefined): T | undefined {
  return key && Object.hasOwn(table, key) ? table[key] : undefined;
}

/** One kind of line, in every language that has it. */
function column<T>(read: (lines: LanguageLines) => T | undefined): ByLanguage<T> {
  const table: Record<string, T> = {};
  for (const [lang, lines] of Object.entries(LINES_BY_LANGUAGE)) {
    const entry = read(lines);
    if (entry !== undefined) table[lang] = entry;
  }
  return Object.freeze(table);
}

/** Every text of an entry, however it is grouped. */
export function textsIn(entry: object | string): string[] {
  return typeof entry === "string" ? [entry] : Object.values(entry).flatMap(textsIn);
}

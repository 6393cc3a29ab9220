/**
 * NAME     field: the engine's access to the focused field
 * PURPOSE  Serialises writes, and ensures that only text the engine typed is erased.
 * SCOPE    createField (one per engine), anchorOf, endsAsTyped.
 */
import type { FieldContext } from "#main/screen/ax/text-inject.ts";
import type { DictationOptions, Utterance } from "./contract.ts";

/** How much preceding text identifies the position of an utterance. */
const ANCHOR_LENGTH = 16;

export interface Place {
  /** True if the utterance's provisional text is still directly before the cursor, or if it has none. */
  isOurs: boolean;
  /** The text before the cursor; null if the field cannot be read. */
  before: string | null;
  /** `before` without the utterance's provisional text. */
  lead: string | null;
  selected: string;
}

export interface Field {
  /** Runs writes one at a time, in call order. */
  inTurn: <T>(write: () => Promise<T>) => Promise<T>;
  /** Like `inTurn`, for provisional text. Finishing the utterance waits for the write. */
  show: <T>(utterance: Utterance, write: () => Promise<T>) => Promise<T>;
  /** Settles when all queued writes have finished. */
  idle: () => Promise<unknown>;
  isBusy: () => boolean;
  read: () => Promise<FieldContext | null>;
  look: (utterance: Utterance) => Promise<Place>;
}

export function createField({ readContext }: Pick<DictationOptions, "readContext">): Field {
  let last: Promise<unknown> = Promise.resolve();
  let writing = 0;

  async function read(): Promise<FieldContext | null> {
    try {
      return (await readContext?.()) ?? null;
    } catch {
      return null;
    }
  }

  function inTurn<T>(write: () => Promise<T>): Promise<T> {
    writing++;
    const done = last.then(write).finally(() => writing--);
    last = done.catch(() => {});
    return done;
  }

  return {
    inTurn,
    show(utterance, write) {
      const done = inTurn(write);
      utterance.writing = done.catch(() => {});
      return done;
    },
    idle: () => last,
    isBusy: () => writing > 0,
    read,
    async look({ shown, anchor }) {
      if (!readContext) return { isOurs: true, before: null, lead: null, selected: "" };
      const field = await read();
      if (!field?.ok) return { isOurs: shown === "", before: null, lead: null, selected: "" };
      const before = field.value.slice(0, field.cursor);
      const selected = selectedIn(field);
      const lead = before.slice(0, Math.max(0, before.length - shown.length));
      const isOurs =
        !shown || (!selected && endsAsTyped(before, shown) && anchorOf(lead) === anchor);
      return { isOurs, before, lead, selected };
    },
  };
}

export function selectedIn(field: FieldContext | null): string {
  return field?.ok ? field.value.slice(field.cursor, field.cursor + field.selLength) : "";
}

/** Identifies a position by the text before it, ignoring trailing whitespace that may have been added since. */
export function anchorOf(before: string): string {
  return folded(before.trimEnd().slice(-ANCHOR_LENGTH));
}

export function endsAsTyped(before: string, typed: string): boolean {
  return folded(before.slice(-typed.length)) === folded(typed);
}

/** Undoes apps' automatic capitals, curly quotes and special spaces. Preserves the length. */
function folded(text: string): string {
  return text
    .replace(/\s/g, " ")
    .replace(/[‘’‚]/g, "'")
    .replace(/[“”„«»]/g, '"')
    .toLowerCase();
}

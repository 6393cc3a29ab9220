/**
 * NAME     field: the place that an engine types into
 * PURPOSE  writes never cross each other, and only what the engine typed is ever erased
 * SCOPE    createField, one for each engine; anchorOf, endsAsTyped
 */
import type { FieldContext } from "#main/screen/ax/text-inject.ts";
import type { DictationOptions, Utterance } from "./contract.ts";

/** Of what stands before an utterance's words, enough to know the place again. */
const ANCHOR_LENGTH = 16;

export interface Place {
  /** The utterance's words still stand right before the cursor, as they were typed; or there are none. */
  isOurs: boolean;
  /** What stands before the cursor; null when nobody can say. */
  before: string | null;
  /** The same without the utterance's own words. */
  lead: string | null;
  selected: string;
}

export interface Field {
  /** Runs one write after the other, whoever asks. */
  inTurn: <T>(write: () => Promise<T>) => Promise<T>;
  /** The same for provisional words; the end of their utterance waits for them. */
  show: <T>(utterance: Utterance, write: () => Promise<T>) => Promise<T>;
  /** Settles once what is being written now has landed. */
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

/** What a place is known by: the end of what stands before it, without the blank that may have been put there since. */
export function anchorOf(before: string): string {
  return folded(before.trimEnd().slice(-ANCHOR_LENGTH));
}

export function endsAsTyped(before: string, typed: string): boolean {
  return folded(before.slice(-typed.length)) === folded(typed);
}

/** Apps make capitals, curly quotes and blanks of their own; the length stays. */
function folded(text: string): string {
  return text.replace(/\s/g, " ").replace(/[‘’]/g, "'").replace(/[“”]/g, '"').toLowerCase();
}

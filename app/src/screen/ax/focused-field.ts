/**
 * NAME     focused-field: the text field that has the focus, as text is typed into it and read back
 * SCOPE    Types. createTextInjector (text-inject.ts) implements TextInjector.
 */
/** How the app in front takes text. */
export interface InsertProfile {
  /** Each line break becomes a space, so that the length stays. */
  collapseNewlines?: boolean;
  /** For apps that refuse accessibility writes: paste, and leave the text on the clipboard. */
  usePasteboard?: boolean;
  /** Further flags for the text inserter. */
  args?: readonly string[];
}

export type InsertResult =
  /** `tier`: the insertion method that was used. */
  { ok: true; tier: string } | { ok: false; reason: string; tier?: string };

export type FieldContext =
  | {
      ok: true;
      value: string;
      /** UTF-16 units before the caret, or before the selection. */
      cursor: number;
      selLength: number;
      /** Only the text around the caret was read. It must never be written back. */
      partial?: true;
    }
  | { ok: false; reason: string };

export interface TextInjector {
  /** Inserts at the caret. */
  insertText: (text: string, profile?: InsertProfile) => Promise<InsertResult>;
  /** Erases that many UTF-16 units before the caret first; an empty text only erases. */
  replaceText: (text: string, prevLength: number, profile?: InsertProfile) => Promise<InsertResult>;
  /**
   * Replaces the selected text, but keeps the line breaks at its ends. Refuses with "line-break" when it cannot keep
   * them.
   */
  replaceSelection: (
    text: string,
    selected: string,
    profile?: InsertProfile,
  ) => Promise<InsertResult>;
  /** Leaves the text on the clipboard. */
  pasteText: (text: string) => Promise<InsertResult>;
  /** Replaces the field's whole content. */
  injectText: (text: string) => Promise<InsertResult>;
  readFieldContext: () => Promise<FieldContext>;
  /** True while this injector is typing. */
  typingNow: () => boolean;
  /** Counts as typing until it settles. */
  typingWhile: <T>(operation: Promise<T>) => Promise<T>;
}

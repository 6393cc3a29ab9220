/**
 * NAME     edit-text: typing, erasing and caret movement
 * PURPOSE  Simulated fields behave like a browser's, also with emoji and Devanagari.
 * SCOPE    Pure functions over a value, an anchor and a caret, in UTF-16 units.
 */
export interface Editing {
  value: string;
  /** Where the selection started. Equals the caret when nothing is selected. */
  anchor: number;
  caret: number;
}

export function spanOf({ anchor, caret }: Editing): { start: number; end: number } {
  return { start: Math.min(anchor, caret), end: Math.max(anchor, caret) };
}

export function insert(text: Editing, words: string): Editing {
  const { start, end } = spanOf(text);
  const caret = start + words.length;
  return {
    value: text.value.slice(0, start) + words + text.value.slice(end),
    anchor: caret,
    caret,
  };
}

/** Backspace removes a whole emoji, but only the last combining mark of a letter. */
export function eraseBack(text: Editing): Editing {
  const { start, end } = spanOf(text);
  if (start !== end) return insert(text, "");
  const before = text.value.slice(0, start);
  const letter = lastLetter(before);
  const isPicture = /\p{Extended_Pictographic}|\p{Regional_Indicator}|\u20e3/u.test(letter);
  const length = isPicture ? letter.length : (Array.from(letter).at(-1)?.length ?? 0);
  return insert({ ...text, anchor: start - length, caret: start }, "");
}

export function eraseForward(text: Editing): Editing {
  const { start, end } = spanOf(text);
  if (start !== end) return insert(text, "");
  return insert({ ...text, anchor: start, caret: step(text.value, start, "right") }, "");
}

export type Way =
  | "left"
  | "right"
  | "word-left"
  | "word-right"
  | "line-start"
  | "line-end"
  | "start"
  | "end";

export function move(text: Editing, way: Way, select: boolean): Editing {
  const { start, end } = spanOf(text);
  if (!select && start !== end && (way === "left" || way === "right")) {
    const caret = way === "left" ? start : end;
    return { ...text, anchor: caret, caret };
  }
  const caret = step(text.value, text.caret, way);
  return { ...text, caret, anchor: select ? text.anchor : caret };
}

function step(value: string, from: number, way: Way): number {
  const before = value.slice(0, from);
  const after = value.slice(from);
  switch (way) {
    case "left":
      return from - lastLetter(before).length;
    case "right":
      return from + (letters.segment(after)[Symbol.iterator]().next().value?.segment.length ?? 0);
    case "word-left":
      return from - (/\S+\s*$/.exec(before)?.[0].length ?? before.length);
    case "word-right":
      return from + (/^\s*\S+/.exec(after)?.[0].length ?? after.length);
    case "line-start":
      return before.lastIndexOf("\n") + 1;
    case "line-end":
      return after.includes("\n") ? from + after.indexOf("\n") : value.length;
    case "start":
      return 0;
    case "end":
      return value.length;
  }
}

const letters = new Intl.Segmenter("en", { granularity: "grapheme" });

function lastLetter(text: string): string {
  // search only the end, so that a long document stays fast
  const tail = text.slice(-64);
  return [...letters.segment(tail)].at(-1)?.segment ?? "";
}

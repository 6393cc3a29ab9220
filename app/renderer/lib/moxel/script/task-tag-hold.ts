/**
 * NAME     task-tag-hold: keeps a reply's closing task tag out of sight while it streams
 * PURPOSE  The tag only routes the turn. The text around it appears as it streams.
 * SCOPE    createTaskTagHold, one for each reply; tagOpenAt
 * NOTES    What counts as a closing tag is the reply's own rule, in `beats/reply-tags.ts`.
 */
import { withoutTrailingTask } from "./beats/index.ts";

export interface TaskTagHold {
  push(piece: string): void;
  /** The reply is complete. */
  end(): void;
}

const OPENER = "[task";
const TAG = /^\[task\s*:[^\]\r\n]*\]$/i;
/** After a closing tag: the marks or the fence that it stands in. */
const WRAP_ONLY = /^(?:\*\*|__|[*_`])?\s*(?:```|~~~)?\s*$/;
/** A short line of words may follow the tag. */
const TAIL_MAX = 80;

const FENCE_LINE = /(?:^|(?<=\n))[ \t]*(?:```|~~~)[^\n]*\n?$/;
const MARKS = /(?:\*\*|__|[*_`])+$/;

/** Where a task tag, or what wraps it, may begin in the text's tail; -1 for nowhere. */
export function tagOpenAt(text: string): number {
  const lower = text.toLowerCase();
  for (let at = lower.indexOf(OPENER); at >= 0; at = lower.indexOf(OPENER, at + 1)) {
    if (!/^[\p{L}\p{N}_]/u.test(text.slice(at + OPENER.length))) return wrapStart(text, at);
  }
  for (let length = OPENER.length; length > 0; length--) {
    const start = text.length - length;
    if (start >= 0 && lower.slice(start) === OPENER.slice(0, length)) return wrapStart(text, start);
  }
  const start = wrapStart(text, text.length);
  return start < text.length ? start : -1;
}

function wrapStart(text: string, at: number): number {
  const before = text.slice(0, at);
  const fence = before.search(FENCE_LINE);
  if (fence >= 0) return fence;
  const marks = before.search(MARKS);
  return marks >= 0 ? marks : at;
}

/** Every piece that may be seen is emitted at once and in order, never an empty one. */
export function createTaskTagHold(emit: (text: string) => void): TaskTagHold {
  let held = "";
  const show = (length: number): void => {
    if (length > 0) emit(held.slice(0, length));
    held = held.slice(length);
  };

  /** Shows what can no longer be the closing tag; true while there may be more to show. */
  function release(): boolean {
    const open = tagOpenAt(held);
    show(open < 0 ? held.length : open);
    if (!held) return false;

    const bracket = held.toLowerCase().indexOf(OPENER);
    if (bracket < 0) {
      const inside = held.replace(/^[ \t]*(?:```|~~~)[^\n]*\n?|^(?:\*\*|__|[*_`])+/, "");
      if (OPENER.startsWith(inside.toLowerCase())) return false;
      show(1);
      return true;
    }
    const close = held.indexOf("]", bracket) + 1;
    const lineEnd = held.indexOf("\n", bracket) + 1;
    if (lineEnd > 0 && (close === 0 || lineEnd < close)) {
      show(lineEnd); // a tag ends on its own line
      return true;
    }
    if (close === 0) return false;
    const tail = held.slice(close);
    if (WRAP_ONLY.test(tail)) return false;
    const isTag = TAG.test(held.slice(bracket, close));
    const isShortLine = tail.trim().length <= TAIL_MAX && !/[[\]\r\n]/.test(tail.trim());
    if (isTag && isShortLine) return false;
    show(isTag ? bracket : close);
    if (isTag) held = tail;
    return true;
  }

  return {
    push(piece) {
      held += piece;
      while (held && release());
    },
    end() {
      const rest = withoutTrailingTask(held);
      held = "";
      if (rest) emit(rest);
    },
  };
}

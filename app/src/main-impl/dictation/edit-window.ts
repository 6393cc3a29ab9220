/**
 * NAME     edit-window: watches briefly for manual corrections to dictated text
 * PURPOSE  A name that the user corrects by hand is recognised the next time.
 * SCOPE    createEditWindow. Call `armDictationEditWindow` after each typed utterance.
 * NOTES    A new utterance replaces the previous watch. Nothing is learned from an unreadable field.
 */
import { DICTATION_EDIT_WINDOW_MS, extractEditedSpan } from "#main/dictation/edit-window.ts";
import type { FieldContext } from "#main/screen/ax/focused-field.ts";
import type { Clock } from "#main/shared/clock.ts";

interface Deps {
  readField: () => Promise<FieldContext>;
  /** The user changed `before` into `after`. */
  corrected: (before: string, after: string) => void;
  clock: Pick<Clock, "after">;
}

export function createEditWindow({ readField, corrected, clock }: Deps) {
  let generation = 0;
  let close = () => {};

  function cancelDictationEditWindow(): void {
    generation++;
    close();
  }

  /** Returns null if the field can't be read. */
  async function readText(): Promise<string | null> {
    const field = await readField().catch(() => null);
    return field?.ok ? field.value : null;
  }

  /** Returns the field's text, or null if it can't be read. */
  async function armDictationEditWindow(typed: string): Promise<string | null> {
    cancelDictationEditWindow();
    const own = generation;
    const before = typed.trim() ? await readText() : null;
    if (own === generation && before?.includes(typed))
      close = clock.after(DICTATION_EDIT_WINDOW_MS, () => void compare(own, before, typed));
    return before;
  }

  async function compare(own: number, before: string, typed: string): Promise<void> {
    const after = await readText();
    if (own !== generation) return;
    const edited = extractEditedSpan(before, after, typed);
    if (!edited || (before.trim() === typed.trim() && !isSameText(typed, edited))) return;
    corrected(typed, edited);
  }

  return { armDictationEditWindow, cancelDictationEditWindow, readText };
}

/** Sending a chat message empties its field, and the next message there is no correction of it. */
function isSameText(before: string, after: string): boolean {
  const wordsOf = (text: string) => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
  const kept = new Set(wordsOf(after));
  const words = wordsOf(before);
  return words.filter((word) => kept.has(word)).length * 2 >= words.length;
}

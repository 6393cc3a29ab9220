/**
 * NAME     edit-window: watches for a moment whether somebody puts right what was typed for them
 * PURPOSE  a name that they correct by hand is known the next time
 * SCOPE    createEditWindow: arm after each typed utterance; cancel
 * NOTES    a newer utterance takes an older one's place; a field that cannot be read teaches nothing
 */
import { DICTATION_EDIT_WINDOW_MS, extractEditedSpan } from "#main/dictation/edit-window.ts";
import type { FieldContext } from "#main/screen/ax/text-inject.ts";
import type { Clock } from "#main/shared/clock.ts";

interface Deps {
  readField: () => Promise<FieldContext>;
  /** The user made `after` of `before`. */
  corrected: (before: string, after: string) => void;
  clock: Pick<Clock, "after">;
}

export function createEditWindow({ readField, corrected, clock }: Deps) {
  let generation = 0;
  let close = () => {};

  function cancel(): void {
    generation++;
    close();
  }

  async function read(): Promise<string | null> {
    const field = await readField().catch(() => null);
    return field?.ok ? field.value : null;
  }

  async function arm(typed: string): Promise<void> {
    cancel();
    if (!typed.trim()) return;
    const own = generation;
    const before = await read();
    if (own !== generation || !before?.includes(typed)) return;
    close = clock.after(DICTATION_EDIT_WINDOW_MS, () => void compare(own, before, typed));
  }

  async function compare(own: number, before: string, typed: string): Promise<void> {
    const after = await read();
    if (own !== generation) return;
    const edited = extractEditedSpan(before, after, typed);
    if (edited) corrected(typed, edited);
  }

  return { arm, cancel };
}

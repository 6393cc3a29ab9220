/**
 * NAME     undo-words: tells whether words ask for an Undo or a Redo, and for nothing else
 * PURPOSE  The Edit Studio takes them as its buttons, whether they are typed or spoken.
 * SCOPE    Exports undoOrRedo
 */
const STEP_RE =
  /^(?:please |(?:can|could) you (?:please )?)?(undo|redo)(?: (?:it|that|this|(?:the |my )?last (?:change|edit|one)))?(?:,? please)?[.!?]*$/i;

export function undoOrRedo(words: string): "undo" | "redo" | null {
  const step = STEP_RE.exec(words.trim())?.[1]?.toLowerCase();
  return step === "undo" || step === "redo" ? step : null;
}

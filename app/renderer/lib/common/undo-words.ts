/**
 * NAME     undo-words: tells whether words ask for an Undo, a Redo or an export, and for nothing else
 * PURPOSE  The Edit Studio takes them as its buttons, whether they are typed or spoken.
 * SCOPE    Exports undoOrRedo and isExportAsk
 */
const OPENER = "(?:please |(?:can|could) (?:you|we) (?:please )?)?";
const END = "(?:,? please)?[.!?]*$";
const STEP_RE = new RegExp(
  `^${OPENER}(undo|redo)(?: (?:it|that|this|(?:the |my )?last (?:change|edit|one)))?${END}`,
  "i",
);
/** "Go back to the version before". A version named by its number may be further back. */
const VERSION_BEFORE_RE = new RegExp(
  `^${OPENER}(?:(?:go|switch) back to|return to|bring back|restore) (?:the |my )` +
    `(?:(?:previous|last|old|earlier) version|version before(?: (?:this|that)(?: one)?)?)${END}`,
  "i",
);
const EXPORT_RE = new RegExp(
  `^${OPENER}export(?: (?:it|this|that|(?:the|my|this) (?:movie|video|edit|film)))?(?: now)?${END}`,
  "i",
);

export function isExportAsk(words: string): boolean {
  return EXPORT_RE.test(words.trim());
}

export function undoOrRedo(words: string): "undo" | "redo" | null {
  const said = words.trim();
  if (VERSION_BEFORE_RE.test(said)) return "undo";
  const step = STEP_RE.exec(said)?.[1]?.toLowerCase();
  return step === "undo" || step === "redo" ? step : null;
}

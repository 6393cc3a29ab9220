/**
 * NAME     notes-thoughts: decides what the Thoughts box keeps, and what is said after a save
 * PURPOSE  Text that dictation typed into the box without an input event must survive a repaint.
 * SCOPE    Exports NotesThoughts. Pure.
 */
export const NotesThoughts = Object.freeze({ keptThoughts, saveStatus });

/** `box` is in the box now, `held` is the page's copy, and `painted` is what the page last saw in the box. */
function keptThoughts({ box = "", held = "", painted = "" }): { text: string; fromBox: boolean } {
  const fromBox = box !== painted && box !== held;
  return { text: fromBox ? box : held, fromBox };
}

function saveStatus(result: { ok?: unknown; code?: unknown } | null | undefined): {
  text: string;
  failed: boolean;
} {
  if (result?.ok === true) return { text: "Saved", failed: false };
  if (result?.code === "too_large")
    return { text: "Too long to save. Thoughts hold up to 128 KB.", failed: true };
  // Text typed for the previous account is not this account's to keep.
  return { text: result?.code === "account_changed" ? "" : "Save failed", failed: true };
}

/**
 * NAME     edit-window: extracts the user's correction of dictated text
 * PURPOSE  Corrections made by hand feed the dictation learner.
 * SCOPE    extractEditedSpan, DICTATION_EDIT_WINDOW_MS.
 */

/** How long a change still counts as a correction. */
export const DICTATION_EDIT_WINDOW_MS = 20_000;

/** A span longer than `times` the typed text plus `more` characters is a rewrite, not a correction. */
const MAX_GROWTH = { times: 3, more: 200 };

/**
 * Returns the user's version of `injected`, given the field's text right after typing and at the end of the window.
 * Returns null if it is unchanged or deleted, or if the surrounding text changed.
 */
export function extractEditedSpan(
  before: string | null | undefined,
  after: string | null | undefined,
  injected: string | null | undefined,
): string | null {
  const was = before ?? "";
  const is = after ?? "";
  const typed = injected ?? "";
  if (!typed.trim() || !was || is === was) return null;
  const at = was.lastIndexOf(typed); // it went in after any earlier copy of the same words
  if (at < 0) return null;
  const prefix = was.slice(0, at);
  const suffix = was.slice(at + typed.length);
  const isUntouchedAround =
    is.startsWith(prefix) && is.endsWith(suffix) && is.length - suffix.length >= prefix.length;
  if (!isUntouchedAround) return null;
  const span = is.slice(prefix.length, is.length - suffix.length);
  const most = MAX_GROWTH.times * typed.length + MAX_GROWTH.more;
  return span.trim() && span.length <= most ? span : null;
}

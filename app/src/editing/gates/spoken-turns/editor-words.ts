/**
 * NAME     editor-words: whole turns that open the last edit again
 * PURPOSE  "Open the editor" means the Edit Studio while it has an edit to show, and otherwise the user's own app.
 * SCOPE    isShowEditorWords, isEditorAppWords
 */
const EDIT =
  "(?:last |latest |previous |finished )?(?:video )?edit(?: in the (?:edit )?(?:editor|studio))?";
/** "Open it in the Edit Studio". A plain "studio" could be another app's. */
const NAMED_STUDIO = "(?:it|this|that|video|film|movie|recording) in the edit studio";
const EDITOR = "(?:video )?editor";

const SHOW_EDITOR_RE = opening(`${EDIT}|${NAMED_STUDIO}|edit studio|${EDITOR}`);
const EDITOR_APP_RE = opening(EDITOR);

export const isShowEditorWords = (transcript: unknown): boolean =>
  SHOW_EDITOR_RE.test(plain(transcript));

/** True for those that may also name an app of the user's. */
export const isEditorAppWords = (transcript: unknown): boolean =>
  EDITOR_APP_RE.test(plain(transcript));

function opening(thing: string): RegExp {
  return new RegExp(
    "^(?:(?:hey|hi|ok|okay|so|um|uh|now|moxel|please|can you|could you) )*" +
      "(?:(?:re ?)?open|show me|show|bring (?:up|back)|go (?:back )?to) (?:(?:my|the|this|that) )?" +
      `(?:${thing})(?: again)?(?: (?:please|thanks))?$`,
  );
}

function plain(transcript: unknown): string {
  return (typeof transcript === "string" ? transcript : "")
    .toLowerCase()
    .replace(/[^a-z\d'\s]+/g, " ")
    .replace(/\s+/g, " ")
    .trim();
}

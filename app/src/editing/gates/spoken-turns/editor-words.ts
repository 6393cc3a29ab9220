/**
 * NAME     editor-words: whole turns that open the last edit again
 */
const SHOW_EDITOR_RE =
  /^(?:(?:hey|hi|ok|okay|moxel|please|can you|could you) )*(?:open|show me|show|bring up|go to|go back to) (?:(?:my|the) )?(?:last |latest |previous )?(?:video )?edit(?: in the (?:edit )?(?:editor|studio))?(?: again)?(?: (?:please|thanks))?$/;

export function isShowEditorWords(transcript: unknown): boolean {
  const words = (typeof transcript === "string" ? transcript : "")
    .toLowerCase()
    .replace(/[^a-z\d'\s]+/g, " ")
    .replace(/\s+/g, " ")
    .trim();
  return SHOW_EDITOR_RE.test(words);
}

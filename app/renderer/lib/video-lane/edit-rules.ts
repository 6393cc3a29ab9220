/**
 * NAME     edit-rules: the ids, limits and names that the pages and the editing lane share
 */
export type EditorId = "finalcut" | "resolve" | "premiere";
export const EDITOR_LABELS: Readonly<Record<EditorId, string>> = {
  finalcut: "Final Cut Pro",
  resolve: "DaVinci Resolve",
  premiere: "Premiere Pro",
};
/** How captions can move, as a plan describes it. */
export const CAPTION_ANIMATIONS: ReadonlyMap<string, string> = new Map([
  ["highlight", "each word highlighted"],
  ["fill", "each word filling in"],
  ["scale", "each word growing"],
  ["fade", "each word fading in"],
]);
/** Changes in one version. */
export const MAX_OPS = 40;
/** Characters of a cut's reason. */
export const MAX_WHY = 200;
export const CUT_ID = /^[\w:-]{1,64}$/;
export const RUN_ID = /^[\w-]{1,64}$/;
/** The hash of a storyboard, or of a set of proposed cutaways. */
export const SET_HASH = /^sha256:[0-9a-f]{64}$/;
/** The id of a proposed cutaway. */
export const INSERT_ID = /^B\d{1,3}$/;
export const MAX_PROPOSALS = 64;
/** The length that a pause may keep. */
export const PAUSE_MS = { min: 100, max: 1000 } as const;

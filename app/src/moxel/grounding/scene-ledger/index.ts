/**
 * NAME     scene-ledger: a snapshot of an app's elements, formatted for the model and used to
 *          resolve its references
 * PURPOSE  An answer can refer only to elements that exist, and marks land on them exactly.
 * SCOPE    the public names of this folder; pure
 */
export { diffLedgers, type LedgerDiff } from "./diff.ts";
export { columnHeaderOf, isAskedByName, ownNameInList, withoutEnding } from "./own-names.ts";
export { onScreen, rankControls, rankMenus, requestWords } from "./rank.ts";
export { resolveViaLedger } from "./resolve.ts";
export { escapeSceneText, formatLedger, type SceneRequest } from "./scene-block.ts";
export { snapPointViaLedger } from "./snap.ts";
export * from "./types.ts";

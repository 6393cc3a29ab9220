/**
 * NAME     scene-ledger: one read of an app, told to the model and looked up again
 * PURPOSE  what an answer names on the screen is really there, and marked to the point
 * SCOPE    the public names of this folder; pure
 */
export { diffLedgers, type LedgerDiff } from "./diff.ts";
export { columnHeaderOf, ownNameInList } from "./own-names.ts";
export { onScreen, rankControls, rankMenus, requestWords } from "./rank.ts";
export { resolveViaLedger } from "./resolve.ts";
export { escapeSceneText, formatLedger, type SceneRequest } from "./scene-block.ts";
export { snapPointViaLedger } from "./snap.ts";
export * from "./types.ts";

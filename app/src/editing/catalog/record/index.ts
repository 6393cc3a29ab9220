/**
 * NAME     record: the catalog of one installed video editor, and the words that its readers share
 */
export { catalogHash, digest } from "./digest.ts";
export * from "./key-chords.ts";
export { cmpVersion, dayOf, menuSeenRecently, plain } from "./plain-text.ts";
export * from "./template-forms.ts";
export * from "./types.ts";

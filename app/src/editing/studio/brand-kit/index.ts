/**
 * NAME     brand-kit: the account's own look for its edits
 * PURPOSE  A logo, opening and closing clips, fonts, colours, captions and first choices, kept with the account.
 */
export { type BrandKit, checkBrandKit, type CheckedKit, isPicture } from "./check.ts";
export { brandKitLayer, kitView, setKitField } from "./layer.ts";
export { type BrandKitStore, createBrandKitStore } from "./store.ts";

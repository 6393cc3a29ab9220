/**
 * NAME     mark-kit: the marks that highlight an element on the screen
 * PURPOSE  One kit chooses, builds and finishes every mark, in the same thin line.
 * SCOPE    the public exports of this folder; pure, native pixels in and out
 */
export { arrowInk, type ArrowSide, build, type BuildOptions, roundRect } from "./build.ts";
export { chooseKind, isFieldRole, type MarkContext, type Target } from "./choose.ts";
export { handMarkRuns, runPath } from "./hand-runs.ts";
export { type InkLook, type InkPart, type MarkInk, markInk } from "./ink.ts";
export { isMarkKind, KINDS, type MarkBeat, type MarkKind } from "./mark.ts";
export { inMenuBar, markFor } from "./mark-for.ts";
export { type PointerMark, pointerMark } from "./pointer.ts";

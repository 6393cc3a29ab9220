/**
 * NAME     skin: pictures of a recording, and what is measured of the skin in them
 * PURPOSE  The pictures stay on the computer. Only these numbers reach the video engine.
 * NOTES    No caller yet.
 */
export * from "./colour-mirrors.ts";
export * from "./filters.ts";
export * from "./masks.ts";
export * from "./preview-retouch.ts";
export * from "./sample-frames.ts";
export * from "./simulate-retouch.ts";
export * from "./skin-facts.ts";
export * from "./skin-samples.ts";
export * from "./texture-report.ts";

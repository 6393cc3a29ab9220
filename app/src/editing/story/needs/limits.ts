/**
 * NAME     limits: how much of a pile one answer to the video engine holds
 * PURPOSE  A step of the job stays small, however large the pile is.
 */

export { PAGE_CLIPS, TRACK_MAX_S } from "#main/shared/story-wire.ts";

/** Bytes of a file's start that are hashed into its key. */
export const HEAD_BYTES = 65_536;
export const MAX_HIGHLIGHTS = 64;

/** Seconds of an onset envelope. */
export const ENVELOPE_MAX_S = 600;
/** Seconds of a clip's speech in one answer. */
export const SPEECH_MAX_S = 1800;
export const MAX_SPANS = 400;

export const MAX_MOTION_FRAMES = 64;

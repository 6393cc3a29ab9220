/**
 * NAME     limits: how much of a pile one answer to the video engine holds
 * PURPOSE  A step of the job stays small, however large the pile is.
 */

/** Clips of one page of facts or summaries. */
export const PAGE_CLIPS = 250;
/** Of a file's start, hashed into its key. */
export const HEAD_BYTES = 65_536;
export const MAX_HIGHLIGHTS = 64;

/** Seconds of an onset envelope. */
export const ENVELOPE_MAX_S = 600;
/** Seconds of a clip's speech in one answer. */
export const SPEECH_MAX_S = 1800;
/** Seconds of a clip's sound as it plays in the film. The mix measures no more. */
export const TRACK_MAX_S = 120;
export const MAX_SPANS = 400;

export const MAX_MOTION_FRAMES = 64;

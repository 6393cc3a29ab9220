/**
 * NAME     measures: how small pictures are turned into numbers
 * PURPOSE  The video engine compares these numbers with its own, so both take them from here.
 * NOTES    Any change needs a new version number.
 */
export const SIGNATURE_VERSION = 1;
export const LUMA_VERSION = 1;

export const SIG_W = 64;
export const SIG_H = 36;
export const HUE_BINS = 16;
export const SAT_BINS = 8;
export const VAL_BINS = 16;
export const HSV_BINS = HUE_BINS + SAT_BINS + VAL_BINS;

/** Rec. 709. */
export const LUMA_WEIGHTS = [0.2126, 0.7152, 0.0722] as const;
/** The hue of a pixel that is greyer or darker is noise. */
export const HUE_MIN_SATURATION = 0.2;
export const HUE_MIN_VALUE = 0.08;
/** Video-range black. */
export const BLACK_LUMA = 16;

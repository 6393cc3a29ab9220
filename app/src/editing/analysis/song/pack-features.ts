/**
 * NAME     pack-features: writes a song's measures as text for the video engine
 */
import {
  BAND_FLOOR_DB,
  BAND_STEP_DB,
  CHROMA_STEP,
  FEATURES_V,
  type MusicFeatures,
  ONSET_STEP_DB,
  type SongMeasures,
} from "./format.ts";

export function packFeatures(
  { duration_s, onset, chroma, bands }: SongMeasures,
  { print }: { print: string },
): MusicFeatures {
  return {
    kind: "music-features",
    v: FEATURES_V,
    duration_s,
    print,
    onset: packed(onset, 0, ONSET_STEP_DB),
    chroma: packed(chroma, 0, CHROMA_STEP),
    bands: packed(bands, BAND_FLOOR_DB, BAND_STEP_DB),
  };
}

/** Each value takes the nearest step, or the last one on its side. */
function packed(values: Float64Array, floor: number, step: number): string {
  const steps = Uint8ClampedArray.from(values, (value) => Math.round((value - floor) / step));
  return Buffer.from(steps.buffer).toString("base64");
}

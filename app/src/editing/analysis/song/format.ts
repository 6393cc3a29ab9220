/**
 * NAME     format: the numbers that describe a song to the video engine
 * PURPOSE  The engine reads the same rates, scales and steps, so any change here breaks its reader.
 * SCOPE    Constants and types. The measurement may run on a worker thread, so nothing is imported.
 */
export const FEATURES_V = 1;
/** Songs are decoded and measured at this rate. */
export const SAMPLE_RATE = 22_050;
export const ONSET_HZ = 100;
export const FRAME_HZ = 10;
/** From C to B. */
export const CHROMA_BINS = 12;
/** Bass, body, voice and treble. */
export const BAND_EDGES_HZ = [0, 150, 600, 2500, SAMPLE_RATE / 2] as const;
export const BANDS = BAND_EDGES_HZ.length - 1;
export const BAND_FLOOR_DB = -120;
export const BAND_STEP_DB = 0.5;
export const ONSET_STEP_DB = 0.25;
export const CHROMA_STEP = 1 / 255;
export const MAX_FEATURE_BYTES = 300 * 1024;
export const MAX_SONG_S = 720;
export const MIN_SONG_S = 5;

/** What Final Cut imports as sound. */
export const SONG_EXT = /\.(?:m4a|mp3|wav|aiff?|caf|aac)$/i;
export const PROTECTED_EXT = /\.m4p$/i;

export interface SongMeasures {
  duration_s: number;
  /** The mean rise of the quarter-octave bands in dB, `ONSET_HZ` values a second. */
  onset: Float64Array;
  /** `CHROMA_BINS` values from 0 to 1 for each frame, `FRAME_HZ` frames a second. */
  chroma: Float64Array;
  /** `BANDS` levels in dB for each of the same frames. */
  bands: Float64Array;
}

/** Each series holds one byte for each value, in base64. */
export interface MusicFeatures {
  kind: "music-features";
  v: typeof FEATURES_V;
  duration_s: number;
  /** Identifies the decoded sound, with 12 hex digits. */
  print: string;
  /** In steps of `ONSET_STEP_DB`. */
  onset: string;
  /** In steps of `CHROMA_STEP`. */
  chroma: string;
  /** In steps of `BAND_STEP_DB` from `BAND_FLOOR_DB`. */
  bands: string;
}

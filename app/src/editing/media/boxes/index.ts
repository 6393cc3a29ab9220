/**
 * NAME     boxes: reads the structure of MP4 and QuickTime recordings
 * PURPOSE  Cameras write into these boxes what no media framework reports.
 * NOTES    Read-only and bounded. See capped-reader.ts for the limits.
 */
export { readBoxBody } from "./box-list.ts";
export {
  BoxError,
  bufferReader,
  type ByteReader,
  cappedReader,
  CAPS,
  fileReader,
  type ReadableFs,
} from "./capped-reader.ts";
export { type Movie, readClipXmlBox, readMovie, type Track } from "./movie.ts";
export { rateSegments, type RateStretch } from "./rate-stretches.ts";
export type { ColourBox, SampleEntry } from "./sample-entry.ts";
export { readTrackSampleAt, readTrackSamples, trackSampleCount } from "./samples.ts";
export { type TimecodeStart, timecodeStart } from "./timecode.ts";

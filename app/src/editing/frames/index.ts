/**
 * NAME     frames: reads a recording's pictures small, through the system's media framework
 * PURPOSE  Everything that is measured or shown of a recording before an edit is made.
 * SCOPE    Only reads the recording. Answers `{ok: false, why}` with a sentence to say when it cannot.
 */
export {
  buildContactSheet,
  buildMultiSheet,
  packSheet,
  QUALITIES,
  type Sheet,
  SHEET_MAX_BYTES,
  type SheetOptions,
  type SheetRefusal,
  type StoryTile,
} from "./contact-sheet.ts";
export { type FrameDeps, type Refused, runnerFailure, type StopSignal } from "./decode-run.ts";
export { jpegInfo } from "./jpeg-info.ts";
export { type LumaSample, lumaDiff, lumaStats, packLuma, sampleLuma } from "./luma.ts";
export * from "./measures.ts";
export {
  chooseQualitySource,
  isProxyLength,
  planQualityItems,
  type ProxySource,
  Q_CH,
  Q_CW,
  Q_H,
  Q_MAX_LENGTH_S,
  Q_W,
  type QualityClip,
  type QualitySamples,
  sampleExactLuma,
  sampleQuality,
} from "./quality-read.ts";
export { SHEET_MAX_TILES, sheetLayout } from "./sheet-layout.ts";
export { planSheetFrames } from "./sheet-plan.ts";
export { planSignatureFrames } from "./signature-plan.ts";
export {
  type FrameReadOptions,
  packSignatures,
  sampleSignatures,
  signatureOf,
  type SignatureSample,
} from "./signatures.ts";
export { buildStills, NO_PICTURE, type Still } from "./stills.ts";
export { clockLabel, frameAt, frameDurationOf } from "./timing.ts";

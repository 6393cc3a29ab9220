/**
 * NAME     frames: reads a recording's pictures small, through the system's media framework
 * PURPOSE  Everything that is measured or shown of a recording before an edit is made.
 * SCOPE    Only reads the recording. Answers `{ok: false, why}` with a sentence to say when it cannot.
 */
export { type FrameDeps, type Refused, runnerFailure, type StopSignal } from "./decode-run.ts";
export { type LumaSample, lumaDiff, lumaStats, packLuma, sampleLuma } from "./luma.ts";
export * from "./measures.ts";
export { planSignatureFrames } from "./signature-plan.ts";
export {
  type FrameReadOptions,
  packSignatures,
  sampleSignatures,
  signatureOf,
  type SignatureSample,
} from "./signatures.ts";
export { clockLabel, frameAt, frameDurationOf } from "./timing.ts";

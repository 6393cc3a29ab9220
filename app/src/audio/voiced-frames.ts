/**
 * NAME     voiced-frames: selects the voiced frames of an utterance
 * PURPOSE  Timbre and pitch are measured on the same frames, regardless of overall volume.
 * SCOPE    voicedFrames, used by features and pitch.
 */
import { pcm16ToFloat32 } from "./resample.ts";

/** Frames this much weaker than the utterance's loudest one are left out. */
const VOICED_GATE_DB = -25;
/** Per sample: an RMS of about 10, so that digital silence has no loudest frame. */
const SILENCE_FLOOR = 1e-7;

/** `frameLen` and `hop` are in samples; the frames overlap and share their memory. */
export function voicedFrames(pcm: Uint8Array, frameLen: number, hop: number): Float32Array[] {
  const samples = pcm16ToFloat32(pcm);
  const frames: { frame: Float32Array; energy: number }[] = [];
  let peak = 0;
  for (let start = 0; start + frameLen <= samples.length; start += hop) {
    const frame = samples.subarray(start, start + frameLen);
    let energy = 0;
    for (const sample of frame) energy += sample * sample;
    peak = Math.max(peak, energy);
    frames.push({ frame, energy });
  }
  const gate = Math.max(peak * 10 ** (VOICED_GATE_DB / 10), frameLen * SILENCE_FLOOR);
  return frames.flatMap(({ frame, energy }) => (energy < gate ? [] : [frame]));
}

/**
 * NAME     one-shot-mic: records the microphone once, for a few seconds
 * PURPOSE  One spoken question can be asked without a key held or a conversation started.
 * SCOPE    recordUtterance
 */
import { microphoneStream, stopTracks } from "#page/capture/graph.ts";
import { downsampleMono } from "#page/lib/capture/downsample.ts";

export const MOXEL_MIC_MS = 5000;
/** What the main process takes. */
export const MOXEL_MIC_TARGET_RATE = 16_000;
const BLOCK_SAMPLES = 4096;

/** Returns 16 kHz mono samples. Rejects if there is no microphone. */
export async function recordUtterance(): Promise<Float32Array> {
  const stream = await microphoneStream();
  let context: AudioContext | null = null;
  try {
    context = new AudioContext();
    const blocks: Float32Array[] = [];
    const recorder = context.createScriptProcessor(BLOCK_SAMPLES, 1, 1);
    // The block's memory is used again for the next one. Its output stays silent.
    recorder.addEventListener("audioprocess", ({ inputBuffer }) => {
      blocks.push(inputBuffer.getChannelData(0).slice());
    });
    context.createMediaStreamSource(stream).connect(recorder).connect(context.destination);
    await new Promise((done) => setTimeout(done, MOXEL_MIC_MS));
    recorder.disconnect();
    return downsampleMono(joined(blocks), context.sampleRate, MOXEL_MIC_TARGET_RATE);
  } finally {
    void context?.close();
    stopTracks(stream);
  }
}

function joined(blocks: readonly Float32Array[]): Float32Array {
  const all = new Float32Array(blocks.reduce((length, block) => length + block.length, 0));
  let at = 0;
  for (const block of blocks) {
    all.set(block, at);
    at += block.length;
  }
  return all;
}

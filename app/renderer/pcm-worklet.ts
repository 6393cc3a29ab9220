/**
 * NAME     pcm-worklet: the audio thread's end of every capture
 * PURPOSE  sound leaves the page's graph as frames for the main process, whatever the page is busy with
 * SCOPE    the processor `pcm-proc`, which posts each frame's buffer
 */
import { PcmFramer } from "#page/lib/capture/pcm-frames.ts";

// of the audio thread's own world, which the page's types don't know
declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare const sampleRate: number;
declare function registerProcessor(name: string, made: new () => AudioWorkletProcessor): void;

class PCMWorklet extends AudioWorkletProcessor {
  readonly #framer = new PcmFramer(sampleRate);

  process([channels = []]: Float32Array[][]): boolean {
    for (const frame of this.#framer.push(channels)) this.port.postMessage(frame, [frame]);
    return true;
  }
}

registerProcessor("pcm-proc", PCMWorklet);

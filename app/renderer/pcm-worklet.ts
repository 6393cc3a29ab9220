/**
 * NAME     pcm-worklet: the audio thread's end of every capture
 * PURPOSE  Sends audio frames towards the main process, even while the page is busy.
 * SCOPE    the processor `pcm-proc`, which posts each frame's buffer, and null when it ends
 */
import { PcmFramer } from "#page/lib/capture/pcm-frames.ts";

// a global of the audio worklet scope, which the DOM types lack
declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare const sampleRate: number;
declare function registerProcessor(name: string, made: new () => AudioWorkletProcessor): void;

class PCMWorklet extends AudioWorkletProcessor {
  readonly #framer = new PcmFramer(sampleRate);
  #isOver = false;

  constructor() {
    super();
    // Any message ends it. The browser would run it for as long as its context lives, even without a source.
    this.port.onmessage = () => {
      this.#isOver = true;
    };
  }

  process([channels = []]: Float32Array[][]): boolean {
    for (const frame of this.#framer.push(channels)) this.port.postMessage(frame, [frame]);
    if (this.#isOver) this.port.postMessage(null);
    return !this.#isOver;
  }
}

registerProcessor("pcm-proc", PCMWorklet);

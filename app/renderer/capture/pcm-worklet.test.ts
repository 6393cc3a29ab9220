import { expect, test, vi } from "vitest";
import { connectFrames } from "./graph.ts";

interface Processor {
  process(inputs: Float32Array[][]): boolean;
}

/** Joins the page's node and the audio thread's processor, as the browser does. */
async function prepareAudio(): Promise<() => Processor | undefined> {
  let Registered: (new () => Processor) | undefined;
  let processor: Processor | undefined;
  let port: MessagePort;
  class FakeNode {
    connect = (next: unknown) => next;
    disconnect(): void {}
  }
  vi.stubGlobal("sampleRate", 48_000);
  vi.stubGlobal("registerProcessor", (_name: string, made: new () => Processor) => {
    Registered = made;
  });
  vi.stubGlobal(
    "AudioWorkletProcessor",
    class {
      port = port;
    },
  );
  vi.stubGlobal("MediaStreamAudioSourceNode", FakeNode);
  vi.stubGlobal("GainNode", FakeNode);
  vi.stubGlobal(
    "AudioWorkletNode",
    class extends FakeNode {
      readonly port: MessagePort;
      constructor() {
        super();
        const channel = new MessageChannel();
        this.port = channel.port1;
        port = channel.port2;
        processor = Registered && new Registered();
      }
    },
  );
  await import("../pcm-worklet.ts");
  return () => processor;
}

test("a closed capture's processor stops before its audio context may be closed", async () => {
  const processor = await prepareAudio();
  const { disconnect } = connectFrames({} as AudioContext, {} as MediaStream, () => {});
  expect(processor()?.process([[]])).toBe(true);
  const ended = vi.fn();
  void disconnect().then(ended);
  await expect.poll(() => processor()?.process([[]])).toBe(false);
  await expect.poll(() => ended).toHaveBeenCalled();
});

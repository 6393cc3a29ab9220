/*
 * Runs `openMicrophone` on the browser's real audio graph, with a generated stream in place of a
 * device. The stubs must be set before the call, because graph.ts looks up `AudioContext` and
 * `addModule` only when it opens a source.
 */
import { expect, test, vi } from "vitest";
import { openMicrophone } from "./graph.ts";

/** Posts a frame for each block of sound. */
const WORKLET = `registerProcessor("pcm-proc", class extends AudioWorkletProcessor {
  process() {
    this.port.postMessage(new ArrayBuffer(2));
    return true;
  }
});`;

test("a microphone goes on delivering sound after the loudspeaker has failed", async () => {
  const contexts: AudioContext[] = [];
  // Taken before the spy is set, or the replacement would call itself.
  const addModule: Worklet["addModule"] = Reflect.get(AudioWorklet.prototype, "addModule");
  const worklet = URL.createObjectURL(new Blob([WORKLET], { type: "text/javascript" }));
  vi.spyOn(AudioWorklet.prototype, "addModule").mockImplementation(function (this: AudioWorklet) {
    return addModule.call(this, worklet);
  });
  // The stream's own context is made from this class and is not recorded, so `contexts[0]` is the
  // microphone's.
  const Original = AudioContext;
  vi.stubGlobal(
    "AudioContext",
    class extends Original {
      constructor(options?: AudioContextOptions) {
        super(options);
        contexts.push(this);
      }
    },
  );
  const { stream } = new MediaStreamAudioDestinationNode(new Original());
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockResolvedValue(stream);
  const onFrame = vi.fn<(frame: ArrayBuffer) => void>();
  const microphone = await openMicrophone({ onFrame, onEnded: () => {} });
  await expect.poll(() => onFrame.mock.calls.length).toBeGreaterThan(0);

  await contexts[0]?.suspend(); // as the browser does when the output device fails
  // Forgets the frames from before the suspension, so the next poll passes only on later ones.
  onFrame.mockClear();
  await expect.poll(() => onFrame.mock.calls.length).toBeGreaterThan(0);
  microphone.close();
});

import { afterEach, expect, test, vi } from "vitest";
import { CAPTURE_SR, createCapture, FRAME_SAMPLES } from "./capture.ts";

afterEach(() => vi.unstubAllGlobals());

const PITCH_HZ = 500;
const FRAMES = 25;

/** A new context runs at the output's rate. A Bluetooth headset lowers that while its microphone is open. */
function wearHeadset(deviceRate: number): void {
  const Context = AudioContext;
  class HeadsetContext extends Context {
    constructor(options: AudioContextOptions = {}) {
      super({ sampleRate: deviceRate, ...options });
    }
  }
  vi.stubGlobal("AudioContext", HeadsetContext);
}

/** The pitch of the frames, for a listener who takes them for audio at `CAPTURE_SR`. A busy computer tears holes in some waves. */
function pitchOf(frames: readonly string[]): number {
  const samples = frames.flatMap((b64) => {
    const bytes = Uint8Array.from(atob(b64), (char) => char.charCodeAt(0));
    return [...new Int16Array(bytes.buffer)];
  });
  const starts = samples.flatMap((it, at) => (it >= 0 && (samples[at - 1] ?? 0) < 0 ? [at] : []));
  const lengths = starts.slice(1).map((start, at) => start - (starts[at] ?? 0));
  return CAPTURE_SR / (lengths.toSorted((a, b) => a - b)[lengths.length >> 1] ?? 0);
}

test.each([48_000, 16_000])(
  "a voice keeps its pitch and pace from a device at %i Hz",
  async (deviceRate) => {
    const room = new AudioContext();
    const voice = new OscillatorNode(room, { frequency: PITCH_HZ });
    const microphone = new MediaStreamAudioDestinationNode(room);
    voice.connect(microphone);
    voice.start();
    vi.spyOn(navigator.mediaDevices, "getUserMedia").mockResolvedValue(microphone.stream);
    wearHeadset(deviceRate);
    const frames: string[] = [];
    const capture = createCapture(
      (b64) => void frames.push(b64),
      () => {},
    );
    await capture.begin();
    await expect.poll(() => frames.length).toBeGreaterThan(2 * FRAMES);
    capture.dispose();
    expect(atob(frames[0] ?? "").length).toBe(2 * FRAME_SAMPLES);
    expect(pitchOf(frames.slice(-FRAMES)) / PITCH_HZ).toBeCloseTo(1, 1);
  },
);

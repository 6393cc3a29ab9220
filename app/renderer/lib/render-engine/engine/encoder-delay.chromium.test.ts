import { expect, test, vi } from "vitest";
import { encoderDelay } from "./encoder-delay.ts";

// This Chromium has no AAC encoder, and the measurement doesn't depend on the codec.
const OPUS = { codec: "opus", sampleRate: 48_000, numberOfChannels: 2 };
const MORE = 700;

/** Encodes some silence before the sound. */
class LateEncoder extends AudioEncoder {
  private isLate = false;
  override encode(data: AudioData): void {
    if (!this.isLate) {
      const silence = new Float32Array(MORE * 2);
      const more = { format: "f32", timestamp: 0, numberOfFrames: MORE, data: silence } as const;
      super.encode(new AudioData({ ...more, sampleRate: 48_000, numberOfChannels: 2 }));
    }
    this.isLate = true;
    super.encode(data);
  }
}

test("finds by how much an encoder delays the sound", async () => {
  const own = await encoderDelay({ ...OPUS, bitrate: 256_000 });
  expect(own).not.toBeNull();
  vi.stubGlobal("AudioEncoder", LateEncoder);
  const late = await encoderDelay({ ...OPUS, bitrate: 255_000 });
  expect(Math.abs(late! - own! - MORE)).toBeLessThanOrEqual(1);
});

test("an encoder that fails has no known delay", async () => {
  expect(await encoderDelay({ ...OPUS, codec: "unknown" })).toBeNull();
});

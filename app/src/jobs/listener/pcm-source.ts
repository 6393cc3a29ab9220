/**
 * NAME     pcm-source: decoded sound that is read a slice at a time
 * PURPOSE  A long recording is never held in memory whole.
 * SCOPE    PcmSource, its mix to one channel, and a source over a buffer
 * NOTES    16 kHz, signed 16-bit, little-endian; interleaved when stereo.
 */
import { BYTES_PER_SAMPLE } from "#main/audio/pcm.ts";
import { isRecord } from "#main/shared/values.ts";

export interface PcmSource {
  readonly channels: 1 | 2;
  /** Always whole frames. */
  readonly bytes: number;
  /** Returns fewer bytes at the end. */
  read(at: number, length: number): Uint8Array;
  close(): void;
}

export function isPcmSource(value: unknown): value is PcmSource {
  return isRecord(value) && typeof value["read"] === "function" && !(value instanceof Uint8Array);
}

export function bufferSource(pcm: Uint8Array, channels: 1 | 2 = 1): PcmSource {
  const frame = BYTES_PER_SAMPLE * channels;
  const bytes = pcm.length - (pcm.length % frame);
  return {
    channels,
    bytes,
    read: (at, length) => pcm.subarray(Math.max(0, at), Math.min(bytes, Math.max(0, at) + length)),
    close: () => {},
  };
}

/** Each frame becomes the mean of its channels, so a voice on one side stays in the mix. */
export function monoOf(pcm: Uint8Array, channels = 1): Uint8Array {
  if (channels === 1) return pcm;
  const view = new DataView(pcm.buffer, pcm.byteOffset, pcm.byteLength);
  const frames = Math.floor(pcm.length / (BYTES_PER_SAMPLE * channels));
  const mono = new DataView(new ArrayBuffer(frames * BYTES_PER_SAMPLE));
  for (let frame = 0; frame < frames; frame++) {
    let sum = 0;
    for (let channel = 0; channel < channels; channel++) {
      sum += view.getInt16((frame * channels + channel) * BYTES_PER_SAMPLE, true);
    }
    mono.setInt16(frame * BYTES_PER_SAMPLE, Math.round(sum / channels), true);
  }
  return new Uint8Array(mono.buffer);
}

export function monoSource(source: PcmSource): PcmSource {
  const { channels } = source;
  if (channels === 1) return source;
  const wholeSamples = (bytes: number) => Math.max(0, bytes - (bytes % BYTES_PER_SAMPLE));
  return {
    channels: 1,
    bytes: wholeSamples(Math.floor(source.bytes / channels)),
    read: (at, length) =>
      monoOf(source.read(wholeSamples(at) * channels, wholeSamples(length) * channels), channels),
    close: () => source.close(),
  };
}

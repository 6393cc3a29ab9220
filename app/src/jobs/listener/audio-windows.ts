/**
 * NAME     audio-windows: cuts decoded sound into windows for the engine to measure
 * NOTES    Each window is read only when the caller asks for it.
 */
import { BYTES_PER_SAMPLE, SAMPLE_RATE, toWav } from "#main/audio/pcm.ts";
import { WINDOW_S } from "#main/shared/video-wire.ts";
import { bufferSource, isPcmSource, type PcmSource } from "./pcm-source.ts";

export interface AudioWindow {
  index: number;
  offset_s: number;
  wav: Buffer<ArrayBuffer>;
}

export function* audioWindows(
  pcm: PcmSource | Uint8Array,
  seconds = WINDOW_S,
  channels: 1 | 2 = 1,
): Generator<AudioWindow> {
  const source = isPcmSource(pcm) ? pcm : bufferSource(pcm, channels);
  const frame = BYTES_PER_SAMPLE * source.channels;
  const size = Math.max(1, Math.floor(seconds * SAMPLE_RATE)) * frame;
  for (let index = 0; index * size < source.bytes; index++) {
    const slice = source.read(index * size, size);
    const offset_s = (index * size) / frame / SAMPLE_RATE;
    yield { index, offset_s, wav: toWav(slice, SAMPLE_RATE, source.channels) };
  }
}

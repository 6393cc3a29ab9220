/**
 * NAME     sound: writes a recording's sound as a WAV file
 * PURPOSE  The editing lane listens to it in 16-bit samples, at the rate that it asks for.
 */
import { type Host, openOutput } from "../engine/host.ts";
import { openMedia, OUT_RATE } from "../media/index.ts";
import { createResampler, type Resampler } from "../media/pcm.ts";
import type { SoundSource } from "../media/sound-source.ts";
import { RenderError } from "../spec/node.ts";

interface SoundJob {
  output: { file: string };
  /** Samples a second. */
  rate?: number;
  /** Null for the recording's own: one, or else two. */
  channels?: 1 | 2 | null;
}

const MEDIA = "sound";
const BLOCK = 65_536;
const MAX_SAMPLE = 0x7fff;

export async function writeSound(line: string, host: Host): Promise<Record<string, unknown>> {
  const { output, rate, channels: wanted }: SoundJob = JSON.parse(line);
  if (!rate) throw new RenderError("spec_invalid", "$.rate is missing");
  // At this rate, the recording's length in frames is its length in samples.
  const media = { id: MEDIA, kind: "audio" } as const;
  const { audio, frames } = await openMedia(host, media, { num: rate, den: 1 });
  if (!audio) throw new RenderError("media_unreadable", "it has no sound", { media: MEDIA });

  const channels = wanted ?? (audio.channels === 1 ? 1 : 2);
  const dataBytes = frames * channels * 2;
  const file = await openOutput(host, dataBytes * 2);
  const resampler = createResampler(OUT_RATE, rate);
  for (let from = 0; from < frames; from += BLOCK) {
    if (host.cancelled()) throw new RenderError("cancelled", "");
    const stereo = await readAt(audio, resampler, from, Math.min(BLOCK, frames - from));
    file.write(toBytes(stereo, channels));
    await file.settle();
  }
  const bytes = await file.finish(wavHeader(dataBytes, rate, channels));
  return { file: output.file, bytes, rate, channels, frames, duration_s: frames / rate };
}

async function readAt(
  audio: SoundSource,
  resampler: Resampler | null,
  from: number,
  count: number,
): Promise<Float32Array> {
  if (!resampler) return audio.read(from, count);
  const { ratio, half } = resampler;
  const start = Math.floor(from * ratio) - half;
  const end = Math.ceil((from + count) * ratio) + half;
  return resampler.run(from, count, await audio.read(start, end - start), start);
}

function toBytes(stereo: Float32Array, channels: number): Uint8Array {
  const count = stereo.length / 2;
  const view = new DataView(new ArrayBuffer(count * channels * 2));
  const put = (at: number, level: number) =>
    view.setInt16(at * 2, Math.round(Math.max(-1, Math.min(1, level)) * MAX_SAMPLE), true);
  for (let frame = 0; frame < count; frame++) {
    const [left = 0, right = 0] = [stereo[frame * 2], stereo[frame * 2 + 1]];
    if (channels === 1) put(frame, (left + right) / 2);
    else {
      put(frame * 2, left);
      put(frame * 2 + 1, right);
    }
  }
  return new Uint8Array(view.buffer);
}

function wavHeader(dataBytes: number, rate: number, channels: number): Uint8Array {
  const header = new TextEncoder().encode("RIFF....WAVEfmt ....................data....");
  const view = new DataView(header.buffer);
  view.setUint32(4, 36 + dataBytes, true);
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true);
  view.setUint16(22, channels, true);
  view.setUint32(24, rate, true);
  view.setUint32(28, rate * channels * 2, true);
  view.setUint16(32, channels * 2, true);
  view.setUint16(34, 16, true);
  view.setUint32(40, dataBytes, true);
  return header;
}

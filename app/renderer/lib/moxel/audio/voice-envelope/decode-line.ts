/**
 * NAME     decode-line: measures the loudness of a whole audio file
 * PURPOSE  An audio element does not expose its samples, so the file is decoded once beside it.
 * SCOPE    Exports decodeLine, and decodeOffline, the page's shared decoder.
 */
import { createLog } from "#page/lib/common/log.ts";
import { channelsOf, type DecodedAudio, frameCount, levels } from "./levels.ts";
import { HOP_MS, MAX_ENV } from "./messages.ts";

export type AudioFile = Uint8Array | ArrayBuffer | Pick<Blob, "arrayBuffer">;
export type Decode = (bytes: ArrayBuffer) => Promise<DecodedAudio>;

export interface DecodedLine {
  levels: Uint8Array;
  hopMs: number;
  sampleRate: number;
  durationMs: number;
  /** The line has more levels than one message carries. */
  truncated: boolean;
}

const log = createLog("voice-envelope");

/** Resolves null if the line cannot be measured. Never rejects. */
export async function decodeLine(
  input: AudioFile | null | undefined,
  decode: Decode | null | undefined,
  { hopMs = HOP_MS }: { hopMs?: number } = {},
): Promise<DecodedLine | null> {
  if (!input || !decode) return null;
  try {
    const bytes = await bytesOf(input);
    if (bytes.byteLength === 0) return null;
    const audio = await decode(bytes);
    const { sampleRate } = audio;
    const all = levels(audio, { hopMs });
    return {
      levels: all.slice(0, MAX_ENV),
      hopMs,
      sampleRate,
      durationMs: (frameCount(channelsOf(audio)) / sampleRate) * 1000,
      truncated: all.length > MAX_ENV,
    };
  } catch (error) {
    log.warn("could not measure a line:", error);
    return null;
  }
}

/** Decoding resamples to this rate, which keeps all of a voice's loudness. */
const DECODE_RATE_HZ = 24_000;
let decoder: OfflineAudioContext | null = null;

export function decodeOffline(bytes: ArrayBuffer): Promise<DecodedAudio> {
  decoder ??= new OfflineAudioContext(1, 1, DECODE_RATE_HZ);
  return decoder.decodeAudioData(bytes);
}

async function bytesOf(input: AudioFile): Promise<ArrayBuffer> {
  // Copied, because decoding detaches the buffer that it is given.
  if (input instanceof Uint8Array) return new Uint8Array(input).buffer;
  return input instanceof ArrayBuffer ? input : input.arrayBuffer();
}

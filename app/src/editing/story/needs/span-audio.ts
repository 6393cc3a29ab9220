/**
 * NAME     span-audio: packs a clip's sound for the video engine
 * SCOPE    Pure
 */
import { BYTES_PER_SAMPLE } from "#main/audio/pcm.ts";
import type { OnsetEnvelope } from "#main/shared/story-wire.ts";
import { isNumber } from "#main/shared/values.ts";
import { ENV_RATE } from "../../analysis/sound/index.ts";
import { ENVELOPE_MAX_S, MAX_SPANS, SPEECH_MAX_S } from "./limits.ts";

/** The z-scores at which a byte is 0 and 255. */
const [Z_LOW, Z_HIGH] = [-2, 8];

export function packEnvelope(envelope: Float64Array): OnsetEnvelope {
  const sent = envelope.subarray(0, ENVELOPE_MAX_S * ENV_RATE);
  const bytes = Uint8Array.from(sent, (z) => {
    const share = (z - Z_LOW) / (Z_HIGH - Z_LOW);
    return Math.round(255 * Math.min(1, Math.max(0, share)));
  });
  return { rate: ENV_RATE, env: Buffer.from(bytes).toString("base64") };
}

/**
 * Joins stretches of sound, in the order given, as signed 16-bit little-endian samples. `spans` are pairs of seconds. One that
 * would pass `maxS` in total is left out; a later, shorter one may still fit.
 */
export function spanAudio(
  mono: Int16Array,
  rate: number,
  spans: unknown,
  maxS = SPEECH_MAX_S,
): Buffer {
  let room = maxS * rate;
  const parts: Int16Array[] = [];
  for (const span of Array.isArray(spans) ? spans.slice(0, MAX_SPANS) : []) {
    const [start, end]: unknown[] = Array.isArray(span) ? span : [];
    if (!isNumber(start) || !isNumber(end)) continue;
    const from = Math.max(0, Math.floor(start * rate));
    const to = Math.min(mono.length, Math.ceil(end * rate));
    if (to <= from || to - from > room) continue;
    room -= to - from;
    parts.push(mono.subarray(from, to));
  }
  return Buffer.concat(parts.map(bytesOf));
}

/** Every system that the app runs on stores numbers little-endian. */
function bytesOf(samples: Int16Array): Uint8Array {
  return new Uint8Array(samples.buffer, samples.byteOffset, samples.length * BYTES_PER_SAMPLE);
}

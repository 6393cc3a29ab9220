/**
 * NAME     pcm: converts raw samples to floating point and to stereo, and changes their rate
 * SCOPE    pcmToFloat, toStereo, createResampler
 */
export const OUT_RATE = 48_000;

export interface PcmFormat {
  channels: number;
  bits: number;
  float: boolean;
  bigEndian: boolean;
  /** Of 8-bit samples: WAV's are unsigned, AIFF's signed. */
  isSigned8?: boolean;
}

/** Returns all channels, interleaved. */
export function pcmToFloat(
  bytes: Uint8Array,
  { bits, float, bigEndian, isSigned8 = false }: Omit<PcmFormat, "channels">,
): Float32Array {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const width = bits / 8;
  const little = !bigEndian;
  const read = readerOf();
  return Float32Array.from({ length: Math.floor(bytes.length / width) }, (_, index) =>
    read(index * width),
  );

  function readerOf(): (at: number) => number {
    if (float)
      return bits === 64
        ? (at) => view.getFloat64(at, little)
        : (at) => view.getFloat32(at, little);
    if (bits === 8) return (at) => (isSigned8 ? view.getInt8(at) : view.getUint8(at) - 128) / 128;
    if (bits === 16) return (at) => view.getInt16(at, little) / 0x8000;
    if (bits === 24) {
      return (at) => {
        const high = view.getInt8(little ? at + 2 : at);
        const low = little ? view.getUint16(at, true) : view.getUint16(at + 1);
        return (high * 0x1_0000 + low) / 0x80_0000;
      };
    }
    return (at) => view.getInt32(at, little) / 0x8000_0000;
  }
}

/** Of more than two channels, the first two are heard. */
export function toStereo(samples: Float32Array, channels: number): Float32Array {
  if (channels === 2) return samples;
  const stereo = new Float32Array(Math.floor(samples.length / channels) * 2);
  for (let frame = 0; frame < stereo.length / 2; frame++) {
    const at = frame * channels;
    stereo[frame * 2] = samples[at] ?? 0;
    stereo[frame * 2 + 1] = samples[channels === 1 ? at : at + 1] ?? 0;
  }
  return stereo;
}

export interface Resampler {
  /** Input frames for each output frame. */
  ratio: number;
  /** How many input frames the kernel reaches to each side. */
  half: number;
  /**
   * Returns `count` stereo frames from the output frame `from` on. `source` returns an input frame,
   * or silence outside the file.
   */
  run(
    from: number,
    count: number,
    source: (frame: number) => readonly [number, number],
  ): Float32Array;
}

const HALF = 16;
const PASS_BAND = 0.97;

/** A windowed sinc without state, so any stretch can be made alone. Null when the rates are equal. */
export function createResampler(inRate: number, outRate = OUT_RATE): Resampler | null {
  if (inRate === outRate) return null;
  const ratio = inRate / outRate;
  const cutoff = PASS_BAND * Math.min(1, outRate / inRate);

  function kernel(t: number): number {
    if (t === 0) return cutoff;
    if (Math.abs(t) >= HALF) return 0;
    const angle = (Math.PI * t) / HALF;
    const window = 0.42 + 0.5 * Math.cos(angle) + 0.08 * Math.cos(2 * angle);
    return (Math.sin(cutoff * Math.PI * t) / (Math.PI * t)) * window;
  }

  return {
    ratio,
    half: HALF,
    run(from, count, source) {
      const out = new Float32Array(count * 2);
      for (let frame = 0; frame < count; frame++) {
        const centre = (from + frame) * ratio;
        const first = Math.floor(centre) - HALF + 1;
        let [left, right, total] = [0, 0, 0];
        for (let at = first; at < first + 2 * HALF; at++) {
          const weight = kernel(centre - at);
          const [l, r] = source(at);
          left += weight * l;
          right += weight * r;
          total += weight;
        }
        if (total === 0) continue;
        out[frame * 2] = left / total;
        out[frame * 2 + 1] = right / total;
      }
      return out;
    },
  };
}

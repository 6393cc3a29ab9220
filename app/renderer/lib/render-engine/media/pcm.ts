/**
 * NAME     pcm: converts raw samples to floating point and to stereo, and changes their rate
 * SCOPE    pcmToFloat, stereoSides, toStereo, createResampler
 */
export const OUT_RATE = 48_000;

export interface PcmFormat {
  channels: number;
  bits: number;
  float: boolean;
  bigEndian: boolean;
  /** Of 8-bit samples: WAV's are unsigned, AIFF's signed. */
  isSigned8?: boolean;
  /** Each channel is a microphone of its own, as in the files of field recorders. */
  isDiscrete?: boolean;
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
  // Not Float32Array.from, which is many times slower.
  const samples = new Float32Array(Math.floor(bytes.length / width));
  for (let index = 0; index < samples.length; index++) samples[index] = read(index * width);
  return samples;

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

/** A channel, and how loud it is heard. */
type Heard = readonly (readonly [channel: number, gain: number])[];

const HALF_POWER = Math.SQRT1_2;
/** Left, right, centre, bass, and the two behind. The voice is in the centre. */
const SURROUND_CHANNELS = 6;
const SURROUND_SIDES: readonly [Heard, Heard] = [
  [
    [0, 1],
    [2, HALF_POWER],
    [4, HALF_POWER],
  ],
  [
    [1, 1],
    [2, HALF_POWER],
    [5, HALF_POWER],
  ],
];

/** What each side plays. Of other sound with more than two channels, the first two are heard. */
export function stereoSides(channels: number): readonly [Heard, Heard] {
  if (channels === SURROUND_CHANNELS) return SURROUND_SIDES;
  return [[[0, 1]], [[channels === 1 ? 0 : 1, 1]]];
}

export function toStereo(
  samples: Float32Array,
  channels: number,
  isDiscrete = false,
): Float32Array {
  if (channels === 2) return samples;
  const stereo = new Float32Array(Math.floor(samples.length / channels) * 2);
  const sides = stereoSides(isDiscrete ? Math.min(channels, 2) : channels);
  for (const [side, heard] of sides.entries()) {
    for (const [channel, gain] of heard) {
      for (let frame = 0; frame < stereo.length / 2; frame++) {
        stereo[frame * 2 + side]! += gain * samples[frame * channels + channel]!;
      }
    }
  }
  return stereo;
}

export interface Resampler {
  /** Input frames for each output frame. */
  ratio: number;
  /** How many input frames the kernel reaches to each side. */
  half: number;
  /**
   * Returns `count` stereo frames from the output frame `from` on. `input` holds the file's stereo
   * frames from `inputStart` on, and everything else is taken for silence.
   */
  run(from: number, count: number, input: Float32Array, inputStart: number): Float32Array;
}

const HALF = 16;
const PASS_BAND = 0.97;

/** A windowed sinc without state, so any stretch can be made alone. Null when the rates are equal. */
export function createResampler(inRate: number, outRate = OUT_RATE): Resampler | null {
  if (inRate === outRate) return null;
  const cutoff = PASS_BAND * Math.min(1, outRate / inRate);
  // Output frames fall on few different places between two input frames: 160 at 44.1 kHz.
  const weightsByPhase = new Map<number, Float64Array>();

  function kernel(t: number): number {
    if (t === 0) return cutoff;
    if (Math.abs(t) >= HALF) return 0;
    const angle = (Math.PI * t) / HALF;
    const window = 0.42 + 0.5 * Math.cos(angle) + 0.08 * Math.cos(2 * angle);
    return (Math.sin(cutoff * Math.PI * t) / (Math.PI * t)) * window;
  }

  /** `phase` is in parts of the output rate. */
  function weightsAt(phase: number): Float64Array {
    const known = weightsByPhase.get(phase);
    if (known) return known;
    const weights = Float64Array.from({ length: 2 * HALF }, (_, tap) =>
      kernel(phase / outRate + HALF - 1 - tap),
    );
    const total = weights.reduce((sum, weight) => sum + weight, 0);
    const scaled = weights.map((weight) => weight / total);
    weightsByPhase.set(phase, scaled);
    return scaled;
  }

  return {
    ratio: inRate / outRate,
    half: HALF,
    run(from, count, input, inputStart) {
      const out = new Float32Array(count * 2);
      for (let frame = 0; frame < count; frame++) {
        const place = (from + frame) * inRate;
        const whole = Math.floor(place / outRate);
        const weights = weightsAt(place - whole * outRate);
        const first = whole - HALF + 1 - inputStart;
        const end = Math.min(2 * HALF, input.length / 2 - first);
        let [left, right] = [0, 0];
        for (let tap = Math.max(0, -first); tap < end; tap++) {
          const weight = weights[tap]!;
          left += weight * input[(first + tap) * 2]!;
          right += weight * input[(first + tap) * 2 + 1]!;
        }
        out[frame * 2] = left;
        out[frame * 2 + 1] = right;
      }
      return out;
    },
  };
}

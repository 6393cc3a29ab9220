/**
 * NAME     pcm-frames: cuts captured audio into frames for speech recognition
 * PURPOSE  Whatever a device delivers, the main process gets 30 ms of 16 kHz mono, 16 bits a
 *          sample, little-endian.
 * SCOPE    PcmFramer, on the audio thread; TARGET_RATE, FRAME_SAMPLES
 * NOTES    A low-pass filter runs before downsampling, to prevent aliasing.
 */
export const TARGET_RATE = 16_000;
export const FRAME_SAMPLES = 480;

const FIR_TAPS = 63;
/** Just under half the target rate. */
const FIR_CUTOFF_HZ = 7200;

export class PcmFramer {
  readonly #taps: Float32Array;
  readonly #ratio: number;
  /** The samples that the filter still needs, and the position of the next output sample in them. */
  #rest: Float32Array = new Float32Array(FIR_TAPS - 1);
  #place = 0;
  #frame = new Int16Array(FRAME_SAMPLES);
  #filled = 0;

  constructor(rate: number) {
    this.#taps = buildLowPass(FIR_TAPS, FIR_CUTOFF_HZ / rate);
    this.#ratio = rate / TARGET_RATE;
  }

  /** Takes one block per channel. Returns the frames that it completes. */
  push(channels: readonly Float32Array[]): ArrayBuffer[] {
    const line = joined(this.#rest, mix(channels));
    const frames: ArrayBuffer[] = [];
    let place = this.#place;
    for (; Math.ceil(place) + FIR_TAPS < line.length; place += this.#ratio) {
      const at = Math.floor(place);
      const between = place - at;
      let sample = this.#filtered(line, at);
      if (between > 0) sample += between * (this.#filtered(line, at + 1) - sample);
      this.#frame[this.#filled++] = toInt16(sample);
      if (this.#filled < FRAME_SAMPLES) continue;
      frames.push(this.#frame.buffer);
      this.#frame = new Int16Array(FRAME_SAMPLES);
      this.#filled = 0;
    }
    const used = Math.min(Math.floor(place), line.length - FIR_TAPS + 1);
    this.#rest = line.subarray(used);
    this.#place = place - used; // a step past the end goes on in the next block
    return frames;
  }

  /** A plain loop, and only for samples that are sent: this is the hot path of the audio thread. */
  #filtered(line: Float32Array, at: number): number {
    const taps = this.#taps;
    let sum = 0;
    // the taps are symmetric
    for (let tap = 0; tap < FIR_TAPS; tap++) sum += (taps[tap] ?? 0) * (line[at + tap] ?? 0);
    return Math.fround(sum); // or a constant at full scale would fall just short of it
  }
}

/** A windowed sinc; `cutoff` is a share of the sampling rate. */
export function buildLowPass(taps: number, cutoff: number): Float32Array {
  const middle = (taps - 1) / 2;
  const raw = Array.from({ length: taps }, (_, at) => {
    const off = at - middle;
    const sinc = off === 0 ? 2 * cutoff : Math.sin(2 * Math.PI * cutoff * off) / (Math.PI * off);
    return sinc * (0.54 - 0.46 * Math.cos((2 * Math.PI * at) / (taps - 1)));
  });
  const sum = raw.reduce((so, tap) => so + tap, 0);
  return Float32Array.from(raw, (tap) => tap / sum);
}

function mix(channels: readonly Float32Array[]): Float32Array {
  const [first = new Float32Array(0)] = channels;
  if (channels.length < 2) return first;
  return first.map(
    (_, at) => channels.reduce((sum, channel) => sum + (channel[at] ?? 0), 0) / channels.length,
  );
}

function joined(a: Float32Array, b: Float32Array): Float32Array {
  const both = new Float32Array(a.length + b.length);
  both.set(a);
  both.set(b, a.length);
  return both;
}

function toInt16(sample: number): number {
  const held = Math.min(1, Math.max(-1, sample));
  return held < 0 ? held * 32_768 : held * 32_767;
}

/**
 * NAME     loudness-meter: measures integrated loudness by ITU-R BS.1770-4
 * NOTES    Stereo at 48 kHz only, since the filters are those that the standard gives for this rate.
 */
const STEP = 4800;
const STEPS_PER_BLOCK = 4;
const ABSOLUTE_GATE = -70;
const RELATIVE_GATE = 10;

/** b0, b1, b2, a1, a2 */
type Biquad = readonly [number, number, number, number, number];
const PRE_FILTER: Biquad = [
  1.53512485958697, -2.69169618940638, 1.19839281085285, -1.69065929318241, 0.73248077421585,
];
const HIGH_PASS: Biquad = [1, -2, 1, -1.99004745483398, 0.99007225036621];

export class LoudnessMeter {
  /** The mean square of each 100 ms. */
  private readonly powers: number[] = [];
  private readonly state = new Float64Array(8);
  private sum = 0;
  private counted = 0;

  /** Adds a block of interleaved stereo, of any length. */
  add(block: Float32Array): void {
    const { state } = this;
    for (let at = 0; at + 1 < block.length; at += 2) {
      const left = weighted(state, 0, block[at] ?? 0);
      const right = weighted(state, 4, block[at + 1] ?? 0);
      this.sum += left * left + right * right;
      if (++this.counted < STEP) continue;
      this.powers.push(this.sum / STEP);
      this.sum = 0;
      this.counted = 0;
    }
  }

  /** In LUFS; minus infinity when there is nothing to measure. */
  get integrated(): number {
    const { powers } = this;
    const blocks: number[] = [];
    for (let end = STEPS_PER_BLOCK; end <= powers.length; end++) {
      blocks.push(mean(powers.slice(end - STEPS_PER_BLOCK, end)));
    }
    const heard = blocks.filter((power) => loudness(power) > ABSOLUTE_GATE);
    const gate = loudness(mean(heard)) - RELATIVE_GATE;
    return loudness(mean(heard.filter((power) => loudness(power) > gate)));
  }
}

/** Runs one sample of a channel through both filters. */
function weighted(state: Float64Array, at: number, sample: number): number {
  return biquad(HIGH_PASS, state, at + 2, biquad(PRE_FILTER, state, at, sample));
}

function biquad(
  [b0, b1, b2, a1, a2]: Biquad,
  state: Float64Array,
  at: number,
  value: number,
): number {
  const out = b0 * value + (state[at] ?? 0);
  state[at] = b1 * value - a1 * out + (state[at + 1] ?? 0);
  state[at + 1] = b2 * value - a2 * out;
  return out;
}

const mean = (values: readonly number[]): number =>
  values.length > 0 ? values.reduce((sum, value) => sum + value, 0) / values.length : 0;

const loudness = (power: number): number =>
  power > 0 ? -0.691 + 10 * Math.log10(power) : -Infinity;

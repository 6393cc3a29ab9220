/**
 * NAME     weigh: sums of weighted samples, the bulk of the resampler's work
 * PURPOSE  WebAssembly multiplies two samples at once, which takes half the time on the main process's only thread.
 * SCOPE    weigherFor, for the resampler; simdWeigher and plainWeigher, for the test that compares them.
 * NOTES    Both add in the same order, so that their sums are equal.
 */
export interface Weigher {
  readonly samples: Float32Array;
  readonly weights: Float64Array;
  /** Starts at these positions of the two arrays. `count` must be even. */
  readonly weigh: (sample: number, weight: number, count: number) => number;
}

const PAGE_BYTES = 65_536;
/** Enough for the weights of any rate that a microphone has. */
const PAGES = 16;

let shared: Weigher | null = null;

/**
 * Returns a weigher with room for at least so many samples and weights. Calls share one: fill it before use, and clear
 * the samples afterwards.
 */
export function weigherFor(sampleCount: number, weightCount: number): Weigher {
  shared ??= simdWeigher();
  const fits =
    shared && sampleCount <= shared.samples.length && weightCount <= shared.weights.length;
  return shared && fits ? shared : plainWeigher(sampleCount, weightCount);
}

/** In plain TypeScript, for rates or computers that the other cannot serve. */
export function plainWeigher(sampleCount: number, weightCount: number): Weigher {
  const samples = new Float32Array(Math.max(PAGE_BYTES / 4, sampleCount));
  const weights = new Float64Array(weightCount);
  return {
    samples,
    weights,
    weigh(sample, weight, count) {
      let even = 0;
      let odd = 0;
      for (let i = 0; i < count; i += 2) {
        even += (samples[sample + i] ?? 0) * (weights[weight + i] ?? 0);
        odd += (samples[sample + i + 1] ?? 0) * (weights[weight + i + 1] ?? 0);
      }
      return even + odd;
    },
  };
}

/** The compiler's Node types lack this. */
declare const WebAssembly: {
  Module: new (bytes: Uint8Array) => object;
  Instance: new (module: object) => {
    exports: { memory: { buffer: ArrayBuffer }; weigh: Weigher["weigh"] };
  };
};

/** Returns null where WebAssembly or its instructions on pairs are missing. */
export function simdWeigher(): Weigher | null {
  try {
    const { memory, weigh } = new WebAssembly.Instance(new WebAssembly.Module(program())).exports;
    return {
      samples: new Float32Array(memory.buffer, 0, PAGE_BYTES / 4),
      weights: new Float64Array(memory.buffer, PAGE_BYTES),
      weigh,
    };
  } catch {
    return null;
  }
}

/**
 * The function `weigh` in WebAssembly's binary format, where every length below 128 is one byte. The samples fill the
 * memory's first page, the weights the rest.
 */
function program(): Uint8Array {
  const [I32, F64, V128] = [0x7f, 0x7c, 0x7b];
  const [SAMPLE, WEIGHT, COUNT, SUMS] = [0, 1, 2, 3];
  const get = (local: number) => [0x20, local];
  const set = (local: number) => [0x21, local];
  const i32 = (value: number) => [0x41, value];
  const [I32_ADD, I32_SHL, I32_LT_U, F64_ADD] = [0x6a, 0x74, 0x49, 0xa0];
  const [LOOP, BR_IF, END] = [[0x03, 0x40], [0x0d, 0], 0x0b];
  const simd = (...operation: number[]) => [0xfd, ...operation];
  const load2Samples = simd(0x5d, 2, 0);
  const load2Weights = simd(0x00, 3, 0x80, 0x80, 0x04); // one page on
  const toDoubles = simd(0x5f);
  const multiply = simd(0xf2, 0x01);
  const add = simd(0xf0, 0x01);
  const lane = (index: number) => simd(0x21, index);

  const body = [
    // From positions to byte offsets; `count` becomes the end of the weights.
    [...get(SAMPLE), ...i32(2), I32_SHL, ...set(SAMPLE)],
    [...get(COUNT), ...get(WEIGHT), I32_ADD, ...i32(3), I32_SHL, ...set(COUNT)],
    [...get(WEIGHT), ...i32(3), I32_SHL, ...set(WEIGHT)],
    LOOP,
    // Even samples are summed in one half, odd ones in the other.
    [...get(SUMS), ...get(SAMPLE), ...load2Samples, ...toDoubles],
    [...get(WEIGHT), ...load2Weights, ...multiply, ...add, ...set(SUMS)],
    [...get(SAMPLE), ...i32(8), I32_ADD, ...set(SAMPLE)],
    [...get(WEIGHT), ...i32(16), I32_ADD, ...set(WEIGHT)],
    [...get(WEIGHT), ...get(COUNT), I32_LT_U, ...BR_IF, END],
    [...get(SUMS), ...lane(0), ...get(SUMS), ...lane(1), F64_ADD, END],
  ].flat();
  const name = (text: string) => [text.length, ...Buffer.from(text)];
  const section = (id: number, ...content: number[]) => [id, content.length, ...content];
  const code = [1, 1, V128, ...body]; // one local: the sums
  return Uint8Array.of(
    ...Buffer.from("\0asm\x01\0\0\0"), // version 1
    ...section(1, 1, 0x60, 3, I32, I32, I32, 1, F64),
    ...section(3, 1, 0),
    ...section(5, 1, 0, PAGES),
    ...section(7, 2, ...name("memory"), 2, 0, ...name("weigh"), 0, 0),
    ...section(10, 1, code.length, ...code),
  );
}

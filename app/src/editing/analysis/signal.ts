/**
 * NAME     signal: Fourier transforms, averages, and a compact text form for series of numbers
 * SCOPE    Pure. It also runs on worker threads, so it imports nothing of the platform.
 * NOTES    Callers share the windows of `hann` and must not change them.
 */
const windows = new Map<number, Float64Array>();

/** Transforms in place. The inverse is scaled, so that it returns the input. */
export function fft(re: Float64Array, im: Float64Array, inverse = false): void {
  const n = re.length;
  if ((n & (n - 1)) !== 0) throw new RangeError("the length must be a power of two");
  reverseBits(re, im);
  for (let length = 2; length <= n; length *= 2) {
    const angle = ((inverse ? 2 : -2) * Math.PI) / length;
    const [turnRe, turnIm] = [Math.cos(angle), Math.sin(angle)];
    const half = length / 2;
    for (let start = 0; start < n; start += length) {
      let wRe = 1;
      let wIm = 0;
      for (let a = start; a < start + half; a++) {
        const b = a + half;
        const [aRe, aIm, bRe, bIm] = [re[a] ?? 0, im[a] ?? 0, re[b] ?? 0, im[b] ?? 0];
        const tRe = wRe * bRe - wIm * bIm;
        const tIm = wRe * bIm + wIm * bRe;
        re[a] = aRe + tRe;
        im[a] = aIm + tIm;
        re[b] = aRe - tRe;
        im[b] = aIm - tIm;
        const next = wRe * turnRe - wIm * turnIm;
        wIm = wRe * turnIm + wIm * turnRe;
        wRe = next;
      }
    }
  }
  if (!inverse) return;
  for (let i = 0; i < n; i++) {
    re[i] = (re[i] ?? 0) / n;
    im[i] = (im[i] ?? 0) / n;
  }
}

/** Transforms a grid of `w` columns and `h` rows in place. */
export function fft2(
  re: Float64Array,
  im: Float64Array,
  w: number,
  h: number,
  inverse = false,
): void {
  for (let row = 0; row < h; row++) {
    const [from, to] = [row * w, (row + 1) * w];
    fft(re.subarray(from, to), im.subarray(from, to), inverse);
  }
  const [columnRe, columnIm] = [new Float64Array(h), new Float64Array(h)];
  for (let column = 0; column < w; column++) {
    for (let row = 0; row < h; row++) {
      columnRe[row] = re[row * w + column] ?? 0;
      columnIm[row] = im[row * w + column] ?? 0;
    }
    fft(columnRe, columnIm, inverse);
    for (let row = 0; row < h; row++) {
      re[row * w + column] = columnRe[row] ?? 0;
      im[row * w + column] = columnIm[row] ?? 0;
    }
  }
}

/** Returns the periodic Hann window: its peak lies at `n / 2`. */
export function hann(n: number): Float64Array {
  const made =
    windows.get(n) ??
    Float64Array.from({ length: n }, (_, i) => 0.5 - 0.5 * Math.cos((2 * Math.PI * i) / n));
  windows.set(n, made);
  return made;
}

/** Averages `win` points around each one, and fewer at the ends. An even `win` counts as one more. */
export function movingAverage(x: ArrayLike<number>, win: number): Float64Array {
  const half = Math.floor(win / 2);
  const sums = new Float64Array(x.length + 1);
  for (let i = 0; i < x.length; i++) sums[i + 1] = (sums[i] ?? 0) + (x[i] ?? 0);
  return Float64Array.from({ length: x.length }, (_, i) => {
    const [from, to] = [Math.max(0, i - half), Math.min(x.length, i + half + 1)];
    return ((sums[to] ?? 0) - (sums[from] ?? 0)) / (to - from);
  });
}

export function rmsOf(x: ArrayLike<number>): number {
  let squares = 0;
  for (let i = 0; i < x.length; i++) squares += (x[i] ?? 0) ** 2;
  return x.length === 0 ? 0 : Math.sqrt(squares / x.length);
}

/** Writes each value as one of 256 steps from `lo` to `hi`, run by run, in base64. */
export function packSeries(x: ArrayLike<number>, lo: number, hi: number): string {
  const bytes: number[] = [];
  let count = 0;
  for (let i = 0; i < x.length; i++) {
    const step = stepOf(x[i] ?? NaN, lo, hi);
    count++;
    const ends = i + 1 === x.length || stepOf(x[i + 1] ?? NaN, lo, hi) !== step;
    if (!ends && count < 255) continue;
    bytes.push(count, step);
    count = 0;
  }
  return Buffer.from(bytes).toString("base64");
}

export function unpackSeries(text: string | undefined, lo: number, hi: number): number[] {
  const bytes = Buffer.from(text ?? "", "base64");
  const values: number[] = [];
  for (let i = 0; i + 1 < bytes.length; i += 2) {
    const value = lo + ((bytes[i + 1] ?? 0) / 255) * (hi - lo);
    for (let count = bytes[i] ?? 0; count > 0; count--) values.push(value);
  }
  return values;
}

function stepOf(value: number, lo: number, hi: number): number {
  if (!Number.isFinite(value)) return 0;
  const share = (value - lo) / (hi - lo || 1);
  return Math.round(Math.min(1, Math.max(0, share)) * 255);
}

function reverseBits(re: Float64Array, im: Float64Array): void {
  const n = re.length;
  for (let i = 1, j = 0; i < n; i++) {
    let bit = n >> 1;
    for (; (j & bit) !== 0; bit >>= 1) j ^= bit;
    j ^= bit;
    if (i < j) {
      [re[i], re[j]] = [re[j] ?? 0, re[i] ?? 0];
      [im[i], im[j]] = [im[j] ?? 0, im[i] ?? 0];
    }
  }
}

/**
 * NAME     filters: blurs planes of numbers, and estimates the camera's noise in them
 * SCOPE    Pure. A plane is a list of `w` times `h` numbers, row by row. Each filter returns a new one.
 */
type Plane = Float32Array;

/** Too few pixels tell nothing of the noise. */
const MIN_RESPONSES = 64;
const NOISE_PIXELS = 1_000_000;
/** The steepest third of the pixels are edges. */
const FLAT_SHARE = 0.66;

/** Blurs with a Gaussian. Beyond the edges, the edge's own pixels count. */
export function gauss(src: Plane, w: number, h: number, sigma: number): Plane {
  if (!(sigma > 0)) return src.slice();
  const kernel = gaussKernel(sigma);
  return along(along(src, { w, h, kernel, isRow: true }), { w, h, kernel, isRow: false });
}

/** Blurs only what `M` weighs, so that nothing outside it leaks in. */
export function gaussMasked(src: Plane, M: Plane, w: number, h: number, sigma: number): Plane {
  const sums = gauss(
    src.map((value, i) => value * (M[i] ?? 0)),
    w,
    h,
    sigma,
  );
  const weights = gauss(M, w, h, sigma);
  return src.map((value, i) => {
    const weight = weights[i] ?? 0;
    return weight > 0.0001 ? (sums[i] ?? 0) / weight : value;
  });
}

/** Averages the square of `r` pixels around each one. It takes as long for any `r`. */
export function boxMean(src: Plane, w: number, h: number, r: number): Plane {
  const stride = w + 1;
  const table = new Float64Array(stride * (h + 1));
  for (let y = 0; y < h; y++) {
    let row = 0;
    for (let x = 0; x < w; x++) {
      row += src[y * w + x] ?? 0;
      table[(y + 1) * stride + x + 1] = (table[y * stride + x + 1] ?? 0) + row;
    }
  }
  const at = (x: number, y: number) => table[y * stride + x] ?? 0;
  return src.map((_, i) => {
    const [x, y] = [i % w, Math.floor(i / w)];
    const [left, top] = [Math.max(0, x - r), Math.max(0, y - r)];
    const [right, bottom] = [Math.min(w, x + r + 1), Math.min(h, y + r + 1)];
    const sum = at(right, bottom) - at(left, bottom) - at(right, top) + at(left, top);
    return sum / ((right - left) * (bottom - top));
  });
}

/** Flattens where the variance is below `eps`, and keeps edges. */
export function guided(I: Plane, w: number, h: number, r: number, eps: number): Plane {
  const mean = boxMean(I, w, h, r);
  const squares = boxMean(
    I.map((value) => value * value),
    w,
    h,
    r,
  );
  const gain = mean.map((m, i) => {
    const variance = Math.max(0, (squares[i] ?? 0) - m * m);
    return variance / (variance + eps);
  });
  const offset = mean.map((m, i) => m * (1 - (gain[i] ?? 0)));
  const [gains, offsets] = [boxMean(gain, w, h, r), boxMean(offset, w, h, r)];
  return I.map((value, i) => (gains[i] ?? 0) * value + (offsets[i] ?? 0));
}

/** Returns the noise in the plane's levels by Immerkær's estimate, or null for too few pixels. */
export function noiseSigma(
  Y: Plane,
  w: number,
  h: number,
  skip: (x: number, y: number) => boolean = () => false,
): number | null {
  const stride = Math.max(1, Math.floor(Math.sqrt((w * h) / NOISE_PIXELS)));
  const [responses, gradients]: [number[], number[]] = [[], []];
  for (let y = 1; y < h - 1; y += stride)
    for (let x = 1; x < w - 1; x += stride) {
      if (skip(x, y)) continue;
      const i = y * w + x;
      const [left, right, up, down] = [Y[i - 1] ?? 0, Y[i + 1] ?? 0, Y[i - w] ?? 0, Y[i + w] ?? 0];
      const corners =
        (Y[i - w - 1] ?? 0) + (Y[i - w + 1] ?? 0) + (Y[i + w - 1] ?? 0) + (Y[i + w + 1] ?? 0);
      responses.push(Math.abs(4 * (Y[i] ?? 0) - 2 * (left + right + up + down) + corners));
      gradients.push(Math.abs(right - left) + Math.abs(down - up));
    }
  if (responses.length < MIN_RESPONSES) return null;
  const steepest =
    Float64Array.from(gradients).sort()[Math.floor(FLAT_SHARE * (gradients.length - 1))];
  const flat = responses.filter((_, i) => (gradients[i] ?? 0) <= (steepest ?? 0));
  const sum = flat.reduce((total, response) => total + response, 0);
  return (Math.sqrt(Math.PI / 2) * (sum / flat.length)) / 6;
}

function gaussKernel(sigma: number): Float64Array {
  const r = Math.ceil(3 * sigma);
  const weights = Float64Array.from({ length: 2 * r + 1 }, (_, i) =>
    Math.exp(-((i - r) ** 2) / (2 * sigma ** 2)),
  );
  const sum = weights.reduce((total, weight) => total + weight, 0);
  return weights.map((weight) => weight / sum);
}

/** Blurs each row, or each column. */
function along(
  src: Plane,
  { w, h, kernel, isRow }: { w: number; h: number; kernel: Float64Array; isRow: boolean },
): Plane {
  const r = (kernel.length - 1) / 2;
  const [lines, length, next, step] = isRow ? [h, w, w, 1] : [w, h, 1, w];
  const blurred = new Float32Array(src.length);
  /** One line, with its ends repeated. */
  const line = new Float64Array(length + 2 * r);
  for (let start = 0; start < lines * next; start += next) {
    for (let i = 0; i < line.length; i++)
      line[i] = src[start + Math.min(length - 1, Math.max(0, i - r)) * step] ?? 0;
    for (let i = 0; i < length; i++) {
      let sum = 0;
      for (let tap = 0; tap < kernel.length; tap++)
        sum += (kernel[tap] ?? 0) * (line[i + tap] ?? 0);
      blurred[start + i * step] = sum;
    }
  }
  return blurred;
}

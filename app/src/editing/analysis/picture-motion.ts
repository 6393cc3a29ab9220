/**
 * NAME     picture-motion: measures how the camera and what it shows move between two pictures
 * SCOPE    Pure, on 8-bit grey pictures. It also runs on worker threads, so it imports nothing of the platform.
 */
import { fft2, hann } from "./signal.ts";

export interface Shift {
  /** In pixels. The second picture shows the first one's point x at x + dx. */
  dx: number;
  dy: number;
  /** How well the pictures match once shifted, from 0 to 1. */
  peak: number;
}

type Grey = ArrayLike<number>;

export function phaseCorrelate(a: Grey, b: Grey, w: number, h: number): Shift {
  if (!(a.length >= w * h) || !(b.length >= w * h))
    throw new RangeError("two pictures of the stated size are needed");
  const [width, height] = [powerOfTwoIn(w), powerOfTwoIn(h)];
  const before = spectrumOf(a, { w, h, width, height });
  const after = spectrumOf(b, { w, h, width, height });
  const [re, im] = [new Float64Array(width * height), new Float64Array(width * height)];
  for (let i = 0; i < re.length; i++) {
    const [aRe, aIm] = [before.re[i] ?? 0, before.im[i] ?? 0];
    const [bRe, bIm] = [after.re[i] ?? 0, after.im[i] ?? 0];
    const [crossRe, crossIm] = [bRe * aRe + bIm * aIm, bIm * aRe - bRe * aIm];
    const size = Math.hypot(crossRe, crossIm) + 1e-9;
    re[i] = crossRe / size;
    im[i] = crossIm / size;
  }
  fft2(re, im, width, height, true);

  const best = re.reduce((top, value, i) => (value > (re[top] ?? 0) ? i : top), 0);
  const [px, py] = [best % width, Math.floor(best / width)];
  const at = (x: number, y: number) =>
    re[((y + height) % height) * width + ((x + width) % width)] ?? 0;
  const peak = at(px, py);
  const dx = px + vertexOf(at(px - 1, py), peak, at(px + 1, py));
  const dy = py + vertexOf(at(px, py - 1), peak, at(px, py + 1));
  return {
    dx: dx > width / 2 ? dx - width : dx,
    dy: dy > height / 2 ? dy - height : dy,
    peak: Math.min(1, Math.max(0, peak)),
  };
}

function powerOfTwoIn(length: number): number {
  return 2 ** Math.max(0, Math.floor(Math.log2(length)));
}

/** Transforms the middle of a picture, faded out towards its edges. */
function spectrumOf(
  picture: Grey,
  { w, h, width, height }: { w: number; h: number; width: number; height: number },
): { re: Float64Array; im: Float64Array } {
  const [left, top] = [Math.floor((w - width) / 2), Math.floor((h - height) / 2)];
  const re = new Float64Array(width * height);
  let sum = 0;
  for (let i = 0; i < re.length; i++) {
    const [x, y] = [i % width, Math.floor(i / width)];
    re[i] = picture[(top + y) * w + left + x] ?? 0;
    sum += re[i] ?? 0;
  }
  const mean = sum / re.length;
  const [across, down] = [hann(width), hann(height)];
  for (let i = 0; i < re.length; i++) {
    const weight = (across[i % width] ?? 0) * (down[Math.floor(i / width)] ?? 0);
    re[i] = ((re[i] ?? 0) - mean) * weight;
  }
  const im = new Float64Array(re.length);
  fft2(re, im, width, height);
  return { re, im };
}

/** Where the parabola through a peak and its neighbours has its top, beside the peak. */
function vertexOf(left: number, centre: number, right: number): number {
  const curve = left - 2 * centre + right;
  return curve < 0 ? (0.5 * (left - right)) / curve : 0;
}

/** The mean difference from 0 to 1 that is left once the camera's own shift is undone. */
export function subjectMotion(a: Grey, b: Grey, w: number, h: number, dx = 0, dy = 0): number {
  const [sx, sy] = [Math.round(dx), Math.round(dy)];
  let [sum, count] = [0, 0];
  for (let y = Math.max(0, sy); y < Math.min(h, h + sy); y++) {
    for (let x = Math.max(0, sx); x < Math.min(w, w + sx); x++) {
      sum += Math.abs((b[y * w + x] ?? 0) - (a[(y - sy) * w + x - sx] ?? 0));
      count += 1;
    }
  }
  return count > 0 ? sum / (count * 255) : 0;
}

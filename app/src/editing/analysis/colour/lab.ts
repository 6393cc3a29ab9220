/**
 * NAME     lab: converts display colours to CIELAB and back, and measures how far apart two colours look
 * PURPOSE  Colour is measured and graded where equal distances look about equal.
 * SCOPE    Pure. The conversions fill `out` when it is given, so that pixel loops allocate nothing.
 * NOTES    Display colours are Rec. 709 with a pure power curve. White is D65.
 */
import { type Matrix3, type Vec3, inv3, scaleColumns, times3, transposed } from "./matrix.ts";

/** The exponent of BT.1886, the reference display for Rec. 709. */
export const DISPLAY_GAMMA = 2.4;

const EPS = 216 / 24_389;
const KAPPA = 24_389 / 27;

const WHITE = xyzOf(0.3127, 0.329);
const RGB_TO_XYZ = rgbToXyz();
const XYZ_TO_RGB = inv3(RGB_TO_XYZ);

/** Values above 1 are converted as they are. Negative ones count as 0. */
export function displayToLab(r: number, g: number, b: number, out: Vec3 = [0, 0, 0]): Vec3 {
  return linearToLab(toLinear(r), toLinear(g), toLinear(b), out);
}

/** Takes linear light, for callers that look the display curve up in a table. */
export function linearToLab(r: number, g: number, b: number, out: Vec3 = [0, 0, 0]): Vec3 {
  const m = RGB_TO_XYZ;
  const fx = labCurve((m[0] * r + m[1] * g + m[2] * b) / WHITE[0]);
  const fy = labCurve((m[3] * r + m[4] * g + m[5] * b) / WHITE[1]);
  const fz = labCurve((m[6] * r + m[7] * g + m[8] * b) / WHITE[2]);
  out[0] = 116 * fy - 16;
  out[1] = 500 * (fx - fy);
  out[2] = 200 * (fy - fz);
  return out;
}

/** A colour that the display cannot show is clipped, channel by channel, in linear light. */
export function labToDisplay(L: number, a: number, b: number, out: Vec3 = [0, 0, 0]): Vec3 {
  const fy = (L + 16) / 116;
  const x = inverseLabCurve(fy + a / 500) * WHITE[0];
  const y = (L > KAPPA * EPS ? fy ** 3 : L / KAPPA) * WHITE[1];
  const z = inverseLabCurve(fy - b / 200) * WHITE[2];
  const m = XYZ_TO_RGB;
  out[0] = toDisplay(clamp01(m[0] * x + m[1] * y + m[2] * z));
  out[1] = toDisplay(clamp01(m[3] * x + m[4] * y + m[5] * z));
  out[2] = toDisplay(clamp01(m[6] * x + m[7] * y + m[8] * z));
  return out;
}

export function toLinear(value: number): number {
  return Math.max(0, value) ** DISPLAY_GAMMA;
}

export function toDisplay(light: number): number {
  return light ** (1 / DISPLAY_GAMMA);
}

/** The CIEDE2000 difference: about 1 is the least that people notice side by side. */
export function deltaE2000(
  L1: number,
  a1: number,
  b1: number,
  L2: number,
  a2: number,
  b2: number,
): number {
  const meanC = (Math.hypot(a1, b1) + Math.hypot(a2, b2)) / 2;
  const stretch = 1 + 0.5 * (1 - chromaTerm(meanC));
  const C1 = Math.hypot(a1 * stretch, b1);
  const C2 = Math.hypot(a2 * stretch, b2);
  const h1 = hueOf(a1 * stretch, b1);
  const h2 = hueOf(a2 * stretch, b2);

  const dL = L2 - L1;
  const dC = C2 - C1;
  const dH = 2 * Math.sqrt(C1 * C2) * Math.sin(radians(hueStep(C1, h1, C2, h2) / 2));

  const L = (L1 + L2) / 2;
  const C = (C1 + C2) / 2;
  const h = meanHue(C1, h1, C2, h2);
  const T =
    1 -
    0.17 * Math.cos(radians(h - 30)) +
    0.24 * Math.cos(radians(2 * h)) +
    0.32 * Math.cos(radians(3 * h + 6)) -
    0.2 * Math.cos(radians(4 * h - 63));
  const sL = 1 + (0.015 * (L - 50) ** 2) / Math.sqrt(20 + (L - 50) ** 2);
  const sC = 1 + 0.045 * C;
  const sH = 1 + 0.015 * C * T;
  const turn = 30 * Math.exp(-(((h - 275) / 25) ** 2));
  const rT = -Math.sin(radians(2 * turn)) * 2 * chromaTerm(C);

  const [l, c, hue] = [dL / sL, dC / sC, dH / sH];
  return Math.sqrt(Math.max(0, l * l + c * c + hue * hue + rT * c * hue));
}

function chromaTerm(C: number): number {
  return Math.sqrt(C ** 7 / (C ** 7 + 25 ** 7));
}

/** In degrees, from 0 up to 360. A grey has the hue 0. */
export function hueOf(a: number, b: number): number {
  if (a === 0 && b === 0) return 0;
  const degrees = (Math.atan2(b, a) * 180) / Math.PI;
  return degrees < 0 ? degrees + 360 : degrees;
}

function hueStep(C1: number, h1: number, C2: number, h2: number): number {
  if (C1 === 0 || C2 === 0) return 0;
  const step = h2 - h1;
  if (step > 180) return step - 360;
  return step < -180 ? step + 360 : step;
}

function meanHue(C1: number, h1: number, C2: number, h2: number): number {
  const sum = h1 + h2;
  if (C1 === 0 || C2 === 0) return sum;
  if (Math.abs(h1 - h2) <= 180) return sum / 2;
  return (sum < 360 ? sum + 360 : sum - 360) / 2;
}

function radians(degrees: number): number {
  return (degrees * Math.PI) / 180;
}

function labCurve(t: number): number {
  return t > EPS ? Math.cbrt(t) : (KAPPA * t + 16) / 116;
}

function inverseLabCurve(f: number): number {
  const cube = f ** 3;
  return cube > EPS ? cube : (116 * f - 16) / KAPPA;
}

function clamp01(value: number): number {
  return Math.min(1, Math.max(0, value));
}

function xyzOf(x: number, y: number): Vec3 {
  return [x / y, 1, (1 - x - y) / y];
}

/** Scales the primaries so that full red, green and blue together give the white. */
function rgbToXyz(): Matrix3 {
  const [red, green, blue] = [xyzOf(0.64, 0.33), xyzOf(0.3, 0.6), xyzOf(0.15, 0.06)];
  const primaries = transposed([...red, ...green, ...blue]);
  return scaleColumns(primaries, times3(inv3(primaries), WHITE));
}

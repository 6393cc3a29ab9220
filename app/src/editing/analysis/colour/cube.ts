/**
 * NAME     cube: bakes a colour transfer into a 3D LUT, reads `.cube` files, and looks colours up in them
 * PURPOSE  A `.cube` file is how every editor takes a grade.
 * SCOPE    Pure. A file that cannot be read throws a RangeError that says why.
 * NOTES    The domain is always 0 to 1. Lookups are trilinear, as in the editors.
 */
import { linearToLab, toLinear } from "./lab.ts";
import type { Vec3 } from "./matrix.ts";
import { type ColourTransfer, moveLab } from "./transfer.ts";

export interface CubeLattice {
  /** Points per axis. */
  size: number;
  /** The colour at each point, red fastest, then green, then blue. */
  data: Float32Array;
}

export interface BakeOptions {
  size?: number | undefined;
  title?: string | undefined;
}

export const LUT_SIZE = 33;

const MAX_TITLE = 60;
const ZERO = 48;
const LINE_FEED = 10;
const NOTE =
  "# Made by Ottervale from colour statistics alone. Apply with the Custom LUT effect; Input and Output Rec. 709.";

export function bakeCube(
  model: ColourTransfer,
  { size, title }: BakeOptions = {},
): { text: string; lut: CubeLattice } {
  const lut = bakeLattice(model, size);
  return { text: cubeText(lut, title), lut };
}

export function bakeLattice(model: ColourTransfer, points?: number): CubeLattice {
  const size = Math.min(65, Math.max(2, Math.round(points || LUT_SIZE)));
  const light = Array.from({ length: size }, (_, i) => toLinear(i / (size - 1)));
  const data = new Float32Array(size ** 3 * 3);
  const colour: Vec3 = [0, 0, 0];
  let at = 0;
  for (const blue of light)
    for (const green of light)
      for (const red of light) {
        moveLab(model, linearToLab(red, green, blue, colour));
        data[at++] = colour[0];
        data[at++] = colour[1];
        data[at++] = colour[2];
      }
  return { size, data };
}

/** Takes a baked lattice, whose values lie between 0 and 1. `note`: a comment below the title. */
export function cubeText({ size, data }: CubeLattice, title?: string, note = NOTE): string {
  const name = (title || "Ottervale reference look").replaceAll(/["\r\n]/g, "").slice(0, MAX_TITLE);
  const header = [
    `TITLE "${name}"`,
    note,
    `LUT_3D_SIZE ${size}`,
    "DOMAIN_MIN 0.0 0.0 0.0",
    "DOMAIN_MAX 1.0 1.0 1.0",
  ];
  return `${header.join("\n")}\n${tableText(data)}`;
}

/** Writes the digits itself: formatting 100,000 numbers one by one would stall the main loop. */
function tableText(data: Float32Array): string {
  const width = "0.000000 ".length;
  const text = Buffer.alloc(data.length * width, "0.000000 ");
  for (const [i, value] of data.entries()) {
    const start = i * width;
    let digits = Math.round(value * 1e6);
    for (let at = start + width - 2; digits > 0; at--) {
      if (at === start + 1) at--; // the decimal point
      text[at] = ZERO + (digits % 10);
      digits = Math.floor(digits / 10);
    }
    if (i % 3 === 2) text[start + width - 1] = LINE_FEED;
  }
  return text.toString("latin1");
}

/** Values beyond 0 to 1 are looked up at the edge. */
export function sampleCube(
  { size, data }: CubeLattice,
  r: number,
  g: number,
  b: number,
  out: Vec3 = [0, 0, 0],
): Vec3 {
  const last = size - 1;
  const x = Math.min(1, Math.max(0, r)) * last;
  const y = Math.min(1, Math.max(0, g)) * last;
  const z = Math.min(1, Math.max(0, b)) * last;
  const i = Math.min(size - 2, Math.floor(x));
  const j = Math.min(size - 2, Math.floor(y));
  const k = Math.min(size - 2, Math.floor(z));
  const [fx, fy, fz] = [x - i, y - j, z - k];
  const corner = ((k * size + j) * size + i) * 3;
  const green = size * 3;
  const blue = size * green;
  for (const channel of CHANNELS) {
    const at = corner + channel;
    const near = mix(alongRed(data, at, fx), alongRed(data, at + green, fx), fy);
    const far = mix(alongRed(data, at + blue, fx), alongRed(data, at + blue + green, fx), fy);
    out[channel] = mix(near, far, fz);
  }
  return out;
}

export function parseCubeLattice(text: string): CubeLattice {
  let size = 0;
  const values: number[] = [];
  for (const raw of text.split("\n")) {
    const line = raw.trim();
    if (!line || line.startsWith("#")) continue;
    if (/^[A-Z_]/.test(line)) {
      if (values.length > 0) throw new RangeError("a keyword after the table");
      if (line.startsWith("LUT_1D_SIZE"))
        throw new RangeError("a 1D LUT is not a colour transform here");
      if (line.startsWith("LUT_3D_SIZE")) size = Number(/^\S+\s+(\d+)(?!\S)/.exec(line)?.[1]);
      continue;
    }
    const row = line.split(/\s+/).map(Number);
    if (row.length !== 3 || !row.every(Number.isFinite))
      throw new RangeError("a row is not three numbers");
    values.push(...row);
  }
  if (!(size >= 2 && size <= 256)) throw new RangeError("no LUT_3D_SIZE");
  if (values.length !== size ** 3 * 3)
    throw new RangeError(`expected ${size ** 3} rows, found ${values.length / 3}`);
  return { size, data: Float32Array.from(values) };
}

const CHANNELS = [0, 1, 2] as const;

function alongRed(data: Float32Array, at: number, share: number): number {
  return mix(data[at] ?? 0, data[at + 3] ?? 0, share);
}

function mix(lower: number, upper: number, share: number): number {
  return lower * (1 - share) + upper * share;
}

/**
 * NAME     cube: reads a colour table from a `.cube` file, and looks colours up in it
 * SCOPE    parseCube, sampleCube, gpuCube
 * NOTES    Pure. Looks up between the points as the macOS exporter does: by tetrahedra, not trilinearly.
 */
import { clamp } from "#page/lib/common/geometry.ts";

export interface Lattice {
  /** Points along each axis. */
  size: number;
  /** The colour at each point, red fastest, then green, then blue. */
  rgb: Float32Array;
}

type Rgb = [r: number, g: number, b: number];

const MIN_SIZE = 2;
const MAX_SIZE = 256;
const MAX_GPU_SIZE = 64;
const NUMBER = /^[-+.\deE]+$/;

/** Throws an error with one word for the fault: "size", "1D", "domain", "row" or "count". */
export function parseCube(text: string): Lattice {
  const values: number[] = [];
  let size = 0;
  for (const raw of text.split(/[\r\n]+/)) {
    const line = raw.trim();
    if (!line || line.startsWith("#")) continue;
    const tokens = line.split(/[ \t]+/);
    const [keyword = "", ...rest] = tokens;
    switch (keyword) {
      case "TITLE":
        break;
      case "LUT_3D_SIZE":
        size = sizeOf(rest);
        break;
      case "LUT_1D_SIZE":
        throw new Error("1D");
      case "DOMAIN_MIN":
        mustBeDomain(rest, 0);
        break;
      case "DOMAIN_MAX":
        mustBeDomain(rest, 1);
        break;
      default: {
        const row = tokens.map(numberOf);
        if (row.length !== 3 || !row.every(Number.isFinite)) throw new Error("row");
        values.push(...row);
      }
    }
  }
  if (size === 0 || values.length !== 3 * size ** 3) throw new Error("count");
  return { size, rgb: Float32Array.from(values) };
}

const numberOf = (token: string): number => (NUMBER.test(token) ? Number(token) : NaN);

function sizeOf(tokens: readonly string[]): number {
  const size = numberOf(tokens[0] ?? "");
  const isSize = Number.isInteger(size) && size >= MIN_SIZE && size <= MAX_SIZE;
  if (tokens.length !== 1 || !isSize) throw new Error("size");
  return size;
}

function mustBeDomain(tokens: readonly string[], edge: number): void {
  const given = tokens.map(numberOf).filter(Number.isFinite);
  if (given.length !== 3 || given.some((value) => value !== edge)) throw new Error("domain");
}

/** Colours beyond 0 to 1 are looked up at the edge. */
export function sampleCube({ size, rgb }: Lattice, r: number, g: number, b: number): Rgb {
  const last = size - 1;
  let corner = 0;
  const axes = [r, g, b].map((value, axis) => {
    const at = clamp(value, 0, 1) * last;
    const cell = Math.min(Math.floor(at), last - 1);
    const step = 3 * size ** axis;
    corner += cell * step;
    return { share: at - cell, step };
  });
  // From the cell's first corner to its last, along the axes in the order of their shares.
  axes.sort((one, other) => other.share - one.share);
  const colour: Rgb = [0, 0, 0];
  let before = 1;
  for (const { share, step } of [...axes, { share: 0, step: 0 }]) {
    const weight = before - share;
    for (const channel of [0, 1, 2] as const) colour[channel] += rgb[corner + channel]! * weight;
    corner += step;
    before = share;
  }
  return colour;
}

/** Returns a lattice that a graphics card takes: the same one, or a smaller one. */
export function gpuCube(lattice: Lattice): Lattice {
  if (lattice.size <= MAX_GPU_SIZE) return lattice;
  const size = MAX_GPU_SIZE;
  const rgb = new Float32Array(3 * size ** 3);
  const share = (index: number) => index / (size - 1);
  let at = 0;
  for (let blue = 0; blue < size; blue++)
    for (let green = 0; green < size; green++)
      for (let red = 0; red < size; red++, at += 3)
        rgb.set(sampleCube(lattice, share(red), share(green), share(blue)), at);
  return { size, rgb };
}

/**
 * NAME     blocks: edges, colours and thresholds of small pictures
 * SCOPE    Pure
 */
export type Rgb = readonly [red: number, green: number, blue: number];

export interface Picture {
  width: number;
  height: number;
  /** 8 bits each, top row first. */
  data: Uint8Array;
  /** 4 with opacity. */
  channels?: number;
}

export interface CommonColour {
  c: Rgb;
  /** Share of all colours given. */
  share: number;
}

/** A step in brightness that only letters and hard lines have, on 0 to 255. */
export const EDGE = 48;
/** Ignored on each side of a row. */
const MARGIN = 0.05;
/** Two colours that are nearer count as one: the edges of letters are blended. */
export const SAME_COLOUR = 40;

export function lumaOf({ width, height, data, channels }: Picture): {
  Y: Float32Array;
  channels: 3 | 4;
} {
  const step = channels === 4 || data.length === width * height * 4 ? 4 : 3;
  const Y = new Float32Array(width * height);
  for (let i = 0, at = 0; i < Y.length; i++, at += step)
    Y[i] = 0.2126 * (data[at] ?? 0) + 0.7152 * (data[at + 1] ?? 0) + 0.0722 * (data[at + 2] ?? 0);
  return { Y, channels: step };
}

/** Marks the pixels that differ from their left or upper neighbour. */
export function edgesOf(Y: Float32Array, w: number, h: number): Uint8Array {
  const edges = new Uint8Array(w * h);
  for (let y = 1; y < h; y++) {
    for (let x = 1; x < w; x++) {
      const i = y * w + x;
      const own = Y[i] ?? 0;
      const left = Math.abs(own - (Y[i - 1] ?? 0));
      const above = Math.abs(own - (Y[i - w] ?? 0));
      edges[i] = left >= EDGE || above >= EDGE ? 1 : 0;
    }
  }
  return edges;
}

/** Returns each row's share of edge pixels. */
export function rowDensity(E: Uint8Array, w: number, h: number): Float64Array {
  const [from, to] = [Math.floor(MARGIN * w), Math.ceil((1 - MARGIN) * w)];
  return Float64Array.from({ length: h }, (_, y) => {
    let count = 0;
    for (let x = from; x < to; x++) count += E[y * w + x] ?? 0;
    return count / Math.max(1, to - from);
  });
}

/** Returns the threshold that best parts the values into two classes. The lower one includes it. */
export function otsu(values: ArrayLike<number>): number {
  const bins = new Float64Array(256);
  let total = 0;
  for (let i = 0; i < values.length; i++) {
    const bin = toByte(values[i] ?? 0);
    bins[bin] = (bins[bin] ?? 0) + 1;
    total += bin;
  }
  let [best, threshold] = [0, 128];
  let [low, lowTotal] = [0, 0];
  for (const [t, count] of bins.entries()) {
    low += count;
    lowTotal += t * count;
    const high = values.length - low;
    if (low === 0) continue;
    if (high === 0) break;
    const between = low * high * (lowTotal / low - (total - lowTotal) / high) ** 2;
    if (between > best) [best, threshold] = [between, t];
  }
  return threshold;
}

/** Returns the most common colours first. */
export function coloursOf(px: readonly Rgb[]): CommonColour[] {
  const bins = new Map<number, Group>();
  for (const colour of px) {
    const [r, g, b] = colour.map((value) => Math.min(31, Math.max(0, Math.floor(value / 8))));
    const key = ((r ?? 0) << 10) | ((g ?? 0) << 5) | (b ?? 0);
    const bin = bins.get(key) ?? { sum: [0, 0, 0], count: 0 };
    bins.set(key, joined(bin, { sum: colour, count: 1 }));
  }
  const groups: Group[] = [];
  for (const bin of [...bins.values()].sort(byCount)) {
    const near = groups.findIndex((group) => distance(meanOf(group), meanOf(bin)) < SAME_COLOUR);
    const group = groups[near];
    if (group) groups[near] = joined(group, bin);
    else groups.push(bin);
  }
  return groups
    .sort(byCount)
    .map((group) => ({ c: meanOf(group), share: group.count / Math.max(1, px.length) }));
}

interface Group {
  sum: Rgb;
  count: number;
}

const byCount = (a: Group, b: Group) => b.count - a.count;
const meanOf = ({ sum: [r, g, b], count }: Group): Rgb => [r / count, g / count, b / count];
const joined = (a: Group, b: Group): Group => ({
  sum: [a.sum[0] + b.sum[0], a.sum[1] + b.sum[1], a.sum[2] + b.sum[2]],
  count: a.count + b.count,
});

export function distance(a: Rgb, b: Rgb): number {
  return Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
}

/** Returns 0 for grey, up to 1. */
export function satOf(c: Rgb): number {
  const most = Math.max(...c);
  return most > 0 ? (most - Math.min(...c)) / most : 0;
}

/** Writes a colour as #RRGGBB, or as #RRGGBBAA with an opacity. */
export function hexOf(c: Rgb, alpha?: number): string {
  const values = alpha === undefined ? c : [...c, alpha];
  return `#${values
    .map((value) => toByte(value).toString(16).padStart(2, "0"))
    .join("")
    .toUpperCase()}`;
}

function toByte(value: number): number {
  return Math.min(255, Math.max(0, Math.round(value)));
}

/**
 * NAME     oklch: colours by perceptual lightness, chroma and hue
 * PURPOSE  One step of lightness looks the same in every skin colour.
 * SCOPE    hexToOklch, oklchToHex; colours are "#RRGGBB"
 */

export interface Oklch {
  /** Lightness, 0 to 1. */
  l: number;
  /** Chroma: 0 is grey. */
  c: number;
  /** Hue in degrees, 0 to 360. */
  h: number;
}
type Triple = [number, number, number];

export function hexToOklch(hex: string): Oklch {
  const n = Number.parseInt(hex.slice(1), 16);
  const [r, g, b] = [linear((n >> 16) & 255), linear((n >> 8) & 255), linear(n & 255)];
  const long = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b);
  const medium = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b);
  const short = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b);
  const a = 1.9779984951 * long - 2.428592205 * medium + 0.4505937099 * short;
  const b2 = 0.0259040371 * long + 0.7827717662 * medium - 0.808675766 * short;
  return {
    l: 0.2104542553 * long + 0.793617785 * medium - 0.0040720468 * short,
    c: Math.hypot(a, b2),
    h: ((Math.atan2(b2, a) * 180) / Math.PI + 360) % 360,
  };
}

/** A colour that the screen cannot show loses chroma, never lightness, and keeps its hue. */
export function oklchToHex({ l, c, h }: Oklch): string {
  let rgb = oklchToSrgb(l, c, h);
  if (!inGamut(rgb)) {
    let [shown, tooMuch] = [0, c];
    for (let i = 0; i < 30; i++) {
      const middle = (shown + tooMuch) / 2;
      if (inGamut(oklchToSrgb(l, middle, h))) shown = middle;
      else tooMuch = middle;
    }
    rgb = oklchToSrgb(l, shown, h);
  }
  const digits = rgb.map((channel) => {
    const byte = Math.floor(Math.min(1, Math.max(0, channel)) * 255 + 0.5);
    return byte.toString(16).padStart(2, "0");
  });
  return `#${digits.join("").toUpperCase()}`;
}

function oklchToSrgb(l: number, c: number, h: number): Triple {
  const angle = (h * Math.PI) / 180;
  const [a, b] = [c * Math.cos(angle), c * Math.sin(angle)];
  const long = (l + 0.3963377774 * a + 0.2158037573 * b) ** 3;
  const medium = (l - 0.1055613458 * a - 0.0638541728 * b) ** 3;
  const short = (l - 0.0894841775 * a - 1.291485548 * b) ** 3;
  return [
    gamma(4.0767416621 * long - 3.3077115913 * medium + 0.2309699292 * short),
    gamma(-1.2684380046 * long + 2.6097574011 * medium - 0.3413193965 * short),
    gamma(-0.0041960863 * long - 0.7034186147 * medium + 1.707614701 * short),
  ];
}

function linear(byte: number): number {
  const c = byte / 255;
  return c <= 0.04045 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4;
}

function gamma(c: number): number {
  return c <= 0.0031308 ? 12.92 * c : 1.055 * c ** (1 / 2.4) - 0.055;
}

function inGamut(rgb: Triple): boolean {
  return rgb.every((channel) => channel >= -1e-7 && channel <= 1 + 1e-7);
}

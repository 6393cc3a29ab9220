/**
 * NAME     half-float: numbers in 16 bits, as a graphics card's textures hold them
 */
const HIDDEN_BIT = 0x80_0000;
const INFINITE = 0x7c00;

const single = new Float32Array(1);
const bits = new Uint32Array(single.buffer);

/** A tie is rounded away from zero. */
export function toHalf(value: number): number {
  single[0] = value;
  const [word = 0] = bits;
  const sign = (word >>> 16) & 0x8000;
  const exponent = ((word >>> 23) & 0xff) - 127 + 15;
  const fraction = word & (HIDDEN_BIT - 1);
  if (exponent >= 31) return sign | INFINITE;
  if (exponent < -10) return sign;
  if (exponent <= 0) {
    return sign | ((((fraction | HIDDEN_BIT) >> (1 - exponent)) + 0x1000) >> 13);
  }
  return sign | (((exponent << 10) | (fraction >> 13)) + ((fraction >> 12) & 1));
}

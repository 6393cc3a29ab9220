/**
 * NAME     normals: normally distributed random numbers that repeat for the same seed
 */
const ZERO_SEED = 2_654_435_769;

/** Returns a function that gives the next number. */
export function normals(seed: number): () => number {
  let state = seed >>> 0 || ZERO_SEED;
  let kept: number | null = null;
  /** Above 0 and below 1. */
  const uniform = () => {
    state ^= state << 13;
    state ^= state >>> 17;
    state ^= state << 5;
    state >>>= 0;
    return (state + 0.5) / 2 ** 32;
  };
  return () => {
    if (kept !== null) {
      const number = kept;
      kept = null;
      return number;
    }
    const length = Math.sqrt(-2 * Math.log(uniform()));
    const angle = 2 * Math.PI * uniform();
    kept = length * Math.sin(angle);
    return length * Math.cos(angle);
  };
}

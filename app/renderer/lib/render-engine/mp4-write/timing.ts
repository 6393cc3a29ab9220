/**
 * NAME     timing: finds decode times for samples that are shown in another order
 * PURPOSE  An encoder that reorders pictures gives only the time at which each is shown.
 */

/** In the track's units, one entry for each sample in decode order. */
export interface Timing {
  decodeDurations: number[];
  /** From each sample's decode time to its presentation time. Never negative. */
  offsets: number[];
  /** Where the first picture stands in the media. */
  shift: number;
  isReordered: boolean;
}

export function timing(presented: readonly number[], lastDuration: number): Timing {
  const sorted = presented.toSorted((a, b) => a - b);
  const shift = sorted.reduce(
    (most, time, at) => Math.max(most, time - (presented[at] ?? time)),
    0,
  );
  const decode = sorted.map((time) => time - shift);
  const offsets = presented.map((time, at) => time - (decode[at] ?? time));
  return {
    decodeDurations: decode.map((time, at) => {
      const next = decode[at + 1];
      return next === undefined ? lastDuration : next - time;
    }),
    offsets,
    shift,
    isReordered: shift !== 0 || offsets.some((offset) => offset !== offsets[0]),
  };
}

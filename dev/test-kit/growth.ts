/**
 * NAME     growth: how the work grows with the length of the input
 * PURPOSE  Finds work that grows with the square of a hostile input, on a busy machine too.
 * SCOPE    Exports growth.
 */
import { cpuMs } from "#dev/bench/measured.ts";

const TRIES = 3;

/**
 * Returns how many times more processor time ten times the length takes: about 10 if the time is in proportion,
 * about 100 if it grows with the square. Choose a length that costs some milliseconds; below that, memory decides.
 */
export function growth(length: number, run: (length: number) => unknown): number {
  const cost = (of: number) => {
    const tries = Array.from({ length: TRIES }, () => {
      const since = cpuMs();
      run(of);
      return cpuMs() - since;
    });
    return Math.min(...tries);
  };
  return cost(length * 10) / Math.max(cost(length), 1);
}

/**
 * NAME     measured: a benchmark that reports its own figure
 * PURPOSE  Measures what the runner's processor time cannot: a latency, a part of a call, or another process.
 * SCOPE    Exports measured (used like `bench`), cpuMs and longestStall; measurementOf is for the runner.
 */
import { bench } from "vitest";

type Measure = () => Promise<number>;

const LOOK_MS = 5;
const MEASURE = Symbol.for("ottervale.bench.measure");

/** `measure` resolves to milliseconds. It is called once to warm up, then once per round. */
export function measured(name: string, measure: Measure): void {
  const run = async () => {
    await measure();
  };
  bench(name, Object.assign(run, { [MEASURE]: measure }), { iterations: 1, warmupIterations: 0 });
}

export function measurementOf(run: Function & { [MEASURE]?: Measure }): Measure | undefined {
  return run[MEASURE];
}

/** Returns the processor time that this process has used, on all its threads. */
export function cpuMs(): number {
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
}

/** Returns the longest time in milliseconds for which `work` held up this thread. */
export async function longestStall(work: () => Promise<unknown>): Promise<number> {
  let longest = 0;
  let last = performance.now();
  const look = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last - LOOK_MS);
    last = now;
  };
  const watch = setInterval(look, LOOK_MS);
  await work();
  clearInterval(watch);
  look();
  return longest;
}

/**
 * NAME     measured: a benchmark that reports its own figure
 * PURPOSE  Measures what the runner's processor time cannot: a latency, a part of a call, or another process.
 * SCOPE    Exports measured (used like `bench`) and cpuMs; measurementOf is for the runner.
 */
import { bench } from "vitest";

type Measure = () => Promise<number>;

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

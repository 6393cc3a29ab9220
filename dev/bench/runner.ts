/**
 * NAME     runner: runs the benchmarks of a group in turns, and counts processor time
 * PURPOSE  On a busy machine, wall time and running one side after the other make ratios swing.
 * SCOPE    vitest's runner under `npm run bench`. Appends one JSON line per group to the file in OTTERVALE_BENCH_ROWS.
 * NOTES    Processor time covers all threads of this process, but no other process. Use `measured` for anything else.
 *          A benchmark with `setup` or `teardown` takes turns too, but is run by tinybench, in wall time.
 */
import { appendFileSync } from "node:fs";
import { BenchmarkRunner, type RunnerTestSuite, TestRunner } from "vitest";
import { cpuMs, measurementOf } from "./measured.ts";

type Benchmark = Parameters<typeof TestRunner.getBenchFn>[0];
type Tinybench = Awaited<ReturnType<BenchmarkRunner["importTinybench"]>>;

const ROUNDS = 5;
/** Some systems count processor time in steps of 10 ms. */
const TURN_CPU_MS = 80;
/** The first turn, which does not count. The engine needs several long calls before it has compiled what they run. */
const WARM_UP_CPU_MS = 600;
/** With fewer long calls, some turns would hold a garbage collection and others none. */
const TURN_CALLS = 4;
/** Ends the turn of a benchmark that mostly waits. */
const TURN_WALL_MS = 1_000;
/** Calls are batched so that reading the clocks does not show in the result. */
const BATCH_MS = 1;

export default class TurnTakingRunner extends BenchmarkRunner {
  override async runSuite(suite: RunnerTestSuite): Promise<void> {
    const tasks = suite.tasks.filter(({ mode }) => mode === "run" || mode === "queued");
    const benchmarks = tasks.filter((task): task is Benchmark => task.type === "test");
    const tinybench = await this.importTinybench();
    const sides = benchmarks.map((task) => ({
      task,
      turn: hasHooks(task) ? wallTurnOf(task, tinybench) : turnOf(task),
      samples: [] as number[],
    }));
    for (const { turn } of sides) await turn(); // warm-up
    for (let round = 0; round < ROUNDS; round++)
      for (const side of round % 2 ? sides.toReversed() : sides)
        side.samples.push(await side.turn());
    if (sides.length > 0) {
      const rows = sides.map(({ task, samples }) => ({
        name: hasHooks(task) ? `${task.name} (wall time)` : task.name,
        samples,
      }));
      const group = {
        file: suite.file.filepath,
        name: suite === suite.file ? "" : suite.name,
        rows,
      };
      appendFileSync(process.env["OTTERVALE_BENCH_ROWS"] ?? "", `${JSON.stringify(group)}\n`);
    }
    for (const task of tasks) if (task.type === "suite") await this.runSuite(task);
  }
}

/** Returns a function that takes one turn, and resolves to the milliseconds that one call took. */
function turnOf(task: Benchmark): () => Promise<number> {
  const call: () => unknown = TestRunner.getBenchFn(task).bind(Object.create(null));
  const measure = measurementOf(TestRunner.getBenchFn(task));
  if (measure) return measure;
  let batch = 1;
  let wantedCpu = WARM_UP_CPU_MS;

  return async () => {
    const [cpuBefore, wallBefore] = [cpuMs(), performance.now()];
    let calls = 0;
    let cpu = 0;
    while (
      (cpu < wantedCpu || calls < TURN_CALLS) &&
      performance.now() - wallBefore < TURN_WALL_MS
    ) {
      const batchBegan = performance.now();
      for (let i = 0; i < batch; i++) {
        const result = call();
        if (result instanceof Promise) await result;
      }
      calls += batch;
      if (performance.now() - batchBegan < BATCH_MS) batch *= 2;
      cpu = cpuMs() - cpuBefore;
    }
    wantedCpu = TURN_CPU_MS;
    return cpu / calls;
  };
}

function hasHooks(task: Benchmark): boolean {
  const { setup, teardown } = TestRunner.getBenchOptions(task);
  return Boolean(setup ?? teardown);
}

/** Spreads the benchmark's iterations over the rounds. */
function wallTurnOf(task: Benchmark, { Bench, Task }: Tinybench): () => Promise<number> {
  const { iterations = 10, ...options } = TestRunner.getBenchOptions(task);
  return async () => {
    const bench = new Bench({ ...options, time: 0, iterations: Math.ceil(iterations / ROUNDS) });
    const { result } = await new Task(bench, task.name, TestRunner.getBenchFn(task)).run();
    if (!result || result.error) throw result?.error;
    return result.mean;
  };
}

/**
 * NAME     measuring: measures clips, pictures, songs and LUTs on a thread of their own
 * PURPOSE  Moxel keeps moving while an hour of sound is searched for its beats.
 * SCOPE    measure. Each call has its own thread, which ends with it.
 */
import { Worker } from "node:worker_threads";
import type { Answer, Measures } from "./worker.ts";

type Name = keyof Measures;
type Input<N extends Name> = Parameters<Measures[N]>[0];
type Value<N extends Name> = Awaited<ReturnType<Measures[N]>>;

export interface MeasureOptions {
  /** Ends the system's tool that is at work. */
  signal?: AbortSignal | undefined;
  /** The thread's program. Only tests have another. */
  thread?: URL | string;
}

export async function measure<N extends Name>(
  name: N,
  input: Input<N>,
  { signal, thread }: MeasureOptions = {},
): Promise<Value<N>> {
  signal?.throwIfAborted();
  const program = thread ?? new URL("./worker.ts", import.meta.url);
  const worker = new Worker(program, { workerData: { name, input } });
  const stop = () => worker.postMessage("stop");
  signal?.addEventListener("abort", stop);
  const answered = new Promise<Value<N>>((resolve, reject) => {
    worker.once("message", (answer: Answer<Value<N>>) => {
      if ("value" in answer) resolve(answer.value);
      else reject(new Error(answer.error));
    });
    worker.once("error", reject);
    worker.once("exit", () => reject(new Error("the measurement was ended")));
  });
  return await answered.finally(() => signal?.removeEventListener("abort", stop));
}

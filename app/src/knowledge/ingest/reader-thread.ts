/**
 * NAME     reader-thread: reads office documents outside the main thread
 * PURPOSE  A large or hostile document may take seconds to read, and Moxel must keep moving.
 * SCOPE    readInThread, for extract.ts. The entry point of the thread is reader-worker.ts.
 * NOTES    The thread starts with the first document, and ends when it has been idle for a while.
 */
import { Worker } from "node:worker_threads";
import { deferred, type Deferred } from "#main/shared/async.ts";
import { systemClock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import { type ExtractResult, FAILED } from "./plain-text.ts";

const log = createLog("knowledge");
const DOCUMENT_MS = 30_000;
const IDLE_MS = 10_000;
const MAX_MEMORY_MB = 1024;

interface Thread {
  worker: Worker;
  isReady: boolean;
  waiting: Deferred<ExtractResult | null> | null;
}

let thread: Thread | null = null;
let queue: Promise<unknown> = Promise.resolve();
let cancelIdle = (): void => {};

/** Resolves to null if this run has no such thread. Documents are read one after another. */
export function readInThread(path: string): Promise<ExtractResult | null> {
  const result = queue.then(() => read(path));
  queue = result.catch(() => null); // a thread that could not start must not fail every later document
  return result;
}

async function read(path: string): Promise<ExtractResult | null> {
  cancelIdle();
  const current = (thread ??= start());
  const waiting = (current.waiting = deferred<ExtractResult | null>());
  const cancelTimeout = systemClock.after(DOCUMENT_MS, () => end(current, "took too long"));
  current.worker.ref(); // a program that only reads documents must not end before the result
  current.worker.postMessage(path);
  const result = await waiting.promise;
  current.worker.unref();
  cancelTimeout();
  current.waiting = null;
  cancelIdle = systemClock.after(IDLE_MS, () => end(current));
  return result;
}

function start(): Thread {
  const worker = new Worker(new URL("./reader-worker.ts", import.meta.url), {
    resourceLimits: { maxOldGenerationSizeMb: MAX_MEMORY_MB },
  });
  const started: Thread = { worker, isReady: false, waiting: null };
  worker.on("message", (result: ExtractResult | "ready") => {
    if (result === "ready") started.isReady = true;
    else started.waiting?.resolve(result);
  });
  worker.on("error", ({ message }) => end(started, message));
  return started;
}

/** A document that ends the thread counts as unreadable. Without a thread, the caller reads it itself. */
function end(ended: Thread, why?: string): void {
  if (why && ended.isReady) log.warn("a document ended its reader:", why);
  if (thread === ended) thread = null;
  ended.waiting?.resolve(ended.isReady ? FAILED : null);
  void ended.worker.terminate();
}

/**
 * NAME     background-work: what reads clips on other threads, until the app quits
 * PURPOSE  No temporary folder and no tool of the system outlives the app.
 * NOTES    What a quit cuts off never settles. Taken for a failure, it would be saved, and missing from the film.
 */
import { type StoryRead, type StoryReadOptions, startStoryRead } from "./clip-read/index.ts";
import { measure } from "./measuring/index.ts";

export interface BackgroundWork {
  /** Aborts with the given signal, and when the app quits. */
  until: (signal?: AbortSignal) => AbortSignal;
  /** Settles as the given work does, unless the app quits first. */
  unlessQuit: <Value>(work: Promise<Value>) => Promise<Value>;
  measure: typeof measure;
  read: (options: StoryReadOptions) => StoryRead;
  /** Resolves once everything has ended. */
  stopAll: () => Promise<void>;
}

export function createBackgroundWork(): BackgroundWork {
  const quit = new AbortController();
  const running = new Set<Promise<unknown>>();
  const reads = new Set<StoryRead>();
  const until = (signal?: AbortSignal) =>
    signal ? AbortSignal.any([signal, quit.signal]) : quit.signal;
  const unlessQuit = <Value>(work: Promise<Value>) =>
    new Promise<Value>((resolve, reject) => {
      const settle = (end: () => void) => quit.signal.aborted || end();
      work.then(
        (value) => settle(() => resolve(value)),
        (error: unknown) => settle(() => reject(error)),
      );
    });
  return {
    until,
    unlessQuit,
    measure(name, input, options = {}) {
      const work = measure(name, input, { ...options, signal: until(options.signal) });
      const ended: Promise<unknown> = work.then(
        () => running.delete(ended),
        () => running.delete(ended),
      );
      running.add(ended);
      return unlessQuit(work);
    },
    read(options) {
      const read = startStoryRead(options);
      reads.add(read);
      void read.done.then(() => reads.delete(read));
      return { ...read, done: unlessQuit(read.done) };
    },
    async stopAll() {
      quit.abort();
      for (const read of reads) read.kill();
      await Promise.all([...running, ...[...reads].map(({ done }) => done)]);
    },
  };
}

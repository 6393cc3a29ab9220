/**
 * NAME     background-work: what reads clips on other threads, until the app quits
 * PURPOSE  No temporary folder and no tool of the system outlives the app.
 */
import { type StoryRead, type StoryReadOptions, startStoryRead } from "./clip-read/index.ts";
import { measure } from "./measuring/index.ts";

export interface BackgroundWork {
  /** Aborts with the given signal, and when the app quits. */
  until: (signal?: AbortSignal) => AbortSignal;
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
  return {
    until,
    measure(name, input, options = {}) {
      const work = measure(name, input, { ...options, signal: until(options.signal) });
      const ended: Promise<unknown> = work.then(
        () => running.delete(ended),
        () => running.delete(ended),
      );
      running.add(ended);
      return work;
    },
    read(options) {
      const read = startStoryRead(options);
      reads.add(read);
      void read.done.then(() => reads.delete(read));
      return read;
    },
    async stopAll() {
      quit.abort();
      for (const read of reads) read.kill();
      await Promise.all([...running, ...[...reads].map(({ done }) => done)]);
    },
  };
}

/**
 * NAME     clip-read: reads the picture and the sound of a story's clips on a thread of its own
 * PURPOSE  The main thread only relays progress. Whatever ends the read, at most the clip at hand is lost.
 * SCOPE    startStoryRead. Carrying on is a new read of the same story: finished clips are skipped.
 * NOTES    A folder is read by one thread at a time.
 */
import { mkdirSync, rmSync } from "node:fs";
import { isAbsolute, join } from "node:path";
import { Worker } from "node:worker_threads";
import { deferred } from "#main/shared/async.ts";
import { systemClock } from "#main/shared/clock.ts";
import { attempt, errorMessage } from "#main/shared/errors.ts";
import { namesIn } from "#main/shared/files.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { createProgress } from "../progress.ts";
import {
  PAUSE,
  type ReaderClip,
  type ReadEnd,
  type ReadProgress,
  RUN,
  type StartData,
  STOP,
  type StoryReadMessage,
  temporaryFolder,
} from "./messages.ts";

export { analyseSampled, type ClipAnalysis } from "./analyse-clip.ts";
export { type ReaderClip, readerClips, type ReadProgress } from "./messages.ts";
export { cachePath, fileKey, loadCached, type StoryReadRecord } from "./read-records.ts";

export interface StoryReadOptions {
  /** The story's own folder. It must exist. */
  storyDir: string;
  clips: readonly ReaderClip[];
  /** The path of a module whose `analyseClip` replaces the built-in reader. */
  analyser?: string | null;
  /** Only tests have another. */
  volumesRoot?: string;
  powerMonitor?: PowerEvents | null;
  /** `eta_s` is null until a clip has been timed. */
  onProgress?: (progress: ReadProgress & { eta_s: number | null }) => void;
  /** The thread's program. Only tests have another. */
  thread?: URL | string;
}

interface PowerEvents {
  on(event: "suspend", listener: () => void): unknown;
  removeListener(event: "suspend", listener: () => void): unknown;
}

export type StoryReadResult =
  | ReadEnd
  | { state: "interrupted" | "killed" }
  | { state: "failed"; why: string };

export interface StoryRead {
  /** Resolves once the thread has ended and nothing of it is left. Never rejects. */
  done: Promise<StoryReadResult>;
  threadId: number;
  /** The clip at hand is finished first. */
  pause(): void;
  resume(): void;
  stop(): void;
  kill(): void;
}

const MAX_REASON = 120;
/** How long a thread has to end its tool and to clear up before it is ended. */
const GRACE_MS = 2000;

export function startStoryRead(options: StoryReadOptions): StoryRead {
  const { storyDir, clips, analyser = null, volumesRoot, powerMonitor, onProgress } = options;
  checkOptions(options);
  const temporary = temporaryFolder(storyDir);
  clearFolder(temporary);
  mkdirSync(temporary, { recursive: true, mode: 0o700 });

  const control = new SharedArrayBuffer(4);
  const flag = new Int32Array(control);
  const steer = (command: number) => {
    Atomics.store(flag, 0, command);
    Atomics.notify(flag, 0);
  };
  const workerData: StartData = {
    storyRead: true,
    storyDir,
    clips: JSON.parse(JSON.stringify(clips)),
    analyser,
    volumesRoot,
    control,
  };
  const thread = options.thread ?? new URL("./worker.ts", import.meta.url);
  const worker = new Worker(thread, { workerData });

  const ended = deferred<StoryReadResult>();
  let result: StoryReadResult | null = null;
  const close = (state: "interrupted" | "killed") => {
    result ??= { state };
    steer(STOP);
    const cancel = systemClock.after(GRACE_MS, () => void worker.terminate());
    worker.once("exit", cancel);
  };
  const sleep = () => close("interrupted");
  powerMonitor?.on("suspend", sleep);

  const timing = createProgress({ total: clips.length });
  timing.start();
  worker.on("message", (message: StoryReadMessage) => {
    if (result !== null) return; // the read is closed, whatever was still on its way
    if (message.type === "end") {
      result = message;
      void worker.terminate();
      return;
    }
    // A clip that failed sent no message.
    while (timing.snapshot().done < message.done - 1) timing.finish(true);
    timing.finish(message.cached);
    timing.start();
    onProgress?.({ ...message, eta_s: timing.snapshot().eta_s });
  });
  worker.on("error", (error) => {
    result ??= { state: "failed", why: cutText(errorMessage(error), MAX_REASON) };
  });
  worker.on("exit", () => {
    powerMonitor?.removeListener("suspend", sleep);
    clearFolder(temporary);
    ended.resolve(result ?? { state: "killed" });
  });

  return {
    done: ended.promise,
    threadId: worker.threadId,
    pause: () => steer(PAUSE),
    resume: () => steer(RUN),
    stop: () => steer(STOP),
    kill: () => close("killed"),
  };
}

function checkOptions({ storyDir, clips, analyser }: StoryReadOptions): void {
  if (!isAbsolute(storyDir)) throw new TypeError("the story folder must be an absolute path");
  if (analyser && !isAbsolute(analyser))
    throw new TypeError("the analyser must be an absolute module path");
  if (!clips.every(({ id, file }) => id && isAbsolute(file)))
    throw new TypeError("each clip needs an id and an absolute file");
}

/** Removes what a read left behind when the app was killed. Decoded sound alone can take half a gigabyte. */
export function clearLeftReads(storiesFolder: string): void {
  for (const story of namesIn(storiesFolder))
    clearFolder(temporaryFolder(join(storiesFolder, story)));
}

function clearFolder(folder: string): void {
  attempt(() => rmSync(folder, { recursive: true, force: true }));
}

/**
 * NAME     worker: the thread that reads a story's clips
 * PURPOSE  A pile takes minutes to hours, and Moxel must keep moving.
 * SCOPE    Started by index.ts. Needs no desktop shell, and neither does anything that it imports.
 */
import { readlink, stat } from "node:fs/promises";
import { dirname, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { isMainThread, parentPort, workerData } from "node:worker_threads";
import { pickAdapter } from "#main/platform/index.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { systemName } from "#main/shared/system.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import type { Refused } from "../../frames/index.ts";
import { type AnalyseContext, type ClipAnalysis, defaultAnalyseClip } from "./analyse-clip.ts";
import {
  PAUSE,
  type ReaderClip,
  type ReadEnd,
  type StartData,
  STOP,
  type StoryReadMessage,
  temporaryFolder,
} from "./messages.ts";
import { isDiskGone } from "../ingest/volumes.ts";
import { fileKey, loadCached, saveRecord } from "./read-records.ts";
import { safeRun } from "./safe-run.ts";

type Analyse = (clip: ReaderClip, context: AnalyseContext) => Promise<ClipAnalysis | Refused>;

const MAX_REASON = 120;
const PAUSE_SLICE_MS = 1000;
const STOP_POLL_MS = 100;

// Nothing starts on the main thread or in a worker given other data, so importing this module for
// workerMain is free of side effects.
if (!isMainThread && isStartData(workerData)) {
  const send = (message: StoryReadMessage) => parentPort?.postMessage(message);
  void workerMain(workerData, send);
}

/**
 * Object() turns null and undefined into an empty object, so the property read can't throw.
 */
function isStartData(data: unknown): data is StartData {
  return Object(data).storyRead === true;
}

export async function workerMain(
  data: StartData,
  send: (message: StoryReadMessage) => void,
): Promise<void> {
  // Slot 0 holds the state that the starting thread sets. The buffer must be shared memory,
  // because Atomics.wait throws on any other.
  const control = new Int32Array(data.control);
  const stop = new AbortController();
  // Turns STOP into an abort while an analysis is awaited. The timer can't fire while this thread
  // is blocked or computing, so readClips also reads the slot itself.
  const watch = setInterval(() => {
    if (Atomics.load(control, 0) === STOP) stop.abort();
  }, STOP_POLL_MS);
  try {
    send(await readClips(data, control, stop.signal, send));
  } catch (error) {
    // A failed import of the analyser or a failed save ends the whole read here. A clip whose
    // analysis fails is just counted.
    send({ type: "end", state: "failed", why: reasonOf(error) });
  } finally {
    // A running interval would keep the thread alive after the end message.
    clearInterval(watch);
  }
}

async function readClips(
  { storyDir, clips, analyser, volumesRoot }: StartData,
  control: Int32Array,
  signal: AbortSignal,
  send: (message: StoryReadMessage) => void,
): Promise<ReadEnd> {
  const analyse = analyser ? await analyserIn(analyser) : defaultAnalyseClip;
  const platform = pickAdapter(systemName());
  const context: AnalyseContext = {
    platform,
    run: safeRun(platform.apps, signal),
    signal,
    tmpdir: temporaryFolder(storyDir),
  };
  const total = clips.length;
  const counts = { read: 0, cached: 0, failed: [] as { id: string; why: string }[] };
  const isStopped = () => Atomics.load(control, 0) === STOP;
  for (const [i, clip] of clips.entries()) {
    // A pause takes hold between clips, not within one. The wait ends on a notify or after a
    // slice, then the slot is read again, so a change without a notify is seen within about a
    // second.
    while (Atomics.load(control, 0) === PAUSE) Atomics.wait(control, 0, PAUSE, PAUSE_SLICE_MS);
    if (isStopped()) return { type: "end", state: "stopped", ...counts };
    // `done` is the place in the pile, not a count of successes. If the second of three clips
    // fails, the messages carry 1 and 3.
    const progress = { type: "progress", id: clip.id, done: i + 1, total } as const;
    // Taken before the analysis. If the file changes meanwhile, the record lies under the old key
    // and the next read doesn't find it.
    const key = await stat(clip.file, { bigint: true }).then(fileKey, () => null);
    if (key === null) {
      // A vanished disk ends the read as stopped, so that the clips on it aren't listed as failed
      // one by one.
      if (await isDiskGone(await linkedFile(clip.file), volumesRoot))
        return { type: "end", state: "stopped", ...counts };
      counts.failed.push({ id: clip.id, why: "unreadable" });
      continue;
    }
    if (await loadCached(storyDir, clip)) {
      counts.cached += 1;
      send({ ...progress, cached: true });
      continue;
    }

    const start = performance.now();
    const analysis = await analyse(clip, context).catch((error: unknown): Refused => {
      return { ok: false, why: reasonOf(error) };
    });
    // Comes before the result is judged, since an aborted analysis may look like a failure of the
    // clip.
    if (isStopped()) return { type: "end", state: "stopped", ...counts };
    if (!analysis.ok) {
      if (await isDiskGone(await linkedFile(clip.file), volumesRoot))
        return { type: "end", state: "stopped", ...counts };
      counts.failed.push({ id: clip.id, why: analysis.why || "unreadable" });
      continue;
    }
    const read_s = (performance.now() - start) / 1000;
    // Saved before the progress is sent, so a clip reported as read has its record on disk.
    await saveRecord(storyDir, { key, clip, analysis, read_s });
    counts.read += 1;
    send({ ...progress, cached: false });
  }
  return { type: "end", state: "done", ...counts };
}

/** The media of a Final Cut Pro library is often linked from another disk. */
async function linkedFile(file: string): Promise<string> {
  // readlink rejects for a file that is no link, which then stands for itself. A relative target
  // counts from the link's folder: "../m/a.mov" in /s/clips gives /s/m/a.mov.
  return readlink(file).then(
    (target) => resolve(dirname(file), target),
    () => file,
  );
}

async function analyserIn(path: string): Promise<Analyse> {
  const module: { analyseClip: Analyse } = await import(pathToFileURL(path).href);
  return module.analyseClip;
}

function reasonOf(error: unknown): string {
  return cutText(errorMessage(error), MAX_REASON);
}

/**
 * NAME     messages: what the main thread and the thread that reads a story's clips tell each other
 * NOTES    The main thread steers by one shared number. The other one answers with messages.
 */
import { join } from "node:path";
import type { ProxySource } from "../../frames/index.ts";
import type { FrameRate } from "../../media/camera-xml.ts";
import type { Gyro } from "../../analysis/quality.ts";
import type { StoryPile } from "../ingest/index.ts";

export const RUN = 0;
export const PAUSE = 1;
export const STOP = 2;

export interface ReaderClip {
  id: string;
  /** An absolute path. */
  file: string;
  fps: FrameRate | string | null;
  duration_s: number;
  proxy: ProxySource | null;
  gyro?: Gyro | null;
}

export interface StartData {
  storyRead: true;
  storyDir: string;
  clips: ReaderClip[];
  /** A module that reads clips in place of the built-in reader. */
  analyser: string | null;
  /** Where the system mounts its volumes, if not in the usual place. */
  volumesRoot: string | undefined;
  control: SharedArrayBuffer;
}

/** Where a read's tools write. It is removed once the read has ended. */
export function temporaryFolder(storyDir: string): string {
  return join(storyDir, "tmp");
}

export interface ReadProgress {
  type: "progress";
  id: string;
  /** The clip's place in the list, from 1. */
  done: number;
  total: number;
  cached: boolean;
}

export type ReadEnd =
  | {
      type: "end";
      state: "done" | "stopped";
      read: number;
      cached: number;
      failed: { id: string; why: string }[];
    }
  | { type: "end"; state: "failed"; why: string };

export type StoryReadMessage = ReadProgress | ReadEnd;

/** The clips of a pile, as the read takes them. */
export function readerClips({ clips }: Pick<StoryPile, "clips">): ReaderClip[] {
  return clips.map(({ id, file, duration_s, facts, take }) => {
    const { fps } = facts.video;
    const proxy = take.chapters[0]?.proxy ?? null;
    return { id, file, duration_s, fps: fps && { num: fps.num, den: fps.den }, proxy };
  });
}

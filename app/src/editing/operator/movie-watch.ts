/**
 * NAME     movie-watch: waits for a movie that an editor writes, and reads it once it is whole
 * NOTES    A writer can pause. What reads short is read again after a longer hold.
 */
import { lstat, readdir } from "node:fs/promises";
import { extname, join } from "node:path";
import { sleep } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import { expectedDuration, expectedFrameDuration } from "../fcp/media-time.ts";
import {
  MOVIE_EXT,
  movieRendered,
  MTIME_SLACK_MS,
  PARTIAL,
  SETTLE_MS,
  STABLE_MS,
} from "../postconditions.ts";
import { type AwakeTime, startAwakeTime } from "./awake-time.ts";
import { LIMITS } from "./limits.ts";

export interface WantedMovie {
  dir: string;
  /** Without its extension. */
  name: string;
  since: number;
  expect?: UnknownRecord;
}
export interface WatchDeps {
  clock: Clock;
  /** The movie's facts, or null when it can't be read. */
  probe: (file: string) => Promise<unknown>;
  signal?: AbortSignal | undefined;
  /** How long the movie is waited for while nothing is written. */
  time?: AwakeTime;
  readMs?: number;
}

interface Found {
  file: string;
  size: number;
  mtimeMs: number;
}

/** Returns the evidence of `movieRendered`. */
export async function gatherMovie(
  wanted: WantedMovie,
  {
    clock,
    probe,
    signal,
    time = startAwakeTime(clock, LIMITS.renderMs),
    readMs = LIMITS.movieReadMs,
  }: WatchDeps,
): Promise<UnknownRecord> {
  const { dir, since, expect = {} } = wanted;
  const without = { dir, file: null, since, expect };
  let watched = "";
  let sizes: number[] = [];
  let firstSeen = 0;
  let hold = STABLE_MS;
  let held: unknown = null;
  while (!signal?.aborted) {
    const movie = await newestMovie(wanted);
    if (movie) {
      const { file, size, mtimeMs } = movie;
      if (file !== watched || sizes.at(-1) !== size) {
        if (size > 0) time.restart();
        watched = file;
        sizes = [];
        firstSeen = clock.now();
        hold = STABLE_MS;
        held = null;
      }
      sizes.push(size);
      const stableMs = clock.now() - firstSeen;
      const evidence = (facts: unknown) => {
        const read = { mtimeMs, sizes: [...sizes], stableMs, probe: facts };
        return { dir, file, since, expect, ...read };
      };
      if (size > 0 && stableMs >= hold) {
        const read = evidence(await probe(file).catch(() => null));
        const { verdict, why } = movieRendered(read);
        const isShort = verdict === "failed" && PARTIAL.includes(why);
        if (!isShort || hold === SETTLE_MS) return read;
        hold = SETTLE_MS;
        held = read.probe;
      }
      if (time.isOver()) return evidence(held);
    } else if (time.isOver(appearMs(expect))) return without;
    await sleep(clock, readMs, signal).catch(() => {}); // the loop ends on a stop
  }
  return without;
}

/** Long enough for a movie that is written elsewhere first, or that waits for the editor's own work. */
function appearMs(expect: UnknownRecord): number {
  const length = expectedDuration(expect, expectedFrameDuration(expect));
  return length ? LIMITS.appearMs + (2000 * length.num) / length.den : LIMITS.renderMs;
}

async function newestMovie({ dir, name, since }: WantedMovie): Promise<Found | null> {
  const plain = (text: string) => text.normalize("NFC").trim();
  try {
    const named = (await readdir(dir)).filter((entry) => {
      const extension = extname(entry);
      const isMovie = MOVIE_EXT.includes(extension.toLowerCase());
      return isMovie && plain(entry.slice(0, -extension.length)) === plain(name);
    });
    const movies = await Promise.all(
      named.map(async (entry) => {
        const file = join(dir, entry);
        const stat = await lstat(file);
        const isNew = stat.isFile() && stat.mtimeMs >= since - MTIME_SLACK_MS;
        return isNew ? { file, size: stat.size, mtimeMs: stat.mtimeMs } : null;
      }),
    );
    return (
      movies.filter((movie) => movie !== null).toSorted((a, b) => b.mtimeMs - a.mtimeMs)[0] ?? null
    );
  } catch {
    return null; // looked for again
  }
}

/**
 * NAME     render-checks: the movie that an export was verified for, and its checks
 * PURPOSE  The lane never guesses a movie. It gets the one that the Operator has proven.
 */
import { basename, extname, join } from "node:path";
import { setImmediate as pause } from "node:timers/promises";
import { isCount, isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { Clock } from "#main/shared/clock.ts";
import { gatherMovie, startAwakeTime } from "../operator/index.ts";
import { judge, type StepJudged } from "../operator/verdict.ts";
import { durationOf, SETTLE_MS } from "../postconditions.ts";
import { judgeLoudness, loudnessLine, measureWindows } from "../render-loudness.ts";
import { probeRender, type QcDeps, renderWindows } from "../render-qc.ts";

export interface VerifiedMovie extends StepJudged {
  dir: string;
  /** When it was verified, wall clock in ms. */
  at: number;
}

const plain = (text: unknown): string =>
  (typeof text === "string" ? text : "").normalize("NFC").trim();

export function renderWatch(movie: VerifiedMovie | null, given: unknown) {
  const { dir, name, since } = isRecord(given) ? given : {};
  const { file_name, duration, fps, bytes } = movie?.evidence ?? {};
  const isAsked =
    movie?.verdict === "verified" &&
    !(isNumber(since) && movie.at < since) && // an earlier version can have the same name
    typeof file_name === "string" &&
    plain(movie.dir) === plain(dir) &&
    plain(basename(file_name, extname(file_name))) === plain(name);
  if (!isAsked) return { status: "unverified" as const };
  const length = durationOf(duration);
  return {
    status: "verified" as const,
    file: join(movie.dir, file_name),
    evidence: {
      duration_s: length && length.num / length.den,
      fps: fps ?? null,
      bytes: isNumber(bytes) ? bytes : null,
    },
  };
}

/**
 * Finds the movie of an export that ended while the app was closed, and holds it to the same facts. Returns null at once
 * if there is none.
 */
export async function findMovie(
  given: unknown,
  { clock, media }: { clock: Clock; media: QcDeps },
): Promise<VerifiedMovie | null> {
  const { dir, name, since, expect } = isRecord(given) ? given : {};
  if (typeof dir !== "string" || typeof name !== "string" || !isNumber(since)) return null;
  const look = (ms: number) =>
    gatherMovie(
      { dir, name, since, ...(isRecord(expect) && { expect }) },
      {
        clock,
        probe: async (file) => (await probeRender(file, media)).probe ?? null,
        time: startAwakeTime(clock, ms),
      },
    );
  const isThere = typeof (await look(0))["file"] === "string";
  if (!isThere) return null;
  return { ...judge("movieRendered", await look(2 * SETTLE_MS)), dir, at: clock.now() };
}

export interface MovieCheck {
  id: string;
  status: "passed" | "failed" | "unmeasured";
  what: string;
  line?: string | null;
}

/** The verdict has held the movie to its rate and length already. */
export async function renderQc(
  movie: VerifiedMovie | null,
  given: unknown,
  deps: QcDeps,
): Promise<{ checks: MovieCheck[] }> {
  const { file, level, revision, loudness } = isRecord(given) ? given : {};
  const { file_name, video_tracks, audio_tracks } = movie?.evidence ?? {};
  const isIts = movie && typeof file_name === "string" && join(movie.dir, file_name) === file;
  if (!isIts) return { checks: [] };
  const has = (tracks: unknown) => (isCount(tracks) && tracks > 0 ? "passed" : "failed");
  const checks: MovieCheck[] = [
    { id: "frame-rate", status: "passed", what: "frame rate" },
    { id: "length", status: "passed", what: "length" },
    { id: "picture", status: has(video_tracks), what: "picture" },
    { id: "sound", status: has(audio_tracks), what: "sound" },
  ];
  if (loudness === true)
    checks.push(await loudnessOf(movie.evidence, file, { level, revision }, deps));
  return { checks };
}

async function loudnessOf(
  { audio_tracks }: UnknownRecord,
  file: string,
  { level, revision }: UnknownRecord,
  deps: QcDeps,
): Promise<MovieCheck> {
  const measure = async () => {
    if (!isCount(audio_tracks) || audio_tracks < 1) return judgeLoudness(null, level, "no-sound");
    const version = isCount(revision) && revision > 0 ? revision : 1;
    const sound = await renderWindows(file, version, deps);
    return sound.ok
      ? judgeLoudness(await measureWindows(sound.windows, pause), level)
      : judgeLoudness(null, level, sound.why);
  };
  const check = await measure().catch(() => judgeLoudness(null, level, "undecodable"));
  return { ...check, line: loudnessLine(check) };
}

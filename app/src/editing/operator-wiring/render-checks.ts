/**
 * NAME     render-checks: the movie that an export was verified for, and its checks
 * PURPOSE  The lane never guesses a movie. It gets the one that the Operator has proven.
 */
import { basename, extname, join } from "node:path";
import { setImmediate as pause } from "node:timers/promises";
import { isCount, isNumber, type UnknownRecord } from "#main/shared/values.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { MovieAsk, MovieCheck, MovieChecksAsk, MovieSeen } from "../lane/operator.ts";
import { gatherMovie, startAwakeTime } from "../operator/index.ts";
import { judge, type StepJudged } from "../operator/verdict.ts";
import { durationOf, SETTLE_MS } from "../postconditions.ts";
import { judgeLoudness, loudnessLine, measureWindows } from "../render-loudness.ts";
import { probeRender, type QcDeps, renderWindows } from "../render-qc.ts";
import { comparedName } from "../operator-flows/steps.ts";

export interface VerifiedMovie extends StepJudged {
  dir: string;
  /** When it was verified, wall clock in ms. */
  at: number;
}

export function renderWatch(
  movie: VerifiedMovie | null,
  { dir, name, since }: MovieAsk,
): MovieSeen {
  const { file_name, duration, fps, bytes } = movie?.evidence ?? {};
  const isAsked =
    movie?.verdict === "verified" &&
    !(since !== undefined && movie.at < since) && // an earlier version can have the same name
    typeof file_name === "string" &&
    comparedName(movie.dir) === comparedName(dir) &&
    comparedName(basename(file_name, extname(file_name))) === comparedName(name);
  if (!isAsked) return { status: "unverified" };
  const length = durationOf(duration);
  return {
    status: "verified",
    file: join(movie.dir, file_name),
    evidence: {
      duration_s: length && length.num / length.den,
      fps: typeof fps === "string" ? fps : null,
      bytes: isNumber(bytes) ? bytes : null,
    },
  };
}

/**
 * Finds the movie of an export that ended while the app was closed, and holds it to the same facts. Returns null at once
 * if there is none.
 */
export async function findMovie(
  { dir, name, since, expect }: MovieAsk,
  { clock, media }: { clock: Clock; media: QcDeps },
): Promise<VerifiedMovie | null> {
  if (dir === undefined || name === undefined || since === undefined) return null;
  const look = (ms: number) =>
    gatherMovie(
      { dir, name, since, expect: { ...expect } },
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

/** The verdict has held the movie to its rate and length already. */
export async function renderQc(
  movie: VerifiedMovie | null,
  { file, level = null, revision = null, loudness }: MovieChecksAsk,
  deps: QcDeps,
): Promise<{ checks: MovieCheck[] }> {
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
  if (loudness) checks.push(await loudnessOf(movie.evidence, file, { level, revision }, deps));
  return { checks };
}

async function loudnessOf(
  { audio_tracks }: UnknownRecord,
  file: string,
  { level, revision }: Pick<MovieChecksAsk, "level" | "revision">,
  deps: QcDeps,
): Promise<MovieCheck> {
  const measure = async () => {
    if (!isCount(audio_tracks) || audio_tracks < 1) return judgeLoudness(null, level, "no-sound");
    const version = revision ?? 1;
    const sound = await renderWindows(file, version, deps);
    return sound.ok
      ? judgeLoudness(await measureWindows(sound.windows, pause), level)
      : judgeLoudness(null, level, sound.why);
  };
  const check = await measure().catch(() => judgeLoudness(null, level, "undecodable"));
  return { ...check, line: loudnessLine(check) };
}

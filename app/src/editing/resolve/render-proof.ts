/**
 * NAME     render-proof: finds the movie that an editor rendered for a timeline, and judges it
 * PURPOSE  An import into an editor that can't be read back is proven by its render.
 * SCOPE    renderVerdict and renderedMovie are pure. checkRender looks once; the caller looks again.
 * NOTES    A movie that is still written can read short or empty. That counts only once it has settled.
 */
import { lstat, readdir } from "node:fs/promises";
import { extname, isAbsolute, join } from "node:path";
import {
  expectedDuration,
  expectedFrameDuration,
  framesApart,
  rational,
  sameRational,
  withinFrames,
} from "#main/editing/fcp/media-time.ts";
import { probeMedia, type ProbeFacts } from "#main/jobs/listener/media-probe.ts";
import type { Platform, Runner } from "#main/platform/types.ts";
import { sleep } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { isCount, isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { durationOf, MOVIE_EXT } from "../postconditions.ts";

/** A render's size and time must hold this long before it is read. */
export const STABLE_MS = 3000;
/** How long after its last write a short reading stands. */
export const SETTLE_MS = 30_000;
/**
 * Counted after other kinds of file are dropped. Movies past this number, in the order the folder
 * lists them, are not considered.
 */
const MAX_ENTRIES = 2000;
/** The editor's own short suffix, as in "Trip_1". */
const TAIL = /^(?:[ _-][\p{L}\p{N} _-]{0,40})?$/u;
/**
 * Reasons that a half-written movie can give as well as a bad one, so they wait until the file has
 * settled. A wrong rate, a wrong size or missing sound is not here and fails at once.
 */
const PARTIAL: ReadonlySet<string | null> = new Set([
  "unreadable",
  "no-probe",
  "no-picture",
  "rate-unread",
  "duration-unread",
  "duration-mismatch",
]);

export interface RenderEvidence {
  fps: string | null;
  duration_s: number | null;
  /**
   * Stays null when the verdict falls before the lengths are compared.
   */
  framesApart: number | null;
  width: number | null;
  height: number | null;
  audio_tracks: number | null;
}
export interface RenderJudged {
  status: "verified" | "failed" | "unverified";
  why: string | null;
  evidence: RenderEvidence;
}

const wholeOf = (value: unknown): number | null => (isCount(value) ? value : null);

/**
 * The checks run in order and the first that fails gives the reason. An edit without a usable rate
 * or length gives "unverified", since there is nothing to hold the movie against.
 */
export function renderVerdict(media: unknown, given: unknown): RenderJudged {
  const expect = isRecord(given) ? given : {};
  const probe = isRecord(media) ? media : null;
  const evidence: RenderEvidence = {
    fps: typeof probe?.["fps"] === "string" ? probe["fps"] : null,
    duration_s: isNumber(probe?.["duration_s"]) ? probe["duration_s"] : null,
    framesApart: null,
    width: wholeOf(probe?.["width"]),
    height: wholeOf(probe?.["height"]),
    audio_tracks: wholeOf(probe?.["audio_tracks"]),
  };
  const answer = (status: RenderJudged["status"], why: string | null): RenderJudged => ({
    status,
    why,
    evidence,
  });
  const frame = expectedFrameDuration(expect);
  if (!frame) return answer("unverified", "no-expected-rate");
  const length = expectedDuration(expect, frame);
  if (!length) return answer("unverified", "no-expected-duration");
  if (!probe) return answer("failed", "no-probe");
  // Only a count of exactly 0 fails. A count that could not be read passes.
  if (probe["video_tracks"] === 0) return answer("failed", "no-picture");
  const rate = rational(probe["fps"]);
  if (!rate || rate.num <= 0) return answer("failed", "rate-unread");
  // The rate is frames per second and the edit holds seconds per frame, so the fraction is turned
  // over: 30000/1001 is compared as 1001/30000. That is why a rate of zero had to be refused
  // above.
  if (!sameRational({ num: rate.den, den: rate.num }, frame))
    return answer("failed", "rate-mismatch");
  const seconds = evidence.duration_s ?? 0;
  const read = seconds > 0 ? durationOf(seconds) : null;
  if (!read) return answer("failed", "duration-unread");
  // Set before the check, so that a mismatch also reports how far off it was.
  evidence.framesApart = framesApart(read, length, frame);
  if (!withinFrames(read, length, frame)) return answer("failed", "duration-mismatch");
  const { width, height } = expect;
  // The size is compared only if the edit gives both sides.
  const hasSize = isCount(width) && isCount(height);
  if (hasSize && (width !== evidence.width || height !== evidence.height)) {
    return answer("failed", "size-mismatch");
  }
  // Sound is expected unless the edit says `false`. Unlike the picture, an unread track count is
  // taken as no sound.
  const hasSound = expect["audio"] === false || (evidence.audio_tracks ?? 0) > 0;
  return hasSound ? answer("verified", null) : answer("failed", "no-sound");
}

export interface RenderEntry {
  name: string;
  isFile: boolean;
  size: number;
  mtimeMs: number;
}

/** The newest movie that is named for the timeline. */
export function renderedMovie(
  entries: readonly RenderEntry[],
  { timeline, since = 0 }: { timeline: string; since?: number },
): RenderEntry | null {
  // Both names are brought to NFC, because the same accented letter can be stored in two ways and
  // would fail the prefix test.
  const wanted = timeline.normalize("NFC").trim();
  const isIts = (name: string): boolean => {
    const plain = name.normalize("NFC");
    const extension = extname(plain);
    const stem = plain.slice(0, plain.length - extension.length);
    const isMovie = MOVIE_EXT.includes(extension.toLowerCase());
    // For "Trip", the stem "Trip_1" leaves "_1" and fits. "Tripod" leaves "od", which has no
    // separator, and "Trip (2)" has brackets, so neither does.
    return isMovie && stem.startsWith(wanted) && TAIL.test(stem.slice(wanted.length));
  };
  // An empty name would be a prefix of every stem.
  if (!wanted) return null;
  // Newest first; movies of the same time go by name, so the choice doesn't depend on the folder's
  // order.
  const [newest] = entries
    .filter(
      ({ name, isFile, size, mtimeMs }) => isFile && size > 0 && mtimeMs >= since && isIts(name),
    )
    .toSorted((a, b) => b.mtimeMs - a.mtimeMs || (a.name < b.name ? -1 : 1));
  return newest ?? null;
}

export interface RenderRequest {
  dir: string;
  timeline: string;
  /**
   * In milliseconds, as it is compared with the files' modification times.
   */
  since: number;
  expect: UnknownRecord;
  format?: string | null;
  stableMs?: number;
}
export interface RenderDeps {
  platform: Pick<Platform, "id" | "apps" | "video">;
  clock: Clock;
  run?: Runner;
  signal?: AbortSignal;
}
export interface RenderLook {
  /**
   * "waiting" means that a later look may give another answer; "refused" is for a folder path that
   * isn't absolute.
   */
  status: "waiting" | "refused" | RenderJudged["status"];
  why: string | null;
  file?: string;
  format?: string | null;
  evidence?: RenderEvidence;
  media?: ProbeFacts;
}

/**
 * Picks the movie, waits, reads its size and time again, and only then probes and judges it.
 * Failures to read the folder or the movie become answers.
 */
export async function checkRender(
  { dir, timeline, since, expect, format = null, stableMs = STABLE_MS }: RenderRequest,
  { platform, clock, run, signal }: RenderDeps,
): Promise<RenderLook> {
  if (!isAbsolute(dir)) return { status: "refused", why: "no-folder" };
  const names = await readdir(dir).catch(() => null);
  if (!names) return { status: "waiting", why: "no-folder" };
  const movies = names.filter((name) => MOVIE_EXT.includes(extname(name).toLowerCase()));
  const entries = await Promise.all(movies.slice(0, MAX_ENTRIES).map((name) => entryOf(dir, name)));
  const found = renderedMovie(
    entries.filter((entry) => entry !== null),
    { timeline, since },
  );
  if (!found) return { status: "waiting", why: "no-movie" };
  await sleep(clock, stableMs, signal);
  const held = await entryOf(dir, found.name);
  if (!held) return { status: "waiting", why: "moved" };
  // Either change means that something wrote to the file during the wait, so probing it now could
  // give a false reading.
  if (held.size !== found.size || held.mtimeMs !== found.mtimeMs) {
    return { status: "waiting", why: "still-writing" };
  }
  // Counted from the last write, not from this look, so the clock must tell the same time as the
  // file system.
  const isSettling = clock.now() - held.mtimeMs < SETTLE_MS;
  const file = join(dir, found.name);
  const media = await probeMedia(file, { platform, ...(run && { run }) }).catch(() => null);
  if (!media) {
    if (isSettling) return { status: "waiting", why: "settling" };
    return { status: "failed", why: "unreadable", file, format };
  }
  const judged = renderVerdict(media, expect);
  // A 2 s movie for a 5 s edit is "settling" until 30 s after its last write, and then fails with
  // "duration-mismatch".
  if (isSettling && judged.status === "failed" && PARTIAL.has(judged.why)) {
    return { status: "waiting", why: "settling" };
  }
  return { ...judged, file, format, media };
}

/**
 * Null if the file has gone since it was listed. lstat doesn't follow links, so a link to a movie
 * is not a file here and is passed over.
 */
async function entryOf(dir: string, name: string): Promise<RenderEntry | null> {
  const stat = await lstat(join(dir, name)).catch(() => null);
  return stat && { name, isFile: stat.isFile(), size: stat.size, mtimeMs: stat.mtimeMs };
}

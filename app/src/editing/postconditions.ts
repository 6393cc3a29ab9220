/**
 * NAME     postconditions: whether a step inside an editor landed, judged by what is there afterwards
 * PURPOSE  A missing fact proves nothing and disproves nothing. Only a fact that disagrees is a failure.
 * SCOPE    movieRendered, projectInLibrary, originalsUnchanged. Pure; none throws.
 * NOTES    Rates and lengths are exact fractions. What is returned names files, never folders.
 */
import { basename, extname, isAbsolute, normalize, relative } from "node:path";
import {
  expectedDuration,
  expectedFrameDuration,
  framesApart,
  type Rational,
  rational,
  rationalText,
  sameRational,
  withinFrames,
} from "#main/editing/fcp/media-time.ts";
import { verifyProject } from "#main/editing/fcp/inventory/verify-project.ts";
import { isCount, isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";

export type Verdict = "verified" | "unverified" | "failed";
export interface Judged {
  verdict: Verdict;
  why: string | null;
  evidence: UnknownRecord;
}

/** A movie is whole once its size has held this long. */
export const STABLE_MS = 10_000;
/** A movie whose writer may have paused is read again once its size has held this long. */
export const SETTLE_MS = 30_000;
/** What such a movie can look like. */
export const PARTIAL: readonly (string | null)[] = ["no-picture", "duration-mismatch"];
/** File systems keep coarser times than the clock. */
export const MTIME_SLACK_MS = 2000;
export const MOVIE_EXT: readonly string[] = [".mov", ".mp4", ".m4v"];

const textOf = (value: Rational | null): string | null => (value ? rationalText(value) : null);

/** A probed length in seconds, to the microsecond. */
export function durationOf(value: unknown): Rational | null {
  // A fraction of a second becomes whole microseconds: 10.01 gives 10010000/1000000. NaN also
  // enters here, since it is no integer, and is turned away by the finite check. Whole numbers and
  // other shapes go to rational below.
  if (typeof value === "number" && !Number.isInteger(value)) {
    if (!Number.isFinite(value) || value < 0) return null;
    return rational({ num: Math.round(value * 1e6), den: 1_000_000 });
  }
  const length = rational(value);
  return length && length.num >= 0 ? length : null;
}

/** "24000/1001" or a whole number. A rounded 29.97 is no exact rate. */
function exactRate(fps: unknown): Rational | null {
  // "30000/1001" and "25" pass, while "29.97" doesn't match. Nine digits at most keep both parts
  // well inside the exact integer range.
  const isText = typeof fps === "string" && /^\d{1,9}(?:\/\d{1,9})?$/.test(fps.trim());
  if (!isText && !isCount(fps)) return null;
  const rate = rational(isText ? fps.trim() : fps);
  return rate && rate.num > 0 ? rate : null;
}

/**
 * Runs from cheap facts to probed ones: path, age, steady size, then the probe. The first check
 * that doesn't hold decides the answer. All answers share one evidence object that fills up on the
 * way, so an early answer carries what was gathered until then.
 */
export function movieRendered(given: unknown): Judged {
  const evidence: UnknownRecord = {};
  const answer = (verdict: Verdict, why: string | null): Judged => ({ verdict, why, evidence });
  const { file, dir, since, mtimeMs, sizes, stableMs, probe, expect } = isRecord(given)
    ? given
    : {};
  if (typeof file !== "string" || !isAbsolute(file)) return answer("failed", "no-file");
  if (typeof dir !== "string" || !isAbsolute(dir)) return answer("failed", "no-folder");
  // For the folder /a/out, /a/out/x.mov gives "x.mov", and /a/x.mov gives "../x.mov", which is
  // outside. An empty result is the folder itself. An absolute one arises on Windows when the two
  // are on different drives.
  const inside = relative(normalize(dir), normalize(file));
  if (!inside || inside.startsWith("..") || isAbsolute(inside)) return answer("failed", "outside");
  if (!MOVIE_EXT.includes(extname(file).toLowerCase())) return answer("failed", "not-a-movie");
  evidence["file_name"] = basename(file);
  // With since at 10000, a modification time of 8000 still passes and 7999 is stale. This keeps an
  // earlier movie at the same path from proving a new render.
  if (!isNumber(since) || !isNumber(mtimeMs) || mtimeMs < since - MTIME_SLACK_MS) {
    return answer("failed", "stale");
  }
  const read = (Array.isArray(sizes) ? sizes : []).filter(isNumber);
  evidence["bytes"] = read.at(-1) ?? null;
  evidence["stable_ms"] = isNumber(stableMs) ? stableMs : null;
  const [first = 0] = read;
  // One reading can't show that a size held, so it takes two or more, all equal and above zero.
  // Sizes of 5, 5, 6 are still being written, however long stableMs claims.
  const isHeld = read.length > 1 && first > 0 && read.every((size) => size === first);
  if (!isHeld || !isNumber(stableMs) || stableMs < STABLE_MS) {
    return answer("unverified", "still-writing");
  }
  if (!isRecord(probe)) return answer("unverified", "not-probed");

  const wanted = isRecord(expect) ? expect : {};
  const frame = expectedFrameDuration(wanted);
  const length = expectedDuration(wanted, frame);
  const rate = exactRate(probe["fps"]);
  const probed = durationOf(probe["duration"] ?? probe["duration_s"]);
  const [pictures, sounds] = [probe["video_tracks"], probe["audio_tracks"]];
  // Filled in before the checks below, so that even an answer for want of an expectation shows
  // what the probe read.
  Object.assign(evidence, {
    fps: textOf(rate),
    expected_frame: textOf(frame),
    duration: textOf(probed),
    expected_duration: textOf(length),
    width: probe["width"] ?? null,
    height: probe["height"] ?? null,
    video_tracks: pictures ?? null,
    audio_tracks: sounds ?? null,
  });
  if (!frame || !length) return answer("unverified", "no-expectation");
  // A track count that wasn't read leaves the question open, but a count of 0 is a fact that
  // disagrees. The sound check below splits the same way.
  if (!isCount(pictures)) return answer("unverified", "no-picture");
  if (pictures < 1) return answer("failed", "no-picture");
  // Sound is required unless the expectation says exactly false; leaving audio out still asks for
  // it.
  if (wanted["audio"] !== false) {
    if (!isCount(sounds)) return answer("unverified", "no-sound");
    if (sounds < 1) return answer("failed", "no-sound");
  }
  // A rate that wasn't given is unread. One that is there but inexact, such as 29.97, gets as far
  // as the next check and fails.
  const { fps = null } = probe;
  if (fps === null) return answer("unverified", "fps-unread");
  if (!rate) return answer("failed", "fps-not-rational");
  // The probe gives frames a second and the expectation seconds a frame, so the rate is turned
  // over first: 30000/1001 becomes 1001/30000.
  if (!sameRational({ num: rate.den, den: rate.num }, frame))
    return answer("failed", "fps-mismatch");
  if (!probed) return answer("unverified", "duration-unread");
  // Recorded before the length is judged, so a mismatch also shows how far off it was.
  evidence["frames_apart"] = framesApart(probed, length, frame);
  if (!withinFrames(probed, length, frame)) return answer("failed", "duration-mismatch");
  // A side is compared only if the expectation gives it as a number. Without either side, size
  // can't fail the movie.
  const isSize = (["width", "height"] as const).every(
    (side) => !isNumber(wanted[side]) || wanted[side] === probe[side],
  );
  return isSize ? answer("verified", null) : answer("failed", "size-mismatch");
}

/** By Final Cut's own inventory; or, where the user has not allowed that, by the library's folder. */
export function projectInLibrary(given: unknown): Judged {
  if (!isRecord(given)) return { verdict: "unverified", why: "no-evidence", evidence: {} };
  const { by, project, expect } = given;
  if (by === "inventory") {
    // Null says that the inventory was read and the project isn't in it, which is a failure.
    // Undefined, or anything else that is no record, only means that the inventory wasn't read.
    if (project === null) return { verdict: "failed", why: "not-in-library", evidence: { by } };
    if (!isRecord(project))
      return { verdict: "unverified", why: "inventory-unread", evidence: { by } };
    const read = {
      frameDuration: rational(project["frameDuration"]),
      duration: rational(project["duration"]),
    };
    const { status, why, evidence } = verifyProject(read, isRecord(expect) ? expect : {});
    return { verdict: status, why, evidence: { by, ...evidence } };
  }
  return by === "folder"
    ? judgeFolder(given)
    : { verdict: "unverified", why: "no-evidence", evidence: {} };
}

/**
 * Needs two facts: that the folder was found, and that the timeline has the expected length. The
 * folder is judged first, since a length says nothing without it.
 */
function judgeFolder({ folder, timelineDuration, expect }: UnknownRecord): Judged {
  const wanted = isRecord(expect) ? expect : {};
  const frame = expectedFrameDuration(wanted);
  const length = expectedDuration(wanted, frame);
  const shown = durationOf(timelineDuration);
  const reason = isRecord(folder) ? folderReason(folder) : null;
  const evidence = {
    by: "folder",
    folder: reason,
    duration: textOf(shown),
    expected_duration: textOf(length),
    frames_apart: shown && length && frame ? framesApart(shown, length, frame) : null,
  };
  const answer = (verdict: Verdict, why: string | null): Judged => ({ verdict, why, evidence });
  if (reason === null) return answer("unverified", "folder-unread");
  if (reason !== "found") {
    // These two reasons disprove the import. Any other, such as a folder that couldn't be read,
    // leaves it unverified, with the reason kept in the answer.
    const isGone = reason === "absent" || reason === "predates-import";
    return answer(isGone ? "failed" : "unverified", `folder-${reason}`);
  }
  if (!frame || !length) return answer("unverified", "no-expectation");
  if (!shown) return answer("unverified", "duration-unread");
  if (withinFrames(shown, length, frame)) return answer("verified", null);
  // Reached when the length is out of tolerance. A timeline of length 0 is held as unverified
  // rather than as a wrong length.
  return shown.num === 0
    ? answer("unverified", "timeline-empty")
    : answer("failed", "duration-mismatch");
}

function folderReason({ found, why }: UnknownRecord): string {
  // Only exactly true counts as found. Without a reason in words the folder is "absent", which
  // judgeFolder turns into a failure.
  if (found === true) return "found";
  return typeof why === "string" && why ? why : "absent";
}

export function originalsUnchanged(given: unknown): Judged {
  const { before, after } = isRecord(given) ? given : {};
  const filesIn = (list: unknown) =>
    (Array.isArray(list) ? list : []).filter(
      (entry): entry is UnknownRecord & { file: string } =>
        isRecord(entry) && typeof entry["file"] === "string" && isAbsolute(entry["file"]),
    );
  const recorded = filesIn(before);
  // Keyed by normalized path, so /a/./b.mov and /a/b.mov are one file. If a path is listed twice,
  // the later entry stands.
  const now = new Map(filesIn(after).map((entry) => [normalize(entry.file), entry]));
  const counts = { changed: 0, missing: 0, unread: 0 };
  // Walks the recorded files, so a file that appears only afterwards has no effect. An original
  // with no later entry is unread, not missing; missing has to be stated.
  for (const entry of recorded) {
    const same = now.get(normalize(entry.file));
    if (!same) counts.unread += 1;
    else if (same["missing"] === true) counts.missing += 1;
    else if (!isSameFile(entry, same)) counts.changed += 1;
  }
  const evidence = { files: recorded.length, ...counts };
  const answer = (verdict: Verdict, why: string | null): Judged => ({ verdict, why, evidence });
  if (recorded.length === 0) return answer("unverified", "nothing-recorded");
  // The worst finding is named first. With one file missing and another unread the answer is
  // "original-missing", while the counts in the evidence still show both.
  if (counts.missing > 0) return answer("failed", "original-missing");
  if (counts.changed > 0) return answer("failed", "original-changed");
  return counts.unread > 0 ? answer("unverified", "original-unread") : answer("verified", null);
}

function isSameFile(a: UnknownRecord, b: UnknownRecord): boolean {
  const [one, two] = [a["sha256"], b["sha256"]];
  const hasHashes = typeof one === "string" && typeof two === "string";
  // Size and modification time must agree even when the hashes do. Hashes decide only if both
  // sides have one; a hash on one side alone is ignored.
  return a["size"] === b["size"] && a["mtimeMs"] === b["mtimeMs"] && (!hasHashes || one === two);
}

/**
 * NAME     timeline-verdict: judges an import by the timeline that the screen shows
 * PURPOSE  Serves where the user has not allowed the app to ask Final Cut itself.
 * NOTES    The frame duration can't be read from the screen.
 */
import {
  type Expectation,
  expectedDuration,
  expectedFrameDuration,
  framesApart,
  rationalText,
  withinFrames,
} from "../media-time.ts";

/** What a read of the screen gives. */
export interface Timeline {
  /**
   * Nothing here is taken on faith: the project counts only as a non-empty string, and the two
   * durations are left to expectedDuration to interpret.
   */
  project?: unknown;
  duration?: unknown;
  durationFrames?: unknown;
}
export interface TimelineEvidence {
  frameDuration: null;
  duration: string | null;
  expectedDuration: string | null;
  framesApart: number | null;
}
export type TimelineDoubt =
  | "no-timeline-read"
  | "timeline-project-unread"
  | "timeline-shows-another-project"
  | "no-expected-rate"
  | "no-expected-duration"
  | "timeline-duration-unread"
  | "timeline-empty";
export type TimelineVerdict = { evidence: TimelineEvidence } & (
  | { status: "verified"; why: null }
  | { status: "unverified"; why: TimelineDoubt }
  | { status: "failed"; why: "duration-mismatch" }
);

/**
 * Identity is settled before length, because a timeline that shows another project says nothing
 * about this import. A missing value gives "unverified"; only a length that was read and lies too
 * far off gives "failed".
 */
export function timelineVerdict(
  timeline: Timeline | null,
  wanted: { project: string; expect: Expectation },
): TimelineVerdict {
  const frame = expectedFrameDuration(wanted.expect);
  const expected = expectedDuration(wanted.expect, frame);
  const evidence: TimelineEvidence = {
    frameDuration: null,
    duration: null,
    expectedDuration: expected && rationalText(expected),
    framesApart: null,
  };
  // Every result shares the one evidence object, which is filled in further down. Early doubts
  // therefore carry a null duration, while "timeline-empty" carries the measured one.
  const doubt = (why: TimelineDoubt) => ({ status: "unverified" as const, why, evidence });

  if (!timeline) return doubt("no-timeline-read");
  const { project } = timeline;
  if (typeof project !== "string" || !project) return doubt("timeline-project-unread");
  if (project.normalize("NFC") !== wanted.project.normalize("NFC"))
    return doubt("timeline-shows-another-project");
  if (!frame) return doubt("no-expected-rate");
  if (!expected) return doubt("no-expected-duration");
  // The expected frame also measures the timeline, as its own can't be read, so the verdict rests
  // on the name and the length.
  const length = expectedDuration(timeline, frame);
  if (!length) return doubt("timeline-duration-unread");

  evidence.duration = rationalText(length);
  evidence.framesApart = framesApart(length, expected, frame);
  if (withinFrames(length, expected, frame)) return { status: "verified", why: null, evidence };
  // Checked after the tolerance and before the failure, so an empty timeline that doesn't match
  // stays a doubt.
  if (length.num === 0) return doubt("timeline-empty");
  return { status: "failed", why: "duration-mismatch", evidence };
}

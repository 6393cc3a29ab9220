/**
 * NAME     compose-video: decides a clip's frame rate, speed, size and timecode
 * PURPOSE  An edit is cut on the clip's own frames, so its measured rate stands above any that a camera states.
 * SCOPE    videoOf. Pure.
 */
import { round3 } from "#page/lib/common/numbers.ts";
import { rational, rationalText, sameRational } from "../../fcp/media-time.ts";
import type { Track } from "../boxes/index.ts";
import type { FrameRate } from "../camera-xml.ts";
import { ltcFrames } from "./clock-and-place.ts";
import { metaText, type Sources } from "./evidence.ts";
import { MAX_LIST } from "./take.ts";
import { sttsRate, type TrackRate } from "./track-rate.ts";
import type { PlaybackIntent, VideoFacts } from "./types.ts";

/**
 * Serves both as the metadata key and as the end of the source name.
 */
const FULL_RATE = "full-frame-rate-playback-intent";

/**
 * The conflicts array is passed down and filled by frameRate, then returned beside the facts. The
 * chosen fps also serves as the base for the playback intent, so it must be settled first.
 */
export function videoOf(sources: Sources): { video: VideoFacts; rateConflicts: string[] } {
  const { detail, picture, tc, xml } = sources;
  const conflicts: string[] = [];
  const measured = sttsRate(picture);
  const fps = frameRate(sources, measured, conflicts);
  const capture = xml?.capture_fps;
  const ltc = xml?.ltc;
  const format = picture?.entry?.format;
  const { width, height, size_from } = sizeOf(sources);
  return {
    video: {
      fps,
      capture_fps: capture
        ? { num: capture.num, den: capture.den, from: "camera-xml:captureFps" }
        : null,
      playback_intent: playbackIntent(sources, fps),
      vfr_segments: variableRate(measured),
      width,
      height,
      rotation: detail?.rotation ?? rotationOf(picture?.matrix ?? null),
      codec: detail?.codec ?? format ?? null,
      size_from,
      codec_from: detail?.codec ? "avfoundation" : format ? "stsd" : null,
      tc: tc && { ...tc, from: "tmcd" },
      ltc: ltc
        ? {
            tc: ltc.tc,
            frames: ltcFrames(ltc),
            num: ltc.num,
            den: ltc.den,
            drop: ltc.drop,
            half_step: ltc.half_step,
            from: "camera-xml:LtcChangeTable",
          }
        : null,
    },
    rateConflicts: conflicts,
  };
}

type SourcedRate = VideoFacts["fps"];

/**
 * Starts from the rate the file plays at. The rates stated by telemetry and camera XML can confirm
 * it, adding their names to "from", or disagree, adding a sentence to conflicts, but they do not
 * replace it.
 */
function frameRate(
  { media, klv, xml }: Sources,
  measured: TrackRate | null,
  conflicts: string[],
): SourcedRate {
  let fps = playedRate(rational(media?.fps), measured, conflicts);
  const stated = [
    { rate: klv?.facts.fps?.value, name: "telemetry:VFPS" },
    { rate: xml?.format_fps, name: "camera-xml:formatFps" },
  ];
  for (const { rate, name } of stated) {
    if (!rate) continue;
    // With no playing rate, the first stated one fills in, and the next is then compared with it.
    if (!fps) fps = { num: rate.num, den: rate.den, from: [name] };
    else if (sameRational(rate, fps)) fps.from.push(name);
    else
      conflicts.push(`${name} says ${rationalText(rate)}; the file plays at ${rationalText(fps)}`);
  }
  return fps;
}

/** The framework names the nearest standard rate, so a measured rate that is none stands above it. */
function playedRate(
  framework: FrameRate | null,
  measured: TrackRate | null,
  conflicts: string[],
): SourcedRate {
  if (!measured) return framework && { ...framework, from: ["avfoundation"] };
  const { rate, standard, segments } = measured;
  if (!framework) return { ...rate, from: ["stts"] };
  // Compared as fractions, and both sources are credited when they agree.
  if (sameRational(framework, rate)) return { ...rate, from: ["avfoundation", "stts"] };
  // A track with segments of differing rate is reported through vfr_segments, so its disagreement
  // with the framework is not written down as a conflict.
  if (segments.length > 0) return { ...rate, from: ["stts"] };

  const reads = `the frame durations read ${rationalText(rate)}`;
  const other = `the media framework reads ${rationalText(framework)}`;
  conflicts.push(`${reads}${standard ? "" : ", which is no standard rate"}; ${other}`);
  // When both are plausible the framework wins; a measured rate that is no standard one wins,
  // since the framework would have rounded it away. The conflict is recorded either way.
  return standard ? { ...framework, from: ["avfoundation"] } : { ...rate, from: ["stts"] };
}

/**
 * Compares the rate of capture with the rate of playback. Capture at 120 over a base of 30000/1001
 * gives 4.004, slow motion by that factor; capture at 1 over 25 gives 0.04, reported as fast
 * motion by 25.
 */
function playbackIntent({ xml, detail }: Sources, fps: SourcedRate): PlaybackIntent | null {
  const capture = xml?.capture_fps;
  const base = xml?.format_fps ?? fps;
  if (capture && base) {
    const ratio = (capture.num * base.den) / (capture.den * base.num);
    const from = "camera-xml:VideoFrame";
    if (ratio > 1.01) return { kind: "slow-motion-in-camera", factor: round3(ratio), from };
    if (ratio < 0.99) return { kind: "fast-motion-in-camera", factor: round3(1 / ratio), from };
    // The one percent margin lets 30 against 30000/1001, a ratio of 1.001, count as real time.
    return { kind: "real-time", factor: 1, from };
  }
  // Reached only when the XML gives no capture rate. This flag tells that the clip is slowed but
  // not by how much, so the factor is null.
  const full = metaText(detail, FULL_RATE);
  const from = `quicktime:${FULL_RATE}`;
  if (full === "1") return { kind: "real-time", factor: 1, from };
  return full === "0" ? { kind: "slow-motion", factor: null, from } : null;
}

function variableRate(measured: TrackRate | null): VideoFacts["vfr_segments"] {
  // The source name marks segments that come from an incomplete reading of the durations.
  const from = measured?.partial ? "stts:partial" : "stts";
  return (measured?.segments ?? [])
    .slice(0, MAX_LIST)
    .map(({ from_s, to_s, frames, rate }) => ({ from_s, to_s, frames, ...rate, from }));
}

function sizeOf({ media, picture }: Sources): Pick<VideoFacts, "width" | "height" | "size_from"> {
  const { width = null, height = null } = media ?? {};
  if (width && height) return { width, height, size_from: "avfoundation" };
  const { width: storedWidth, height: storedHeight } = picture?.entry ?? {};
  // Whatever single dimension the framework gave is kept, but no source is named.
  if (!storedWidth || !storedHeight) return { width, height, size_from: null };
  // The stored size is that before rotation, so a quarter turn swaps it: 3840 by 2160 is shown as
  // 2160 by 3840.
  return isQuarterTurn(picture?.matrix ?? null)
    ? { width: storedHeight, height: storedWidth, size_from: "stsd" }
    : { width: storedWidth, height: storedHeight, size_from: "stsd" };
}

function isQuarterTurn(matrix: Track["matrix"]): boolean {
  // No matrix counts as no turn. Taking the absolute value of b accepts turns in both directions.
  const [a, b] = matrix ?? [1, 0];
  return Math.abs(a) < 0.01 && Math.abs(Math.abs(b) - 1) < 0.01;
}

function rotationOf(matrix: Track["matrix"]): number | null {
  if (!matrix) return null;
  const [a, b] = matrix;
  // Snaps the angle to the nearest 90 degrees. For a = 0 and b = -1 it gives -90, which the next
  // line brings to 270.
  const turn = Math.round(Math.atan2(b, a) / (Math.PI / 2)) * 90;
  return (turn + 360) % 360;
}

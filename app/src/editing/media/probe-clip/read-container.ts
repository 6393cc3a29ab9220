/**
 * NAME     read-container: reads a recording's own boxes for its clip facts
 * PURPOSE  Each part is read on its own, so that a damaged one costs only its own facts.
 * SCOPE    readContainer. Never throws: what failed is a sentence in `problems`.
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import {
  type ByteReader,
  CAPS,
  type Movie,
  readBoxBody,
  readClipXmlBox,
  readMovie,
  readTrackSampleAt,
  readTrackSamples,
  type TimecodeStart,
  timecodeStart,
  type Track,
  trackSampleCount,
} from "../boxes/index.ts";
import { readHighlights, readTelemetry, type Telemetry } from "../telemetry-klv/index.ts";
import { failureText } from "./failure-text.ts";

export interface Container {
  movie: Movie | null;
  tc: TimecodeStart | null;
  /** The text of the camera's XML. */
  xml: string | null;
  highlights: number[] | null;
  klv: Telemetry | null;
  /** The first sample of the maker's own metadata track. */
  maker: Uint8Array | null;
}

/** The formats of two metadata tracks. */
const KLV_TRACK = "gpmd";
const PROTO_TRACK = "djmd";
/** How many later samples are searched for a position. A receiver often has no fix in the first seconds. */
const GPS_LOOKS = 6;
const MAX_MOVIE_PROBLEM = 140;

export const NO_CONTAINER: Container = {
  movie: null,
  tc: null,
  xml: null,
  highlights: null,
  klv: null,
  maker: null,
};

export function readContainer(reader: ByteReader, problems: string[]): Container {
  const step = <T>(name: string, read: () => T | null): T | null => {
    try {
      return read();
    } catch (error) {
      problems.push(`${name}: ${failureText(error)}`);
      return null;
    }
  };
  const movie = step("the file's boxes", () => readMovie(reader));
  if (!movie) return NO_CONTAINER;
  for (const problem of movie.problems)
    problems.push(`the file's boxes: ${cutText(problem, MAX_MOVIE_PROBLEM)}`);

  const trackOf = (format: string) => movie.tracks.find(({ entry }) => entry?.format === format);
  return {
    movie,
    tc: step("timecode", () => timecodeStart(reader, movie)),
    xml: step("clip metadata", () => readClipXmlBox(reader, movie)),
    highlights: step("highlight tags", () => {
      const box = movie.udta.get("HMMT");
      return box ? readHighlights(readBoxBody(reader, box, CAPS.udta)) : null;
    }),
    klv: step("telemetry", () => telemetryOf(reader, movie, trackOf(KLV_TRACK), problems)),
    maker: step("maker metadata", () => {
      const track = trackOf(PROTO_TRACK);
      return (track && readTrackSamples(reader, track, 1)[0]?.bytes) ?? null;
    }),
  };
}

export function telemetryOf(
  reader: ByteReader,
  { udta }: Pick<Movie, "udta">,
  track: Track | undefined,
  problems: string[],
): Telemetry | null {
  const box = udta.get("GPMF");
  if (!box && !track) return null;
  const settings = box ? readBoxBody(reader, box, CAPS.udta, true) : null;
  const samples = track ? readTrackSamples(reader, track) : [];
  const telemetry = readTelemetry({ settings, samples });
  if (!telemetry || telemetry.facts.gps || !track) return telemetry;
  try {
    const { gps, created_utc } = laterFix(reader, track, samples.length) ?? {};
    const found = { ...(gps && { gps }), ...(created_utc && { created_utc }) };
    return { ...telemetry, facts: { ...telemetry.facts, ...found } };
  } catch (error) {
    problems.push(`telemetry, later samples: ${failureText(error)}`);
    return telemetry;
  }
}

/** Looks at samples spread over the rest of the track, and returns the facts of the first with a position. */
function laterFix(reader: ByteReader, track: Track, start: number): Telemetry["facts"] | null {
  const count = trackSampleCount(reader, track);
  if (count <= start) return null;
  for (let look = 1; look <= GPS_LOOKS; look++) {
    const share = Math.floor(((count - start) * look) / (GPS_LOOKS + 1));
    const sample = readTrackSampleAt(reader, track, Math.min(count - 1, start + share));
    if (!sample) return null;
    const facts = readTelemetry({ settings: null, samples: [sample] })?.facts;
    if (facts?.gps) return facts;
  }
  return null;
}

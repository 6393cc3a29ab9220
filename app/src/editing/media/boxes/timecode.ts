/**
 * NAME     timecode: reads the timecode at which a movie starts
 */
import { rational } from "../../fcp/media-time.ts";
import type { ByteReader } from "./capped-reader.ts";
import type { Movie } from "./movie.ts";
import { sampleLocations } from "./samples.ts";

export interface TimecodeStart {
  start_frame: number;
  /** The timecode's own rate, in frames a second. */
  num: number;
  den: number;
  drop: boolean;
}

const TC_DROP = 0x1;
/** The samples count something, and are no time of day. */
const TC_COUNTER = 0x8;

export function timecodeStart(
  reader: ByteReader,
  { tracks }: Pick<Movie, "tracks">,
): TimecodeStart | null {
  const track = tracks.find(({ handler, entry }) => handler === "tmcd" && entry?.tmcd);
  const tmcd = track?.entry?.tmcd;
  if (!track || !tmcd || (tmcd.flags & TC_COUNTER) !== 0) return null;
  const rate = tmcd.timescale > 0 ? rational({ num: tmcd.timescale, den: tmcd.frame }) : null;
  if (!rate) return null;

  const [sample] = sampleLocations(reader, track, 1);
  const bytes = sample && sample.size >= 4 ? reader.read(sample.at, 4) : null;
  if (!bytes || bytes.length < 4) return null;
  return { start_frame: bytes.readUInt32BE(), ...rate, drop: (tmcd.flags & TC_DROP) !== 0 };
}

/**
 * NAME     compose-time-place: decides when and where a clip was filmed
 * PURPOSE  Clips of several cameras are put in order by their clocks, so a doubtful zone must show as one.
 * SCOPE    timeOf and gpsOf. Pure.
 */
import { isNumber } from "#main/shared/values.ts";
import { isoWithOffset, type WrittenDate } from "../camera-xml.ts";
import { filenameClock, iso6709 } from "./clock-and-place.ts";
import { metaText, type Sources } from "./evidence.ts";
import type { PlaceFacts, TimeFacts } from "./types.ts";

/**
 * The largest time a JavaScript Date can hold, in milliseconds. Beyond it toISOString throws a
 * RangeError.
 */
const MAX_DATE_MS = 8.64e15;

/**
 * Tries the clocks from strongest to weakest and returns the first that reads: satellite,
 * QuickTime date, camera XML, file name, movie header. Satellite time is UTC only, so local time
 * and offset stay null.
 */
export function timeOf(sources: Sources): TimeFacts | null {
  const { klv, xml, file, movie } = sources;
  const satellite = klv?.facts.created_utc;
  if (satellite)
    return {
      created_utc: satellite.value,
      local: null,
      offset: null,
      tz_source: "gps-utc",
      confidence: "high",
      from: satellite.from,
    };
  const written = quickTimeDate(sources) ?? (xml?.created && cameraXmlDate(xml.created));
  if (written) return written;

  const named = filenameClock(file);
  if (named) return unzoned(named, "camera-clock", "filename");
  // A missing or zero header time becomes 0 and gives null, not a false date.
  const created_ms = (movie?.header?.created_s ?? 0) * 1000;
  if (!(created_ms > 0) || created_ms > MAX_DATE_MS) return null;
  // The cut drops the milliseconds and the "Z", as "2026-09-13T08:14:22.000Z" becomes
  // "2026-09-13T08:14:22", because the zone is not proven.
  return unzoned(new Date(created_ms).toISOString().slice(0, 19), "low", "mvhd");
}

function quickTimeDate({ detail, family }: Sources): TimeFacts | null {
  const own = metaText(detail, "creationdate");
  // The camera's own item is chosen over the common one before parsing, so an own date that does
  // not parse leads to null here and timeOf moves on.
  const date = isoWithOffset(own ?? metaText(detail, "common.creationDate") ?? "");
  if (!date) return null;
  const from = own ? "quicktime:creationdate" : "quicktime:common";
  // These cameras write their local clock as if it were UTC.
  const isUnproven = family === "maker-proto" && date.offset === "+00:00";
  if (isUnproven) return unzoned(date.local, "camera-clock", from);
  return writtenTime(date, family === "phone" ? "high" : "medium", from);
}

function cameraXmlDate(date: WrittenDate): TimeFacts {
  return writtenTime(date, "medium", "camera-xml:CreationDate");
}

function writtenTime(
  { utc, local, offset }: WrittenDate,
  confidence: "high" | "medium",
  from: string,
): TimeFacts {
  // Without an offset the UTC instant is unknown, so the stated confidence is dropped too.
  if (offset === null) return unzoned(local, "camera-clock", from);
  return { created_utc: utc, local, offset, tz_source: "file", confidence, from };
}

/**
 * Leaves created_utc null, so a bare clock reading cannot pass for an instant comparable across
 * cameras.
 */
function unzoned(local: string, confidence: "camera-clock" | "low", from: string): TimeFacts {
  return { created_utc: null, local, offset: null, tz_source: "unknown", confidence, from };
}

export function gpsOf({ klv, maker, detail }: Sources): PlaceFacts | null {
  const satellite = klv?.facts.gps;
  if (satellite) {
    const { lat, lon, alt } = satellite.value;
    return { lat, lon, alt: isNumber(alt) ? alt : null, from: satellite.from };
  }
  if (maker?.gps) {
    const { lat, lon, from } = maker.gps;
    return { lat, lon, alt: null, from };
  }
  const own = metaText(detail, "location.ISO6709");
  // As with dates, the common item is read only when the own one is absent, not when it fails to
  // parse.
  const place = iso6709(own ?? metaText(detail, "common.location") ?? "");
  return place && { ...place, from: own ? "quicktime:location.ISO6709" : "quicktime:common" };
}

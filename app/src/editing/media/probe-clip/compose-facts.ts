/**
 * NAME     compose-facts: turns all that was read of a recording into its facts
 * PURPOSE  Sources are ranked. The strongest one that gives a fact decides it, and disagreement is written down.
 * SCOPE    composeFacts. Pure.
 */
import { isCount } from "#main/shared/values.ts";
import type { SampleEntry } from "../boxes/index.ts";
import { type CameraFamily, type ColourEvidence, decideEncoding } from "../encoding/index.ts";
import { gpsOf, timeOf } from "./compose-time-place.ts";
import { videoOf } from "./compose-video.ts";
import { type ClipEvidence, metaText, type Sources } from "./evidence.ts";
import { MAX_LIST, takeOf } from "./take.ts";
import type { AudioFacts, CameraFacts, MediaFacts, TelemetrySummary } from "./types.ts";

export const FACTS_VERSION = 2;
/**
 * Conflicts and problems are each cut to this length on their own.
 */
const MAX_SENTENCES = 16;
/** These set their clocks from the network. */
const PHONE_MAKES = new Set(["apple"]);
/**
 * The make to report when a recording is known by its telemetry or maker format and not by a make
 * written in the file.
 */
const FORMAT_MAKERS = { "telemetry-klv": "GoPro", "maker-proto": "DJI" } as const;

/**
 * Lays the given evidence over empty defaults, so a caller passes only the sources it read. A key
 * passed as undefined would still replace its default, so leave it out instead. Picture and family
 * are worked out before the rest because the encoding, camera, time and video steps read them from
 * the shared sources.
 */
export function composeFacts(given: Partial<ClipEvidence> & { file: string }): MediaFacts {
  const evidence = { ...NOTHING_READ, ...given };
  const { file, bytes, mtime, klv, movie, siblings, problems } = evidence;
  // The first video track stands for the whole clip; later ones are not looked at.
  const picture = movie?.tracks.find(({ handler }) => handler === "vide") ?? null;
  const sources: Sources = { ...evidence, picture, family: familyOf(evidence) };
  const { encoding, colourConflicts } = encodingOf(sources);
  const { video, rateConflicts } = videoOf(sources);
  const stabilisation = klv?.facts.stabilisation;
  return {
    v: FACTS_VERSION,
    file,
    bytes: isCount(bytes) ? bytes : null,
    mtime,
    ...durationOf(sources),
    take: takeOf(file, siblings),
    camera: cameraOf(sources),
    family: sources.family,
    encoding,
    video,
    audio: audioOf(sources),
    time: timeOf(sources),
    gps: gpsOf(sources),
    telemetry: telemetrySummary(sources),
    stabilisation: stabilisation
      ? { in_camera: stabilisation.value, from: stabilisation.from }
      : null,
    ...protectionOf(sources),
    removable_volume: isOnVolume(file),
    volume_from: "path",
    assumed: [],
    conflicts: [...colourConflicts, ...rateConflicts].slice(0, MAX_SENTENCES),
    problems: problems.slice(0, MAX_SENTENCES),
  };
}

/**
 * Null means not read, which the steps below keep apart from a source that was read and said no.
 */
const NOTHING_READ: Omit<ClipEvidence, "file"> = {
  bytes: null,
  mtime: null,
  media: null,
  detail: null,
  movie: null,
  tc: null,
  xml: null,
  klv: null,
  highlights: null,
  maker: null,
  siblings: null,
  stats: null,
  problems: [],
};

/** The facts of the same recording under another path, or among other files. */
export function factsAt(
  facts: MediaFacts,
  file: string,
  siblings: readonly string[] | null,
): MediaFacts {
  // The copy is shallow: nested records such as video and camera are shared with the facts passed
  // in, so changing one in place changes both.
  return { ...facts, file, take: takeOf(file, siblings), removable_volume: isOnVolume(file) };
}

/** True for a memory card or an external drive of a Mac. */
function isOnVolume(file: string): boolean {
  // A folder or file must follow the volume name: "/Volumes/CARD/a.mp4" matches, "/Volumes/a.mp4"
  // does not.
  return /^\/Volumes\/[^/]+\//.test(file);
}

/**
 * The order matters when a file carries several sources: camera XML beats telemetry, and telemetry
 * beats maker metadata. Only without all three is the make consulted, compared in lower case, so
 * "Apple" gives "phone". Any other make gives null.
 */
export function familyOf({ xml, klv, maker, detail }: ClipEvidence): CameraFamily | null {
  if (xml) return "camera-xml";
  if (klv) return "telemetry-klv";
  if (maker) return "maker-proto";
  const make = metaText(detail, "make") ?? metaText(detail, "common.make");
  return make && PHONE_MAKES.has(make.toLowerCase()) ? "phone" : null;
}

function encodingOf(sources: Sources): {
  encoding: MediaFacts["encoding"];
  colourConflicts: string[];
} {
  const { media, picture } = sources;
  // Without a parsed video track, a nonzero track count, width or rate from the media framework is
  // enough to show that there is a picture. A sound-only recording gets no encoding instead of a
  // guessed one.
  const hasPicture = picture ?? (media?.video_tracks || media?.width || media?.fps);
  if (!hasPicture) return { encoding: null, colourConflicts: [] };
  const { conflicts, ...encoding } = decideEncoding(colourEvidence(sources));
  return { encoding, colourConflicts: conflicts };
}

/**
 * Gathers the colour evidence of each source side by side, without choosing between them;
 * decideEncoding does that. A missing xml or klv stays null as a whole, so it differs from one
 * that is present but names no profile. A bit depth of 0 counts as unknown.
 */
function colourEvidence({ family, detail, picture, xml, klv, stats }: Sources): ColourEvidence {
  const entry: Partial<SampleEntry> = picture?.entry ?? {};
  const { profile, protune } = klv?.facts ?? {};
  return {
    family,
    container: detail ? { ...detail.color, hdr: detail.hdr } : {},
    colr: entry.colr ?? null,
    bits: entry.bits || null,
    dolby_vision: entry.dolby_vision === true,
    xml: xml && { gamma: xml.gamma, primaries: xml.primaries, coding: xml.coding },
    klv: klv && { profile: profile?.value ?? null, protune: protune?.value ?? null },
    stats,
  };
}

function durationOf({ media, movie }: Sources): Pick<MediaFacts, "duration_s" | "duration_from"> {
  // A duration of 0 counts as missing here, so the movie header gets its turn.
  if (media?.duration_s) return { duration_s: media.duration_s, duration_from: "avfoundation" };
  const { duration, timescale } = movie?.header ?? {};
  if (!duration || !timescale) return { duration_s: null, duration_from: null };
  // The header counts in ticks of its timescale: 100,100 ticks at 30,000 a second give 3.336667 s,
  // rounded to the microsecond.
  return { duration_s: Math.round((duration / timescale) * 1e6) / 1e6, duration_from: "mvhd" };
}

/**
 * Takes the whole record from the first source that names a camera. Make, model and serial are not
 * combined across sources, so "from" holds for all of them, apart from a make that follows from
 * the format. The common QuickTime items rank below telemetry and maker metadata.
 */
export function cameraOf({ xml, klv, maker, detail, family }: Sources): CameraFacts | null {
  const device = xml?.camera;
  // Either one is enough to settle the camera, even if the other is empty.
  if (device?.model || device?.make) {
    const { make, model, serial } = device;
    return { make, model, serial, from: "camera-xml:Device" };
  }
  const quickTime = { make: metaText(detail, "make"), model: metaText(detail, "model") };
  if (quickTime.make || quickTime.model)
    return { ...quickTime, serial: null, from: "quicktime:make" };

  const { model, serial } = klv?.facts ?? {};
  if (model)
    return {
      make: FORMAT_MAKERS["telemetry-klv"],
      model: model.value,
      serial: serial?.value ?? null,
      from: model.from,
    };
  if (maker?.model)
    return {
      make: FORMAT_MAKERS["maker-proto"],
      model: maker.model.value,
      serial: maker.serial?.value ?? null,
      from: maker.model.from,
    };

  const common = {
    make: metaText(detail, "common.make"),
    model: metaText(detail, "common.model"),
  };
  if (common.make || common.model) return { ...common, serial: null, from: "quicktime:common" };
  // With no name found anywhere, the format alone still tells the make, so model and serial stay
  // null. Other families give no camera at all.
  if (family !== "telemetry-klv" && family !== "maker-proto") return null;
  const from = family === "maker-proto" ? `maker-proto:${maker?.protocol}` : "telemetry";
  return { make: FORMAT_MAKERS[family], model: null, serial: null, from };
}

function audioOf({ media, movie }: Sources): AudioFacts | null {
  // A count of 0 is an answer and stands; only null sends the question on to the movie's own
  // tracks.
  if (media && media.audio_tracks !== null) {
    const { audio_tracks: tracks, audio_channels: channels, audio_rate: rate } = media;
    return { tracks, channels, rate, from: "avfoundation" };
  }
  if (!movie) return null;
  const sound = movie.tracks.filter(({ handler }) => handler === "soun");
  // All sound tracks are counted, but channels and rate describe the first one only.
  const { channels = null, rate = null } = sound[0]?.entry ?? {};
  return { tracks: sound.length, channels, rate, from: "stsd" };
}

/**
 * Telemetry outranks maker metadata, which can only tell whether accelerometer values exist.
 * Highlights are kept whichever source wins.
 */
function telemetrySummary({ klv, maker, highlights }: Sources): TelemetrySummary | null {
  const hilights_ms = (highlights ?? []).slice(0, MAX_LIST);
  if (klv) return { ...klv.sensors, hilights_ms, from: "telemetry" };
  const from = maker ? `maker-proto:${maker.protocol}` : "udta:HMMT";
  // Highlights alone are enough for a summary; with no source and no highlights there is none.
  if (!maker && hilights_ms.length === 0) return null;
  return { gyro: null, accel: maker?.accel ?? null, faces: null, hilights_ms, from };
}

function protectionOf({
  detail,
  movie,
}: Sources): Pick<MediaFacts, "protected" | "protected_from"> {
  // Protection found by either source wins, so the framework's "false" is used only after the
  // movie's tracks have been checked. A parsed movie without a protected track also gives false,
  // and null means that neither source could tell.
  if (detail?.protected) return { protected: true, protected_from: "avfoundation" };
  if (movie?.tracks.some(({ entry }) => entry?.protected))
    return { protected: true, protected_from: "stsd" };
  if (detail?.protected === false) return { protected: false, protected_from: "avfoundation" };
  return movie
    ? { protected: false, protected_from: "stsd" }
    : { protected: null, protected_from: null };
}

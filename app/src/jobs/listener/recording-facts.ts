/**
 * NAME     recording-facts: reads what a recording is, before an edit of it is planned
 * PURPOSE  The facts decide the project's timebase, so a wrong one becomes a wrong edit.
 * SCOPE    probeRecording, probeSound
 * NOTES    A fact is read, or assumed and named, or left empty. The frame rate is never assumed.
 */
import type { RecordingFacts } from "#main/shared/video-wire.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { probeMedia, type ProbeDeps, type ProbeFacts } from "./media-probe.ts";
import { readStartTimecode } from "./start-timecode.ts";

const ASSUMED = { width: 1080, height: 1920, audio_rate: 48_000, audio_channels: 2 };
const SOUND_KEYS = ["kMDItemAudioSampleRate", "kMDItemAudioChannelCount"];
const PICTURE_KEYS = ["kMDItemPixelWidth", "kMDItemPixelHeight"];

/** The facts that the system's metadata index knows. */
export type IndexFacts = Record<
  "duration_s" | "width" | "height" | "audio_rate" | "audio_channels",
  number | null
>;
export type SoundFacts = Pick<
  RecordingFacts,
  "duration_s" | "audio_rate" | "audio_channels" | "assumed"
>;
/** Without a frame rate, a recording can't be edited. */
export type ProbedRecording = Omit<RecordingFacts, "fps"> & { fps: string | null };

type Deps = ProbeDeps & {
  /** The frame rate, when the caller knows it. */
  fps?: string | null;
  /** The recording is only looked at, not edited by what is said in it. */
  maybeSilent?: boolean;
};

/** Rejects with a sentence for the user. */
export async function probeRecording(file: string, deps: Deps): Promise<ProbedRecording> {
  const { media, reason } = await asked(file, deps);
  const isWhole = media?.duration_s && media.width && media.height && hasSound(media);
  const index = isWhole ? null : await indexFacts(file, [...PICTURE_KEYS, ...SOUND_KEYS], deps);

  const duration_s = media?.duration_s ?? index?.duration_s;
  if (!duration_s) throw new Error(unopened("as a movie", reason, deps));
  if (media?.audio_tracks === 0 && !deps.maybeSilent)
    throw new Error("the recording has no sound to edit by");
  if (media?.video_tracks === 0) throw new Error("the recording has no picture to edit");

  // Both sides come from one reader, or they could be of different pictures.
  const size = [media, index].find((it) => it?.width && it.height);
  const assumed: RecordingFacts["assumed"] = size ? [] : ["size"];
  const fps = deps.fps || media?.fps || null;
  const timecode = fps ? readStartTimecode(file) : null;
  return {
    duration_s,
    width: Math.round(size?.width ?? ASSUMED.width),
    height: Math.round(size?.height ?? ASSUMED.height),
    ...soundOf(media, index, assumed),
    fps,
    assumed,
    ...((media?.audio_tracks ?? 0) > 1 && { audio_tracks: media?.audio_tracks ?? 0 }),
    ...(timecode && { tc_start_s: timecode.tc_start_s }),
  };
}

/** Reads a separate recording that plays as the voice. */
export async function probeSound(file: string, deps: ProbeDeps): Promise<SoundFacts> {
  const { media, reason } = await asked(file, deps);
  const isWhole = media?.duration_s && hasSound(media);
  const index = isWhole ? null : await indexFacts(file, SOUND_KEYS, deps);
  const duration_s = media?.duration_s ?? index?.duration_s;
  if (!duration_s) throw new Error(unopened("as sound", reason, deps));
  if (media?.audio_tracks === 0) throw new Error("the recording has no sound");
  const assumed: RecordingFacts["assumed"] = [];
  return { duration_s, ...soundOf(media, index, assumed), assumed };
}

const hasSound = ({ audio_rate, audio_channels }: ProbeFacts): boolean =>
  !!audio_rate && !!audio_channels;

async function asked(file: string, deps: ProbeDeps) {
  try {
    return { media: await probeMedia(file, deps), reason: "" };
  } catch (error) {
    return { media: null, reason: errorMessage(error) }; // the index may still know the file
  }
}

function soundOf(
  media: ProbeFacts | null,
  index: IndexFacts | null,
  assumed: RecordingFacts["assumed"],
): Pick<RecordingFacts, "audio_rate" | "audio_channels"> {
  const rate = media?.audio_rate || index?.audio_rate;
  const channels = media?.audio_channels || index?.audio_channels;
  if (!rate) assumed.push("audio rate");
  if (!channels) assumed.push("audio channels");
  return {
    audio_rate: Math.round(rate || ASSUMED.audio_rate),
    audio_channels: Math.round(channels || ASSUMED.audio_channels),
  };
}

function unopened(how: string, reason: string, { platform }: ProbeDeps): string {
  const computer = platform.id === "windows" ? "this PC" : "this Mac";
  return `${computer} could not open it ${how}${reason && ` (${reason})`}`;
}

async function indexFacts(
  file: string,
  keys: readonly string[],
  { platform, run }: ProbeDeps,
): Promise<IndexFacts | null> {
  if (!platform.apps.toolPath("mdls")) return null;
  const names = ["kMDItemDurationSeconds", ...keys].flatMap((key) => ["-name", key]);
  try {
    const { stdout } = await platform.apps.tool("mdls", [...names, file], run ? { run } : {});
    return mdlsFacts(stdout);
  } catch {
    return null; // a file on a network share is not indexed
  }
}

export function mdlsFacts(text: string): IndexFacts {
  const read = (key: string) => {
    const [, digits] = new RegExp(String.raw`^${key}\s*=\s*([\d.]+)`, "m").exec(text) ?? [];
    return Number(digits) > 0 ? Number(digits) : null;
  };
  return {
    duration_s: read("kMDItemDurationSeconds"),
    width: read("kMDItemPixelWidth"),
    height: read("kMDItemPixelHeight"),
    audio_rate: read("kMDItemAudioSampleRate"),
    audio_channels: read("kMDItemAudioChannelCount"),
  };
}

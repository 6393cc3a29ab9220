/**
 * NAME     media-tools: the Mac's media converters and its media framework's answers, from ffmpeg
 * PURPOSE  A recording can be read and heard on any system.
 * NOTES    Takes only the arguments that the app uses, and fails on others as the real tools do.
 */
import { spawnSync } from "node:child_process";
import { parseRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import { FFMPEG, FFPROBE } from "../media-programs.ts";

/**
 * Takes the arguments after the tool's name and gives back what it printed. Null means failure,
 * while a converter that succeeds may print nothing, so compare the result with null and don't
 * test it for truth.
 */
type Tool = (args: string[]) => string | null;

function ran(program: string, args: string[]): string | null {
  // spawnSync doesn't throw when the program can't be started or is killed by a signal. The status
  // is then null, which counts as failure here.
  const { status, stdout } = spawnSync(program, args, { encoding: "utf8" });
  return status === 0 ? stdout : null;
}

/**
 * The -y lets ffmpeg overwrite an existing output without asking, so avconvert can accept
 * --replace without reading it.
 */
const ffmpeg = (...args: string[]): string | null => ran(FFMPEG, ["-v", "error", "-y", ...args]);

function option(args: string[], name: string): string | null {
  const at = args.indexOf(name);
  // Gives null both for a missing option and for one that stands last with no value after it.
  return at < 0 ? null : (args[at + 1] ?? null);
}

/**
 * Captures the sample rate, so "LEI16@16000" gives "16000". For any other format the rate stays
 * undefined and afconvert fails.
 */
const LPCM = /^LEI16@(\d+)$/;

export const mediaTools: ReadonlyMap<string, Tool> = new Map<string, Tool>([
  [
    "avconvert",
    (args) => {
      const [source, output] = [option(args, "--source"), option(args, "--output")];
      if (!source || !output || option(args, "--preset") !== "PresetAppleM4A") return null;
      return ffmpeg("-i", source, "-vn", "-c:a", "aac", output);
    },
  ],
  [
    "afconvert",
    (args) => {
      // The two files are found by position, so every option has to come before them.
      const [source, output] = args.slice(-2);
      const [, rate] = LPCM.exec(option(args, "-d") ?? "") ?? [];
      const channels = option(args, "-c");
      if (!source || !output || !rate || option(args, "-f") !== "WAVE") return null;
      // ffmpeg would read such a file without complaint, so the refusal has to be made here,
      // before the conversion.
      if (isPcmInMp4(source)) return null;
      // Without -c no channel count is passed on.
      const mix = channels ? ["-ac", channels] : [];
      return ffmpeg("-i", source, "-vn", ...mix, "-ar", rate, "-c:a", "pcm_s16le", output);
    },
  ],
  ["mdls", indexed],
]);

interface Shown {
  streams?: UnknownRecord[];
  format?: UnknownRecord;
}

function shownOf(file: string): Shown {
  const shown = ["-show_format", "-show_streams", "-of", "json"];
  return parseRecord(ran(FFPROBE, ["-v", "error", ...shown, file]) ?? "") ?? {};
}

/** Many cameras write such files. Only the media framework opens them. */
function isPcmInMp4(file: string): boolean {
  // The name is tested first, which spares other files a probe. The same sound in a .mov is
  // therefore accepted.
  if (!/\.mp4$/i.test(file)) return false;
  const { streams = [] } = shownOf(file);
  return streams.some(({ codec_name }) => toText(codec_name).startsWith("pcm_"));
}

/** What the metadata index knows of a file, in the order asked for. */
function indexed(args: string[]): string | null {
  const file = args.at(-1) ?? "";
  const { streams = [], format } = shownOf(file);
  // An unreadable file fails as a whole, unlike a single unknown fact, which is printed as
  // "(null)" below.
  if (!format) return null;
  // Takes the first stream of the type. The empty object lets a movie without sound or picture
  // give undefined facts instead of throwing.
  const ofType = (type: string) => streams.find(({ codec_type }) => codec_type === type) ?? {};
  const [video, sound] = [ofType("video"), ofType("audio")];
  const known = new Map<string, unknown>([
    ["kMDItemDurationSeconds", format["duration"]],
    ["kMDItemPixelWidth", video["width"]],
    ["kMDItemPixelHeight", video["height"]],
    ["kMDItemAudioSampleRate", sound["sample_rate"]],
    ["kMDItemAudioChannelCount", sound["channels"]],
  ]);
  // Keeps each argument that directly follows a -name, so the answers come in the order asked,
  // repeats included.
  const asked = args.filter((_, at) => args[at - 1] === "-name");
  return asked
    .map((name) => `${name.padEnd(24)} = ${toText(known.get(name)) || "(null)"}\n`)
    .join("");
}

/** What the app's own probe script prints about a file. */
export function probed(file: string): string {
  const shown = ["-show_format", "-show_streams", "-of", "json"];
  const { streams, format } =
    parseRecord(ran(FFPROBE, ["-v", "error", ...shown, file]) ?? "") ?? {};
  // A caller gets an exception here, where the tools above would return null.
  if (!Array.isArray(streams)) throw new Error("The file is damaged or is no movie.");
  const ofType = (type: string): UnknownRecord[] =>
    streams.filter((stream) => stream?.codec_type === type);
  const [videos, sounds] = [ofType("video"), ofType("audio")];
  const [video, sound] = [videos[0], sounds[0]];
  // The time becomes a whole count of microseconds, so "2.04" gives 2040000 over a scale of
  // 1000000.
  const microseconds = Math.round(Number(Object(format).duration) * 1e6);
  // The picture and sound fields are left out entirely when the file has no such stream. With
  // several, the first one describes them all.
  return JSON.stringify({
    duration: [String(microseconds), 1_000_000, 1],
    videoTracks: videos.length,
    audioTracks: sounds.length,
    ...(video && pictureOf(video)),
    ...(sound && {
      audioRate: Number(sound["sample_rate"]),
      audioChannels: sound["channels"],
    }),
    protected: false,
    meta: metadataOf(Object(format).tags),
  });
}

/** The framework answers for a damaged file, too. */
export function songProbed(file: string): string {
  // With only sound streams selected, the number of streams is the number of audio tracks.
  const shown = ["-show_format", "-show_streams", "-select_streams", "a", "-of", "json"];
  const { streams, format } =
    parseRecord(ran(FFPROBE, ["-v", "error", ...shown, file]) ?? "") ?? {};
  // Where probed throws, this reports a file that is not playable, with a duration and a track
  // count of zero.
  const isRead = Array.isArray(streams);
  const duration = isRead ? Number(Object(format).duration) : 0;
  const audioTracks = isRead ? streams.length : 0;
  return JSON.stringify({ protected: false, playable: isRead, duration_s: duration, audioTracks });
}

function pictureOf(video: UnknownRecord): UnknownRecord {
  // Rates come as fractions: "30000/1001" becomes 30000 and 1001, which gives about 29.97 frames a
  // second.
  const fraction = (name: string): number[] => toText(video[name]).split("/").map(Number);
  const [frames = 0, seconds = 1] = fraction("avg_frame_rate");
  // The frame duration is the rate turned over, so 30000/1001 is reported as 1001 over a scale of
  // 30000.
  const [shortest = 0, unit = 1] = fraction("r_frame_rate");
  const [width, height] = [Number(video["width"]), Number(video["height"])];
  const [a, b, c, d] = transformOf(video["side_data_list"]);
  const transfer = toText(video["color_transfer"]);
  // The display size is the stored size put through the transform and keeps its sign. A 1920 by
  // 1080 picture with [0, 1, -1, 0] gives [-1080, 1920]. A bit depth that is missing or zero
  // becomes null.
  return {
    fps: frames / seconds,
    frameDuration: [String(unit), shortest, 1],
    transform: [a, b, c, d],
    width,
    height,
    display: [a * width + c * height, b * width + d * height],
    codec: video["codec_tag_string"],
    color: {
      primaries: COLOUR_NAMES.get(toText(video["color_primaries"])) ?? null,
      transfer: COLOUR_NAMES.get(transfer) ?? null,
      matrix: COLOUR_NAMES.get(toText(video["color_space"])) ?? null,
      bits: Number(video["bits_per_raw_sample"]) || null,
      full: video["color_range"] === "pc",
    },
    hdr: transfer === "smpte2084" || transfer === "arib-std-b67",
  };
}

/** ffprobe's names, and those of the media framework. */
const COLOUR_NAMES: ReadonlyMap<string, string> = new Map([
  ["bt709", "ITU_R_709_2"],
  ["bt2020", "ITU_R_2020"],
  ["bt2020nc", "ITU_R_2020"],
  ["smpte2084", "SMPTE_ST_2084_PQ"],
  ["arib-std-b67", "ITU_R_2100_HLG"],
]);

/** ffprobe counts the turn against the clock. */
function transformOf(sideData: unknown): [a: number, b: number, c: number, d: number] {
  // Object() guards the search, because "in" throws on a value that is not an object.
  const turned = Array.isArray(sideData)
    ? sideData.find((data) => "rotation" in Object(data))
    : null;
  // The sign is flipped, so a rotation of -90 becomes a quarter turn forward and the result is [0,
  // 1, -1, 0].
  const angle = (-Number(turned?.rotation ?? 0) * Math.PI) / 180;
  // The cosine of a quarter turn comes out as a tiny fraction, not zero. Rounding gives the exact
  // 0 and 1 of right-angled turns.
  const [cos, sin] = [Math.round(Math.cos(angle)), Math.round(Math.sin(angle))];
  return [cos, sin, -sin, cos];
}

function metadataOf(tags: unknown): [key: string, value: unknown][] {
  // Object() turns missing tags into an empty list.
  return Object.entries(Object(tags)).filter(([key]) => key.startsWith("com.apple.quicktime."));
}

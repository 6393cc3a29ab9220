/**
 * NAME     media-tools: the Mac's media converters and its media framework's answers, from ffmpeg
 * PURPOSE  A recording can be read and heard on any system.
 * NOTES    Takes only the arguments that the app uses, and fails on others as the real tools do.
 */
import { spawnSync } from "node:child_process";
import { parseRecord, toText, type UnknownRecord } from "#main/shared/values.ts";

type Tool = (args: string[]) => string | null;

function ran(program: string, args: string[]): string | null {
  const { status, stdout } = spawnSync(program, args, { encoding: "utf8" });
  return status === 0 ? stdout : null;
}

const ffmpeg = (...args: string[]): string | null => ran("ffmpeg", ["-v", "error", "-y", ...args]);

function option(args: string[], name: string): string | null {
  const at = args.indexOf(name);
  return at < 0 ? null : (args[at + 1] ?? null);
}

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
      const [source, output] = args.slice(-2);
      const [, rate] = LPCM.exec(option(args, "-d") ?? "") ?? [];
      const channels = option(args, "-c");
      if (!source || !output || !rate || option(args, "-f") !== "WAVE") return null;
      const mix = channels ? ["-ac", channels] : [];
      return ffmpeg("-i", source, "-vn", ...mix, "-ar", rate, "-c:a", "pcm_s16le", output);
    },
  ],
]);

/** What the app's own probe script prints about a file. */
export function probed(file: string): string | null {
  const text = ran("ffprobe", [
    "-v",
    "error",
    "-show_format",
    "-show_streams",
    "-of",
    "json",
    file,
  ]);
  const { streams, format } = parseRecord(text ?? "") ?? {};
  if (!Array.isArray(streams)) return null;
  const ofType = (type: string): UnknownRecord[] =>
    streams.filter((stream) => stream?.codec_type === type);
  const [videos, sounds] = [ofType("video"), ofType("audio")];
  const [video, sound] = [videos[0], sounds[0]];
  const microseconds = Math.round(Number(Object(format).duration) * 1e6);
  const [num = 0, den = 1] = toText(video?.["avg_frame_rate"] ?? "")
    .split("/")
    .map(Number);
  return JSON.stringify({
    duration: [String(microseconds), 1_000_000, 1],
    videoTracks: videos.length,
    audioTracks: sounds.length,
    ...(video && {
      fps: num / den,
      frameDuration: [String(den), num, 1],
      transform: [1, 0, 0, 1],
      width: video["width"],
      height: video["height"],
      display: [video["width"], video["height"]],
      codec: video["codec_tag_string"],
    }),
    ...(sound && {
      audioRate: Number(sound["sample_rate"]),
      audioChannels: sound["channels"],
    }),
    protected: false,
    meta: [],
  });
}

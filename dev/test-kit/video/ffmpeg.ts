/**
 * NAME     ffmpeg: makes and reads media with programs that the app doesn't contain
 * PURPOSE  A movie that only our own reader can read proves nothing.
 */
import { execFileSync, type ExecFileSyncOptions } from "node:child_process";

const OPTIONS: ExecFileSyncOptions = {
  maxBuffer: 256 * 1024 * 1024,
  stdio: ["ignore", "pipe", "pipe"],
};

/**
 * Returns what ffmpeg writes to "pipe:1". The options are split at spaces, and each FILE in them
 * stands for the next file. A file that is left over is the output.
 */
export function ffmpeg(options: string, ...files: string[]): Buffer {
  return Buffer.from(execFileSync("ffmpeg", ffmpegArguments(options, files), OPTIONS));
}

export function ffmpegArguments(options: string, [...files]: readonly string[]): string[] {
  const named = options.split(" ").map((word) => (word === "FILE" ? (files.shift() ?? "") : word));
  return ["-v", "error", "-xerror", "-y", ...named, ...files];
}

export interface Probed {
  format: { duration: string };
  streams: (Record<string, unknown> & { codec_type: string })[];
  chapters: { start_time: string; end_time: string; tags?: { title?: string } }[];
}

export function ffprobe(file: string): Probed {
  const shown = ["-show_format", "-show_streams", "-show_chapters", "-of", "json"];
  const answer = execFileSync("ffprobe", ["-v", "error", ...shown, file], OPTIONS);
  const probed: Probed = JSON.parse(answer.toString());
  return probed;
}

/** Returns a digest for each decoded picture or stretch of sound, with the time at which it plays. */
export function decodedFrames(file: string, stream: "v" | "a"): string[] {
  const lines = ffmpeg(`-i FILE -map 0:${stream} -f framemd5 pipe:1`, file).toString();
  return lines.split("\n").filter((line) => /^\d/.test(line));
}

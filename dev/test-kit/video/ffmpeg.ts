/**
 * NAME     ffmpeg: makes and reads media with programs that the app doesn't contain
 * PURPOSE  A movie that only our own reader can read proves nothing.
 */
import { execFileSync, type ExecFileSyncOptions } from "node:child_process";
import { copyFileSync, statSync } from "node:fs";
import { extname } from "node:path";
import { FFMPEG, FFPROBE } from "#dev/stand-ins/media-programs.ts";
import { madeOnce } from "./made-once.ts";

const OPTIONS: ExecFileSyncOptions = {
  maxBuffer: 256 * 1024 * 1024,
  stdio: ["ignore", "pipe", "pipe"],
};

/** For such short media, threads cost more than they help: up to a third of the processor time. */
const ONE_THREAD = ["-threads", "1"];
const FILTERS = ["-filter_threads", "1", "-filter_complex_threads", "1"];

/**
 * Returns what ffmpeg writes to "pipe:1". The options are split at spaces, and each FILE in them
 * stands for the next file. A file that is left over is the output. One that is made from options
 * alone is made once, and copied from then on.
 */
export function ffmpeg(options: string, ...files: string[]): Buffer {
  const readsFile = options.includes("-i FILE") || files.length > 1;
  const program = readsFile ? FFMPEG : "ffmpeg"; // which makes footage with newer filters, too
  const run = (...used: string[]) =>
    Buffer.from(execFileSync(program, ffmpegArguments(options, used), OPTIONS));
  const [output] = files;
  if (!output || readsFile) return run(...files);
  copyFileSync(madeOnce([options], extname(output), run), output);
  return Buffer.alloc(0);
}

export function ffmpegArguments(options: string, [...files]: readonly string[]): string[] {
  const named = options.split(" ").map((word) => (word === "FILE" ? (files.shift() ?? "") : word));
  const inputs = [...named, ...files];
  const output = inputs.splice(-1);
  const first = ["-v", "error", "-xerror", "-y", ...FILTERS];
  return [...first, ...ONE_THREAD, ...inputs, ...ONE_THREAD, ...output];
}

export interface Probed {
  format: { duration: string };
  streams: (Record<string, unknown> & { codec_type: string })[];
  chapters: { start_time: string; end_time: string; tags?: { title?: string } }[];
}

/** What was read of each file, by its path and its state. */
const answers = new Map<string, string>();

/** Reads an unchanged file once, since a start of ffprobe takes a third of a second of processor time. */
export function ffprobe(file: string): Probed {
  const { ino, size, ctimeNs } = statSync(file, { bigint: true });
  const state = [file, ino, size, ctimeNs].join("|");
  const shown = ["-show_format", "-show_streams", "-show_chapters", "-of", "json"];
  const answer =
    answers.get(state) ??
    execFileSync(FFPROBE, ["-v", "error", ...shown, file], OPTIONS).toString();
  answers.set(state, answer);
  const probed: Probed = JSON.parse(answer);
  return probed;
}

/** Returns a digest for each decoded picture or stretch of sound, with the time at which it plays. */
export function decodedFrames(file: string, stream: "v" | "a"): string[] {
  const lines = ffmpeg(`-i FILE -map 0:${stream} -f framemd5 pipe:1`, file).toString();
  return lines.split("\n").filter((line) => /^\d/.test(line));
}

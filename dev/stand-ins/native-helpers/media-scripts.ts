/**
 * NAME     media-scripts: what the app's own scripts get from the Mac's media framework, from ffmpeg
 * SCOPE    mediaScript finds the stand-in for a script by its text
 */
import { writeFileSync } from "node:fs";
import { SIGNATURE_SCRIPT } from "#main/editing/frames/scripts/signatures.ts";
import { MEDIA_PROBE } from "#main/jobs/listener/probe-script.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { decodePictures, openRecording, pictureNumber, timeOf } from "./media-pictures.ts";
import { probed } from "./media-tools.ts";

type Script = (args: string[]) => string | Promise<string>;

/** Each throws what the real script reports as its error. */
const scripts: ReadonlyMap<string, Script> = new Map<string, Script>([
  [MEDIA_PROBE, ([file = ""]) => probed(file)],
  [SIGNATURE_SCRIPT, signatures],
]);

/** Returns null when osascript is not asked to run one of the app's media scripts. */
export function mediaScript(args: string[]): (() => string | Promise<string>) | null {
  const at = args.indexOf("-e") + 1;
  const script = scripts.get(args[at] ?? "");
  return script ? () => script(args.slice(at + 1)) : null;
}

type Picked = { number: number } | { error: string };

function pick(read: () => number): Picked {
  try {
    return { number: read() };
  } catch (error) {
    return { error: errorMessage(error) };
  }
}

const numbersOf = (picked: readonly Picked[]): number[] =>
  picked.flatMap((one) => ("number" in one ? [one.number] : []));

function signatures([file = "", out = "", request = ""]: string[]): string {
  const { w, h, frames }: { w: number; h: number; frames: number[][] } = JSON.parse(request);
  const recording = openRecording(file);
  const picked = frames.map((time) => pick(() => pictureNumber(recording, time)));
  const numbers = numbersOf(picked);
  const pixels = decodePictures(recording, numbers, [w, h], "rgba");
  writeFileSync(out, Buffer.concat(numbers.map((number) => pixels.get(number) ?? Buffer.alloc(0))));
  return JSON.stringify(
    picked.map((one) => ("number" in one ? { at: timeOf(recording, one.number) } : one)),
  );
}

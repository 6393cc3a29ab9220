/**
 * NAME     media-scripts: what the app's own scripts get from the Mac's media framework, from ffmpeg
 * SCOPE    mediaScript finds the stand-in for a script by its text
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { OverlayOptions, Sharp } from "sharp";
import { MUSIC_PROBE } from "#main/editing/analysis/song/probe.ts";
import { loadSharp } from "#dev/shell/load-sharp.ts";
import { FRAME_SAMPLER } from "#main/editing/analysis/skin/frame-sampler-script.ts";
import { QUALITY_SCRIPT } from "#main/editing/frames/scripts/quality.ts";
import { SHEET_SCRIPT } from "#main/editing/frames/scripts/sheet.ts";
import { STILL_SCRIPT } from "#main/editing/frames/scripts/stills.ts";
import { SIGNATURE_SCRIPT } from "#main/editing/frames/scripts/signatures.ts";
import { MEDIA_PROBE } from "#main/jobs/listener/probe-script.ts";
import { errorMessage } from "#main/shared/errors.ts";
import {
  decodePictures,
  openRecording,
  pictureNumber,
  type Recording,
  type Size,
  timeOf,
} from "./media-pictures.ts";
import { probed, songProbed } from "./media-tools.ts";

type Script = (args: string[]) => string | Promise<string>;

/** Each throws what the real script reports as its error. */
const scripts: ReadonlyMap<string, Script> = new Map<string, Script>([
  [MEDIA_PROBE, ([file = ""]) => probed(file)],
  [MUSIC_PROBE, ([file = ""]) => songProbed(file)],
  [SIGNATURE_SCRIPT, signatures],
  [QUALITY_SCRIPT, quality],
  [STILL_SCRIPT, stills],
  [SHEET_SCRIPT, sheet],
  [FRAME_SAMPLER, faces],
]);

/** Returns null when osascript is not asked to run one of the app's media scripts. */
export function mediaScript(args: string[]): (() => string | Promise<string>) | null {
  const at = args.indexOf("-e") + 1;
  const script = scripts.get(args[at] ?? "");
  return script ? () => script(args.slice(at + 1)) : null;
}

/** Each answers an item of its request with the number of a picture, or with the reason why there is none. */
type Picked = { number: number } | { error: string };

function pick(recording: Recording, time: readonly number[]): Picked {
  try {
    return { number: pictureNumber(recording, time) };
  } catch (error) {
    return { error: errorMessage(error) };
  }
}

const numbersOf = (picked: readonly Picked[]): number[] =>
  picked.flatMap((one) => ("number" in one ? [one.number] : []));

const entryOf = (recording: Recording, picked: Picked): object =>
  "number" in picked ? { at: timeOf(recording, picked.number) } : picked;

function signatures([file = "", out = "", request = ""]: string[]): string {
  const { w, h, frames }: { w: number; h: number; frames: number[][] } = JSON.parse(request);
  const recording = openRecording(file);
  const picked = frames.map((time) => pick(recording, time));
  const numbers = numbersOf(picked);
  const pictures = decodePictures(recording, numbers, [w, h], "rgba");
  writeFileSync(out, joined(numbers.map((number) => pictures.get(number))));
  return JSON.stringify(picked.map((one) => entryOf(recording, one)));
}

const joined = (parts: readonly (Buffer | undefined)[]): Buffer =>
  Buffer.concat(parts.map((part) => part ?? Buffer.alloc(0)));

interface FaceRequest {
  t: number;
  max: number;
  crop: [left: number, top: number, right: number, bottom: number] | null;
}

function faces([file = "", folder = "", request = ""]: string[]): string {
  const asked: FaceRequest[] = JSON.parse(request);
  const recording = openRecording(file);
  const plans = asked.map(({ t, max, crop }) => {
    const one = pick(recording, [Math.round(t * 1e6), 1_000_000]);
    if (!("number" in one)) return one;
    const full = max > 0 ? fitted(recording.size, [max, max]) : recording.size;
    const [left, top, right, bottom] = crop ?? [0, 0, 1, 1];
    const [x0, y0] = [Math.floor(left * full[0]), Math.floor(top * full[1])];
    const size: Size = [Math.ceil(right * full[0]) - x0, Math.ceil(bottom * full[1]) - y0];
    const part = `scale=${full.join(":")},crop=${size.join(":")}:${x0}:${y0}`;
    return { ...one, full, x0, y0, size, part };
  });
  /** One decode serves all pictures of the same part. */
  const decoded = new Map<string, ReturnType<typeof decodePictures>>();
  for (const plan of plans) {
    if (!("part" in plan) || decoded.has(plan.part)) continue;
    const same = plans.filter((other) => "part" in other && other.part === plan.part);
    const pictures = decodePictures(recording, numbersOf(same), plan.size, "rgba", plan.part);
    decoded.set(plan.part, pictures);
  }
  const answers = plans.map((plan, i) => {
    if (!("part" in plan)) return plan;
    const { number, full, x0, y0, size, part } = plan;
    const pixels = decoded.get(part)?.get(number);
    if (!pixels) return { error: "no picture" };
    const path = join(folder, `face-${i}.rgba`);
    writeFileSync(path, pixels);
    const [width, height] = size;
    return { file: path, width, height, full, x0, y0, at: timeOf(recording, number) };
  });
  return JSON.stringify(answers);
}

interface QualityRequest {
  w: number;
  h: number;
  cw: number;
  ch: number;
  items: { k: "p" | "c" | "e"; t: number[] }[];
}

function quality([file = "", out = "", request = ""]: string[]): string {
  const { w, h, cw, ch, items }: QualityRequest = JSON.parse(request);
  const recording = openRecording(file);
  const picked = items.map(({ k, t }): Picked => {
    const found = pick(recording, t);
    const isLast = "number" in found && found.number + 1 >= recording.starts.length;
    return k === "p" && isLast ? { error: "no picture" } : found;
  });
  const numbers = (kinds: string) =>
    numbersOf(picked.filter((_, i) => kinds.includes(items[i]?.k ?? "")));
  const whole = [...numbers("pe"), ...numbers("p").map((number) => number + 1)];
  const small = decodePictures(recording, whole, [w, h], "gray");
  const centre = `scale=min(iw\\,1280):-1,crop=min(iw\\,${cw}):min(ih\\,${ch})`;
  const crops = decodePictures(recording, numbers("c"), [cw, ch], "gray", centre);
  const parts = picked.flatMap((one, i) => {
    if (!("number" in one)) return [];
    const { number } = one;
    if (items[i]?.k === "c") return [crops.get(number)];
    return items[i]?.k === "p" ? [small.get(number), small.get(number + 1)] : [small.get(number)];
  });
  writeFileSync(out, joined(parts));
  return JSON.stringify(picked.map((one) => entryOf(recording, one)));
}

interface StillsRequest {
  long: number;
  maxBytes: number;
  quality: number[];
  frames: number[][];
}

async function stills([file = "", folder = "", request = ""]: string[]): Promise<string> {
  const { long, maxBytes, quality: qualities, frames }: StillsRequest = JSON.parse(request);
  const recording = openRecording(file);
  const picked = frames.map((time) => pick(recording, time));
  const size = fitted(recording.size, [long, long]);
  const pictures = decodePictures(recording, numbersOf(picked), size, "rgba");
  for (const [i, one] of picked.entries()) {
    const pixels = "number" in one ? pictures.get(one.number) : undefined;
    if (pixels)
      await saveJpeg(await raw(pixels, size), join(folder, `still-${i}.jpg`), qualities, maxBytes);
  }
  return JSON.stringify(picked.map((one) => entryOf(recording, one)));
}

interface SheetRequest extends Omit<StillsRequest, "long" | "frames"> {
  size: Size;
  font: number;
  bg: number;
  tiles: { f: number[]; box: [number, number, number, number]; label: string; file?: string }[];
}

async function sheet([file = "", out = "", request = ""]: string[]): Promise<string> {
  const { size, font, bg, maxBytes, quality: qualities, tiles }: SheetRequest = JSON.parse(request);
  const files = new Set(tiles.map((tile) => tile.file ?? file));
  const recordings = new Map([...files].map((one) => [one, openedOrError(one)] as const));
  const picked = tiles.map((tile): Picked => {
    const recording = recordings.get(tile.file ?? file);
    return recording && "starts" in recording ? pick(recording, tile.f) : { error: "no recording" };
  });

  const layers: OverlayOptions[] = [];
  for (const [own, recording] of recordings) {
    if (!("starts" in recording)) continue;
    const isOwn = (_: unknown, i: number) => (tiles[i]?.file ?? file) === own;
    const [, , width = 0, height = 0] = tiles[0]?.box ?? [];
    const shown = fitted(recording.size, [width, height], true);
    const pictures = decodePictures(recording, numbersOf(picked.filter(isOwn)), shown, "rgba");
    for (const [i, { box }] of tiles.entries()) {
      const one = picked[i];
      const pixels = one && "number" in one && isOwn(one, i) ? pictures.get(one.number) : undefined;
      if (!pixels) continue;
      const left = box[0] + Math.floor((width - shown[0]) / 2);
      const top = box[1] + Math.floor((height - shown[1]) / 2);
      layers.push({ input: await (await raw(pixels, shown)).png().toBuffer(), left, top });
    }
  }
  for (const { box, label } of tiles)
    layers.push({
      input: labelPicture(label, font),
      left: box[0],
      top: box[1] + box[3] - font - 4,
    });

  const grey = Math.round(bg * 255);
  const background = { r: grey, g: grey, b: grey };
  const [width, height] = size;
  const sharp = await loadSharp();
  const drawn = sharp({ create: { width, height, channels: 3, background } }).composite(layers);
  const pixels = await drawn.removeAlpha().raw().toBuffer();
  const whole = sharp(pixels, { raw: { width, height, channels: 3 } });
  const used = await saveJpeg(whole, out, qualities, maxBytes);
  const entries = picked.map((one, i) => {
    const recording = recordings.get(tiles[i]?.file ?? file);
    return recording && "starts" in recording ? entryOf(recording, one) : one;
  });
  return JSON.stringify({ tiles: entries, quality: used });
}

function openedOrError(file: string): Recording | { error: string } {
  try {
    return openRecording(file);
  } catch (error) {
    return { error: errorMessage(error) };
  }
}

function labelPicture(label: string, font: number): Buffer {
  const [width, height] = [Math.ceil(label.length * font * 0.62) + 8, font + 4];
  const letters = `font-family="DejaVu Sans" font-weight="bold" font-size="${font}" fill="#fff"`;
  const text = `<text x="4" y="${font - 1}" xml:space="preserve" ${letters}>${label}</text>`;
  const plate = `<rect width="100%" height="100%" fill="#000" fill-opacity="0.7"/>`;
  return Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${plate}${text}</svg>`,
  );
}

/** Keeps the shape. The framework never enlarges a picture that it decodes. */
function fitted([width, height]: Size, [maxWidth, maxHeight]: Size, canGrow = false): Size {
  const scale = Math.min(maxWidth / width, maxHeight / height, canGrow ? Infinity : 1);
  return [Math.round(width * scale), Math.round(height * scale)];
}

async function raw(pixels: Buffer, [width, height]: Size): Promise<Sharp> {
  const sharp = await loadSharp();
  return sharp(pixels, { raw: { width, height, channels: 4 } });
}

async function saveJpeg(
  picture: Sharp,
  path: string,
  qualities: readonly number[],
  maxBytes: number,
): Promise<number | undefined> {
  let jpeg = Buffer.alloc(0);
  for (const used of qualities) {
    jpeg = await picture
      .clone()
      .jpeg({ quality: Math.round(used * 100) })
      .toBuffer();
    if (jpeg.length > maxBytes && used !== qualities.at(-1)) continue;
    writeFileSync(path, jpeg);
    return used;
  }
  return undefined;
}

/**
 * NAME     render-cuts: makes the movie of a timeline, as the simulated editors export it
 * SCOPE    renderCuts
 */
import { execFile } from "node:child_process";
import { renameSync, rmSync, writeFileSync } from "node:fs";
import { extname } from "node:path";
import { promisify } from "node:util";
import { ffprobe } from "#dev/test-kit/video/ffmpeg.ts";
import type { Rational } from "#main/editing/fcp/media-time.ts";
import { drawMask, type Touch } from "./masked-picture.ts";

/** In seconds of their recordings. */
export interface Cut {
  file: string;
  from: number;
  to: number;
  isSilent?: boolean;
  gain_db?: number;
  /** Its picture grows from the middle, and fills the frame. */
  scale?: number;
  /** Changes to parts of its picture, one after the other. */
  touches?: readonly Touch[];
}
/** Plays while the cuts do: its picture over theirs, its sound beside theirs. */
export interface Connected extends Cut {
  /** In seconds of the movie. */
  at: number;
  hasPicture: boolean;
  hasSound: boolean;
}
export interface DrawnTitle {
  text: string;
  /** In seconds of the movie. */
  from: number;
  to: number;
  /** From the middle, in heights of the frame, to the right and up. */
  x: number;
  y: number;
  /** In heights of the frame. */
  size: number;
  /** It begins at its place. Others have their middle there. */
  isLeft: boolean;
}
export interface Timeline {
  cuts: readonly Cut[];
  connected: readonly Connected[];
  titles?: readonly DrawnTitle[];
  frame: Rational;
  /** "width:height". Recordings of any shape fit into it. Default: each keeps its own. */
  size?: string;
  /** A `.cube` file that grades the movie. */
  lut?: string;
}

/** The file appears once it is whole. */
export async function renderCuts(file: string, timeline: Timeline): Promise<void> {
  const { cuts, connected, frame } = timeline;
  const enlarged = cuts.find(({ scale }) => scale);
  const size = timeline.size ?? (enlarged && sizeOf(enlarged));
  const partial = `${file}.part${extname(file)}`;
  const inputs = [...cuts, ...connected].flatMap((cut) => ["-threads", "1", "-i", cut.file]);
  const coded = `-filter_complex_threads 1 -map [v] -map [a] -r ${frame.den}/${frame.num} -c:v libx264 -preset ultrafast -crf 18 -threads 1 -pix_fmt yuv420p -c:a aac`;
  const { titles = [] } = timeline;
  const texts = titles.map((title, at) => {
    const text = `${partial}.${at}.txt`;
    writeFileSync(text, title.text);
    return text;
  });
  const masks = cuts.map((cut, at) => {
    const [touch] = cut.touches ?? [];
    const mask = `${partial}.${at}.pgm`;
    if (!touch) return "";
    writeFileSync(mask, drawMask(touch.shapes, sizeOf(cut)));
    return mask;
  });
  const parts = { texts, masks };
  const graph = ["-filter_complex", graphOf({ ...timeline, ...(size && { size }) }, parts)];
  const args = ["-v", "error", "-y", ...inputs, ...graph, ...coded.split(" "), partial];
  try {
    await promisify(execFile)("ffmpeg", args);
  } finally {
    for (const made of [...texts, ...masks.filter(Boolean)]) rmSync(made);
  }
  renameSync(partial, file);
}

function sizeOf({ file }: Cut): string {
  const picture = ffprobe(file).streams.find((stream) => stream.codec_type === "video");
  return `${String(picture?.["width"])}:${String(picture?.["height"])}`;
}

/** Read twice by ffmpeg, so an apostrophe is escaped twice. */
const quoted = (path: string): string => `'${path.replace(/'/g, String.raw`'\\\''`)}'`;

function drawn({ from, to, x, y, size, isLeft }: DrawnTitle, text: string): string {
  const left = isLeft ? `w/2+${x}*h` : `w/2+${x}*h-text_w/2`;
  return (
    `drawtext=textfile=${quoted(text)}:expansion=none:font=Sans:fontcolor=white:borderw=1:fontsize=h*${size}` +
    `:x=${left}:y=h/2-${y}*h-text_h/2:enable='between(t,${from},${to})'`
  );
}

/** Ends with the label of the changed picture. */
function touchedPicture(cut: string, id: string, touches: readonly Touch[], mask: string): string {
  const held = touches.map((_, at) => `[${id}m${at}]`).join("");
  const steps = touches.map(
    ({ filter }, at) =>
      `[${id}p${at}]split[${id}a${at}][${id}b${at}];[${id}b${at}]${filter},format=gbrp[${id}c${at}];` +
      `[${id}a${at}][${id}c${at}][${id}m${at}]maskedmerge[${id}p${at + 1}]`,
  );
  return [
    `${cut},format=gbrp[${id}p0]`,
    `movie=${mask},format=gbrp,split=${touches.length}${held}`,
    ...steps,
    `[${id}p${touches.length}]`,
  ].join(";");
}

function graphOf(
  { cuts, connected, titles = [], frame, size, lut }: Timeline,
  { texts, masks }: { texts: readonly string[]; masks: readonly string[] },
): string {
  // A picture's own time may be rounded, so pictures are taken a little early. Sound is cut to the sample.
  const early = frame.num / frame.den / 4;
  const fitted = size
    ? `,scale=${size}:force_original_aspect_ratio=decrease,pad=${size}:-1:-1,setsar=1`
    : "";
  const larger = (scale = 1) => {
    if (!size || scale === 1) return "";
    const sides = size.split(":").map((side) => Math.round(Number(side) * scale));
    return `,scale=${sides.join(":")},crop=${size},setsar=1`;
  };
  const picture = (input: number, { from, to, scale, touches = [] }: Cut, at = 0) => {
    const cut = `[${input}:v]trim=${Math.max(0, from - early)}:${to - early},setpts=PTS-STARTPTS+${at}/TB`;
    const mask = masks[input];
    const touched = mask ? `${touchedPicture(cut, `t${input}`, touches, quoted(mask))}null` : cut;
    return `${touched}${fitted}${larger(scale)}`;
  };
  const sound = (input: number, { from, to, gain_db = 0 }: Cut) =>
    `[${input}:a]atrim=${from}:${to},asetpts=PTS-STARTPTS,volume=${gain_db}dB`;

  const steps = cuts.flatMap((cut, at) => [
    `${picture(at, cut)}[v${at}]`,
    `${cut.isSilent ? `anullsrc,atrim=0:${cut.to - cut.from}` : sound(at, cut)}[a${at}]`,
  ]);
  const joined = cuts.map((_, at) => `[v${at}][a${at}]`).join("");
  steps.push(`${joined}concat=n=${cuts.length}:v=1:a=1[pictures][sounds]`);
  let [pictures, sounds] = ["[pictures]", "[sounds]"];
  for (const [index, one] of connected.entries()) {
    const input = cuts.length + index;
    if (one.hasPicture) {
      const [start, end] = [one.at - early, one.at + one.to - one.from - early];
      steps.push(
        `${picture(input, one, Math.max(0, start))}[over${input}]`,
        `${pictures}[over${input}]overlay=enable='between(t,${start},${end})'[v${input}]`,
      );
      pictures = `[v${input}]`;
    }
    if (one.hasSound) {
      steps.push(
        `${sound(input, one)},adelay=${one.at * 1000}:all=1[beside${input}]`,
        `${sounds}[beside${input}]amix=duration=first:normalize=0[a${input}]`,
      );
      sounds = `[a${input}]`;
    }
  }
  const looks = [
    ...(lut ? [`lut3d=file=${quoted(lut)}`] : []),
    ...titles.map((title, at) => drawn(title, texts[at] ?? "")),
  ];
  return [...steps, `${pictures}${looks.join(",") || "null"}[v]`, `${sounds}anull[a]`].join(";");
}

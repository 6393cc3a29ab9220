/**
 * NAME     timeline-file: the projects that a stand-in editor holds, read from FCPXML and written back
 * PURPOSE  An edit is only proven by an editor that shares no code with what wrote it.
 * SCOPE    readProjects, writeProject, checkMedia, renderMovie
 */
import { execFile, execFileSync } from "node:child_process";
import { existsSync, renameSync } from "node:fs";
import { extname } from "node:path";
import { fileURLToPath } from "node:url";
import { promisify } from "node:util";
import { type Rational, rational } from "#main/editing/fcp/media-time.ts";

export interface Clip {
  /** The element as it was written, without its place in the timeline. */
  asset: string;
  name: string;
  start: Rational;
  duration: Rational;
  /** What hangs on the clip, as it was written: its volume, its effects, a song. */
  inside?: string;
}
export interface HeldProject {
  name: string;
  event: string;
  frame: Rational;
  /** As the file says. */
  length: Rational;
  /** The elements as they were written. `assets` also has the clips' own formats and effects. */
  format: string;
  assets: string[];
  clips: Clip[];
}

const ZERO: Rational = { num: 0, den: 1 };
const attribute = (tag: string, name: string): string =>
  new RegExp(`\\s${name}="([^"]*)"`).exec(tag)?.[1] ?? "";
const timeIn = (tag: string, name: string): Rational => rational(attribute(tag, name)) ?? ZERO;
const seconds = ({ num, den }: Rational): number => num / den;

export function readProjects(text: string): HeldProject[] {
  const formats = [...text.matchAll(/<format\s[^>]*>/g)].map(([tag]) => tag);
  const assets = [
    ...text.matchAll(/<asset\s[^>]*?(?:\/>|>[\s\S]*?<\/asset>)|<effect\s[^>]*>/g),
  ].map(([tag]) => tag);
  return eventsIn(text).flatMap(({ name: event, body }) => {
    const found = body.matchAll(/(<project\s[^>]*>)\s*(<sequence\s[^>]*>)([\s\S]*?)<\/project>/g);
    return [...found].map(([, project = "", sequence = "", spine = ""]) => {
      const format = formats.find((one) => attribute(one, "id") === attribute(sequence, "format"));
      return {
        name: unescaped(attribute(project, "name")),
        event,
        frame: rational(attribute(format ?? "", "frameDuration")) ?? { num: 1, den: 24 },
        length: timeIn(sequence, "duration"),
        format: format ?? "",
        assets: [...formats.filter((one) => one !== format), ...assets],
        clips: [...spine.matchAll(CLIP)].map(([, tag = "", inside = ""]) => ({
          asset: attribute(tag, "ref"),
          name: unescaped(attribute(tag, "name")),
          start: timeIn(tag, "start"),
          duration: timeIn(tag, "duration"),
          ...(inside && { inside }),
        })),
      };
    });
  });
}

/** A clip of the spine. Those that hang on it stand inside, and have no clips of their own. */
const CLIP = /(<asset-clip\s(?:[^>/]|\/(?!>))*)(?:\/>|>([\s\S]*?)<\/asset-clip>)/g;

/** An event may only hold sorted clips. */
export function eventsIn(text: string): { name: string; body: string }[] {
  return [...text.matchAll(/(<event\s[^>]*>)([\s\S]*?)<\/event>/g)].map(
    ([, event = "", body = ""]) => ({ name: unescaped(attribute(event, "name")), body }),
  );
}

const sum = (a: Rational, b: Rational): Rational =>
  rational({ num: a.num * b.den + b.num * a.den, den: a.den * b.den }) ?? ZERO;
const written = ({ num, den }: Rational): string => `${num}/${den}s`;

export function lengthOf({ clips }: HeldProject): Rational {
  return clips.reduce((length, { duration }) => sum(length, duration), ZERO);
}

/** With the cuts as they are now. */
export function writeProject(project: HeldProject): string {
  const { name, event, format, assets, clips } = project;
  const id = attribute(format, "id");
  let offset = ZERO;
  const spine = clips.map((clip) => {
    const at = written(offset);
    offset = sum(offset, clip.duration);
    const tag = `<asset-clip ref="${clip.asset}" offset="${at}" name="${escaped(clip.name)}" start="${written(clip.start)}" duration="${written(clip.duration)}"`;
    return clip.inside ? `${tag}>${clip.inside}</asset-clip>` : `${tag}/>`;
  });
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    "<!DOCTYPE fcpxml>",
    "",
    '<fcpxml version="1.11">',
    `<resources>${format}${assets.join("")}</resources>`,
    `<library><event name="${escaped(event)}"><project name="${escaped(name)}">`,
    `<sequence format="${id}" duration="${written(offset)}" tcStart="0s" tcFormat="NDF"><spine>`,
    ...spine,
    "</spine></sequence></project></event></library></fcpxml>",
    "",
  ].join("\n");
}

const escaped = (text: string): string =>
  text.replace(/&/g, "&amp;").replace(/</g, "&lt;").replace(/>/g, "&gt;").replace(/"/g, "&quot;");
const unescaped = (text: string): string =>
  text
    .replace(/&quot;/g, '"')
    .replace(/&apos;/g, "'")
    .replace(/&lt;/g, "<")
    .replace(/&gt;/g, ">")
    .replace(/&amp;/g, "&");

function mediaOf({ assets }: HeldProject, id: string): { file: string; start: number } {
  const asset = assets.find((one) => attribute(one, "id") === id) ?? "";
  const source = unescaped(attribute(asset, "src"));
  return {
    file: source.startsWith("file:") ? fileURLToPath(source) : source,
    start: seconds(timeIn(asset, "start")),
  };
}

/** In seconds. */
export function mediaLength(file: string): number {
  const shown = ["-v", "error", "-show_entries", "format=duration", "-of", "csv=p=0"];
  return Number(execFileSync("ffprobe", [...shown, file]).toString());
}

/** Throws where an editor would show missing media. */
export function checkMedia(project: HeldProject): void {
  for (const { asset, name, start, duration } of project.clips) {
    const media = mediaOf(project, asset);
    if (!existsSync(media.file)) throw new Error(`the media of "${name}" is missing`);
    const end = seconds(sum(start, duration)) - media.start;
    if (end > mediaLength(media.file) + seconds(project.frame))
      throw new Error(`"${name}" reaches past the end of its media`);
  }
}

export async function renderMovie(project: HeldProject, file: string): Promise<void> {
  const cuts = project.clips.map(({ asset, start, duration }) => {
    const media = mediaOf(project, asset);
    const from = seconds(start) - media.start;
    return { file: media.file, from, to: from + seconds(duration) };
  });
  const [width, height] = ["width", "height"].map((name) => attribute(project.format, name));
  await renderCuts(cuts, project.frame, file, width && height ? `${width}:${height}` : null);
}

/** In seconds of their recordings. */
export interface Cut {
  file: string;
  from: number;
  to: number;
}

/** The file appears once it is whole. With a size, recordings of any shape fit into the movie. */
export async function renderCuts(
  cuts: readonly Cut[],
  frame: Rational,
  file: string,
  size: string | null = null,
): Promise<void> {
  const quarter = seconds(frame) / 4;
  const fitted = size
    ? `,scale=${size}:force_original_aspect_ratio=decrease,pad=${size}:-1:-1,setsar=1`
    : "";
  const parts = cuts.map(({ from, to }, at) => {
    const range = `${Math.max(0, from - quarter)}:${to - quarter}`;
    const [video, sound] = [
      `trim=${range},setpts=PTS-STARTPTS${fitted}`,
      `atrim=${range},asetpts=PTS-STARTPTS`,
    ];
    return `[${at}:v]${video}[v${at}];[${at}:a]${sound}[a${at}]`;
  });
  const joined = cuts.map((_, at) => `[v${at}][a${at}]`).join("");
  const graph = `${parts.join(";")};${joined}concat=n=${cuts.length}:v=1:a=1[v][a]`;
  const partial = `${file}.part${extname(file)}`;
  const inputs = cuts.flatMap((cut) => ["-i", cut.file]);
  const coded = `-map [v] -map [a] -r ${frame.den}/${frame.num} -c:v libx264 -pix_fmt yuv420p -c:a aac`;
  const args = [
    "-v",
    "error",
    "-y",
    ...inputs,
    "-filter_complex",
    graph,
    ...coded.split(" "),
    partial,
  ];
  await promisify(execFile)("ffmpeg", args);
  renameSync(partial, file);
}

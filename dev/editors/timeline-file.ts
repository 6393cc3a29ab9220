/**
 * NAME     timeline-file: the projects that a stand-in editor holds, read from FCPXML and written back
 * PURPOSE  An edit is only proven by an editor that shares no code with what wrote it.
 * SCOPE    readProjects, writeProject, checkMedia, renderMovie
 */
import { existsSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { ffprobe } from "#dev/test-kit/video/ffmpeg.ts";
import { type Rational, rational } from "#main/editing/fcp/media-time.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import { maskedEffectsIn } from "./final-cut-effects.ts";
import { touchesOf } from "./masked-picture.ts";
import { type Connected, type Cut, type DrawnTitle, renderCuts } from "./render-cuts.ts";
import { attribute, escaped, unescaped } from "./xml-text.ts";

export interface Clip {
  /** The element as it was written, without its place in the timeline. */
  asset: string;
  name: string;
  start: Rational;
  duration: Rational;
  /** Only its picture or only its sound is played. */
  only?: string;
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
      const tags = [...spine.matchAll(CLIP)];
      checkOrder(tags.map(([, tag = ""]) => tag));
      return {
        name: unescaped(attribute(project, "name")),
        event,
        frame: rational(attribute(format ?? "", "frameDuration")) ?? { num: 1, den: 24 },
        length: timeIn(sequence, "duration"),
        format: format ?? "",
        assets: [...formats.filter((one) => one !== format), ...assets],
        clips: tags.map(([, tag = "", inside = ""]) => ({
          ...clipOf(tag),
          ...(inside && { inside }),
        })),
      };
    });
  });
}

function clipOf(tag: string): Clip {
  const only = attribute(tag, "srcEnable");
  return {
    asset: attribute(tag, "ref"),
    name: unescaped(attribute(tag, "name")),
    start: timeIn(tag, "start"),
    duration: timeIn(tag, "duration"),
    ...(only && { only }),
  };
}

/** A clip that holds something. */
const OPEN = String.raw`<asset-clip\s(?:[^>/]|/(?!>))*>`;
const END = "</asset-clip>";
/** A clip of the spine. Those that hang on it stand inside, and have no clips of their own. */
const CLIP = new RegExp(
  String.raw`(<asset-clip\s(?:[^>/]|/(?!>))*)(?:/>|>((?:${OPEN}[\s\S]*?${END}|(?!${END}|${OPEN})[\s\S])*)${END})`,
  "g",
);

/** Clips are played one after the other here, so a file that places them otherwise is refused. */
function checkOrder(clips: readonly string[]): void {
  let end = 0;
  for (const tag of clips) {
    const offset = seconds(timeIn(tag, "offset"));
    if (Math.abs(offset - end) > 0.001)
      throw new Error(`"${unescaped(attribute(tag, "name"))}" doesn't follow the clip before it`);
    end += seconds(timeIn(tag, "duration"));
  }
}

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
    const tag = `<asset-clip ref="${clip.asset}" offset="${at}" name="${escaped(clip.name)}" start="${written(clip.start)}" duration="${written(clip.duration)}"${clip.only ? ` srcEnable="${clip.only}"` : ""}`;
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

function mediaOf({ assets }: HeldProject, id: string): { file: string; start: number } {
  const asset = assets.find((one) => attribute(one, "id") === id) ?? "";
  const source = unescaped(attribute(asset, "src"));
  return {
    file: source.startsWith("file:") ? fileURLToPath(source) : source,
    start: seconds(timeIn(asset, "start")),
  };
}

/** In seconds. */
export const mediaLength = (file: string): number => Number(ffprobe(file).format.duration);

/** In seconds. The labels of drop-frame timecode skip two numbers in nine minutes of ten. */
function timecodeStart(file: string): number {
  const picture = ffprobe(file).streams.find((stream) => stream.codec_type === "video");
  const tags = picture?.["tags"];
  const labels = isRecord(tags) ? toText(tags["timecode"]) : "";
  if (!labels) return 0;
  const [num = 0, den = 1] = toText(picture?.["r_frame_rate"]).split("/").map(Number);
  const [hours = 0, minutes = 0, secs = 0, frames = 0] = labels.split(/[:;]/).map(Number);
  const rate = Math.round(num / den);
  const passed = hours * 60 + minutes;
  const skipped = labels.includes(";") ? (rate / 15) * (passed - Math.floor(passed / 10)) : 0;
  return (((passed * 60 + secs) * rate + frames - skipped) * den) / num;
}

/** Throws where an editor would show missing media. */
export function checkMedia(project: HeldProject): void {
  const frame = seconds(project.frame);
  const starts = new Map<string, number>();
  for (const { asset, name, start, duration } of [...project.clips, ...connectedClips(project)]) {
    const media = mediaOf(project, asset);
    if (!existsSync(media.file)) throw new Error(`the media of "${name}" is missing`);
    const begins = starts.get(media.file) ?? timecodeStart(media.file);
    starts.set(media.file, begins);
    if (Math.abs(begins - media.start) > frame / 2)
      throw new Error(`"${name}" has another timecode than its media`);
    const end = seconds(sum(start, duration)) - media.start;
    if (end > mediaLength(media.file) + seconds(project.frame))
      throw new Error(`"${name}" reaches past the end of its media`);
  }
}

function cutOf(project: HeldProject, { asset, start, duration, inside = "" }: Clip): Cut {
  const media = mediaOf(project, asset);
  const from = seconds(start) - media.start;
  const touches = touchesOf(maskedEffectsIn({ inside, assets: project.assets }));
  return {
    file: media.file,
    from,
    to: from + seconds(duration),
    ...scaleIn(inside),
    ...(touches.length > 0 && { touches }),
  };
}

/** A picture that grows from its middle. Any other move is refused: it would not be seen in the movie. */
function scaleIn(inside: string): Pick<Cut, "scale"> {
  const own = inside.replace(TITLE, "");
  const [move] = /<adjust-transform\s[^>]*>/.exec(own) ?? [];
  if (!move) return {};
  const [wide, high] = attribute(move, "scale").split(" ").map(Number);
  if (!wide || wide < 1 || wide !== high || /\s(?:position|rotation|anchor)=/.test(move))
    throw new Error("a clip is moved in a way that is not known here");
  return { scale: wide };
}

/** What the project plays, in order. */
export const cutsOf = (project: HeldProject): Cut[] =>
  project.clips.map((clip) => {
    if (clip.only === "audio") throw new Error(`"${clip.name}" has no picture`);
    // Its own volume stands before what hangs on it.
    const [, level = "0"] =
      /^(?:<adjust-(?!volume)[^>]*>)*<adjust-volume amount="([^"]*)dB"/.exec(clip.inside ?? "") ??
      [];
    return {
      ...cutOf(project, clip),
      gain_db: Number(level),
      isSilent: clip.only === "video",
    };
  });

const TITLE = /(<title\s[^>]*>)([\s\S]*?)<\/title>/g;

/** Those that hang on clips. Without a place of its own, a title stands in the middle. */
function titlesOf({ clips }: HeldProject): DrawnTitle[] {
  let begins = 0;
  return clips.flatMap(({ inside = "", start, duration }) => {
    const at = begins - seconds(start);
    begins += seconds(duration);
    return Array.from(inside.matchAll(TITLE), ([, tag = "", body = ""]) => {
      const from = at + seconds(timeIn(tag, "offset"));
      const [, look = ""] = /<text-style-def[^>]*>(<text-style\s[^>]*>)/.exec(body) ?? [];
      const [x = 0, y = 0] = attribute(/<adjust-transform[^>]*>/.exec(body)?.[0] ?? "", "position")
        .split(" ")
        .map(Number);
      const [written = ""] = /<text>[\s\S]*<\/text>/.exec(body) ?? [];
      return {
        text: unescaped(written.replace(/<[^>]*>/g, "")),
        from,
        to: from + seconds(timeIn(tag, "duration")),
        x: x / 100,
        y: y / 100,
        size: Number(attribute(look, "fontSize") || 65) / 1080,
        isLeft: attribute(look, "alignment") === "left",
      };
    });
  });
}

interface ConnectedClip extends Clip {
  tag: string;
  gain_db: number;
  /** In seconds of the timeline. */
  at: number;
}

/** Cutaways and songs. Their place is given in the time of the clip that they hang on. */
function connectedClips({ clips }: HeldProject): ConnectedClip[] {
  let begins = 0;
  return clips.flatMap(({ inside = "", start, duration }) => {
    const at = begins - seconds(start);
    begins += seconds(duration);
    const found = inside.matchAll(
      /(<asset-clip\s[^>]*>)(?:<adjust-volume amount="([^"]*)dB"\/>)?/g,
    );
    return Array.from(found, ([, tag = "", level = "0"]) => ({
      ...clipOf(tag),
      tag,
      gain_db: Number(level),
      at: at + seconds(timeIn(tag, "offset")),
    }));
  });
}

function connectedOf(project: HeldProject): Connected[] {
  return connectedClips(project).map((clip) => {
    const asset = project.assets.find((one) => attribute(one, "id") === clip.asset) ?? "";
    const { only } = clip;
    return {
      ...cutOf(project, clip),
      at: clip.at,
      gain_db: clip.gain_db,
      hasPicture: attribute(asset, "hasVideo") === "1" && only !== "audio",
      hasSound: attribute(asset, "hasAudio") === "1" && only !== "video",
    };
  });
}

/** `lut`: a file that grades the whole movie. */
export async function renderMovie(project: HeldProject, file: string, lut?: string): Promise<void> {
  const [width, height] = ["width", "height"].map((name) => attribute(project.format, name));
  await renderCuts(file, {
    cuts: cutsOf(project),
    connected: connectedOf(project),
    titles: titlesOf(project),
    frame: project.frame,
    ...(width && height && { size: `${width}:${height}` }),
    ...(lut && { lut }),
  });
}

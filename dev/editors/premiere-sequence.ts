/**
 * NAME     premiere-sequence: the sequences that the stand-in Premiere Pro holds, read from XMEML and written back
 * PURPOSE  An edit is only proven by an editor that shares no code with what wrote it.
 * SCOPE    readSequences, writeSequence, checkClips, renderSequence
 * NOTES    Written as Premiere Pro does: the length and the rate come before the name.
 */
import { existsSync } from "node:fs";
import { basename } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import { mediaLength, renderCuts } from "./timeline-file.ts";

export interface SequenceClip {
  name: string;
  file: string;
  /** In frames of the recording. */
  from: number;
  to: number;
  /** As their file wrote them. */
  filters: string[];
}
export interface HeldSequence {
  name: string;
  timebase: number;
  ntsc: boolean;
  clips: SequenceClip[];
}

const inner = (text: string, tag: string): string =>
  new RegExp(`<${tag}(?:\\s[^>]*)?>([\\s\\S]*?)</${tag}>`).exec(text)?.[1] ?? "";
const numberIn = (text: string, tag: string): number => {
  const value = inner(text, tag).trim();
  if (!/^\d+$/.test(value)) throw new Error(`<${tag}> is not a number`);
  return Number(value);
};
const plain = (text: string): string =>
  text
    .replace(/&lt;/g, "<")
    .replace(/&gt;/g, ">")
    .replace(/&quot;/g, '"')
    .replace(/&apos;/g, "'")
    .replace(/&amp;/g, "&");
const escaped = (text: string): string =>
  text.replace(/&/g, "&amp;").replace(/</g, "&lt;").replace(/>/g, "&gt;").replace(/"/g, "&quot;");

export function readSequences(text: string): HeldSequence[] {
  if (!/<xmeml\s+version="[45]">/.test(text)) throw new Error("it is not a Final Cut Pro XML");
  const files = new Map<string, string>();
  for (const [, id = "", body = ""] of text.matchAll(/<file id="([^"]*)">([\s\S]*?)<\/file>/g)) {
    files.set(id, fileURLToPath(plain(inner(body, "pathurl")).replace("//localhost/", "///")));
  }
  // A file has video of its own.
  const bare = text.replace(/<file id="([^"]*)">[\s\S]*?<\/file>/g, '<file id="$1"/>');
  const sequences = [...bare.matchAll(/<sequence(?:\s[^>]*)?>([\s\S]*?)<\/sequence>/g)];
  return sequences.map(([, body = ""]) => {
    const rate = inner(body, "rate");
    const items = [...inner(body, "video").matchAll(/<clipitem[^>]*>([\s\S]*?)<\/clipitem>/g)];
    return {
      name: plain(inner(body.replace(/<media>[\s\S]*/, ""), "name")),
      timebase: numberIn(rate, "timebase"),
      ntsc: inner(rate, "ntsc") === "TRUE",
      clips: items.map(([, clip = ""]) => {
        const id = /<file id="([^"]*)"/.exec(clip)?.[1] ?? "";
        const file = files.get(id);
        if (file === undefined) throw new Error(`there is no file "${id}"`);
        return {
          name: plain(inner(clip, "name")),
          file,
          from: numberIn(clip, "in"),
          to: numberIn(clip, "out"),
          filters: clip.match(/<filter>[\s\S]*?<\/filter>/g) ?? [],
        };
      }),
    };
  });
}

const frameOf = ({ timebase, ntsc }: HeldSequence) =>
  ntsc ? { num: 1001, den: timebase * 1000 } : { num: 1, den: timebase };

export const framesIn = ({ clips }: HeldSequence): number =>
  clips.reduce((frames, { from, to }) => frames + to - from, 0);

export function secondsIn(sequence: HeldSequence): number {
  const { num, den } = frameOf(sequence);
  return (framesIn(sequence) * num) / den;
}

export function writeSequence(sequence: HeldSequence): string {
  const { name, timebase, ntsc, clips } = sequence;
  const rate = `<rate>\n<timebase>${timebase}</timebase>\n<ntsc>${ntsc ? "TRUE" : "FALSE"}</ntsc>\n</rate>`;
  const files = [...new Set(clips.map(({ file }) => file))];
  const track = (isVideo: boolean) => {
    let at = 0;
    return clips.map(({ name: clip, file, from, to, filters }, index) => {
      const start = at;
      at += to - from;
      const id = `file-${files.indexOf(file) + 1}`;
      const isFirst = isVideo && clips.findIndex((one) => one.file === file) === index;
      const media = isFirst
        ? `<file id="${id}">\n<name>${escaped(basename(file))}</name>\n<pathurl>${escaped(pathToFileURL(file).href.replace("file:///", "file://localhost/"))}</pathurl>\n${rate}\n<media>\n<video>\n<samplecharacteristics/>\n</video>\n</media>\n</file>`
        : `<file id="${id}"/>`;
      const effects = filters.filter((one) => one.includes("<mediatype>audio") !== isVideo);
      return `<clipitem id="clipitem-${isVideo ? "v" : "a"}${index + 1}">\n<name>${escaped(clip)}</name>\n<enabled>TRUE</enabled>\n${rate}\n<start>${start}</start>\n<end>${at}</end>\n<in>${from}</in>\n<out>${to}</out>\n${media}\n${effects.join("\n")}</clipitem>`;
    });
  };
  return `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE xmeml>
<xmeml version="4">
<sequence id="sequence-1" explodedTracks="true">
<uuid>0d6f1a52-5b0e-4a27-9a55-000000000001</uuid>
<duration>${framesIn(sequence)}</duration>
${rate}
<name>${escaped(name)}</name>
<media>
<video>
<format>
<samplecharacteristics/>
</format>
<track>
${track(true).join("\n")}
</track>
</video>
<audio>
<track>
${track(false).join("\n")}
</track>
</audio>
</media>
</sequence>
</xmeml>
`;
}

/** Throws where an editor would show missing media. */
export function checkClips(sequence: HeldSequence): void {
  const { num, den } = frameOf(sequence);
  for (const { name, file, to } of sequence.clips) {
    if (!existsSync(file)) throw new Error(`the media of "${name}" is missing`);
    if (((to - 1) * num) / den > mediaLength(file)) {
      throw new Error(`"${name}" reaches past the end of its media`);
    }
  }
}

export function renderSequence(sequence: HeldSequence, file: string): Promise<void> {
  const frame = frameOf(sequence);
  const at = (frames: number) => (frames * frame.num) / frame.den;
  const cuts = sequence.clips.map((clip) => ({
    file: clip.file,
    from: at(clip.from),
    to: at(clip.to),
  }));
  return renderCuts(cuts, frame, file);
}

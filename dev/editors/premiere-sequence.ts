/**
 * NAME     premiere-sequence: the sequences that the stand-in Premiere Pro holds, read from XMEML and written back
 * PURPOSE  An edit is only proven by an editor that shares no code with what wrote it.
 * SCOPE    readSequences, writeSequence, checkClips, renderSequence
 * NOTES    Written as Premiere Pro does: the length and the rate come before the name.
 */
import { existsSync } from "node:fs";
import { basename } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import { renderCuts } from "./render-cuts.ts";
import { mediaLength } from "./timeline-file.ts";
import { escaped, unescaped } from "./xml-text.ts";

/**
 * The frame at `from` is played and the one at `to` is not, so the length is `to - from`: 50 to 70
 * gives 20 frames. A clip has no place of its own here. It follows from the lengths of the clips
 * before it.
 */
export interface SequenceClip {
  name: string;
  file: string;
  /** In frames of the recording. */
  from: number;
  to: number;
  isSilent?: boolean;
  /** As their file wrote them. */
  filters: string[];
}
/** A cutaway on a track above, or a song on one below. */
export interface OtherClip extends SequenceClip {
  /**
   * Decides the track it is written to, and which half of it plays: "video" gives only its
   * picture, "audio" only its sound.
   */
  kind: "video" | "audio";
  /** In frames of the sequence. */
  start: number;
}
export interface HeldSequence {
  name: string;
  timebase: number;
  ntsc: boolean;
  clips: SequenceClip[];
  others?: OtherClip[];
}

/**
 * Takes the first match and stops at the nearest closing tag, so the caller must first cut away
 * earlier elements of the same name. A missing tag and an empty one both give "".
 */
const inner = (text: string, tag: string): string =>
  new RegExp(`<${tag}(?:\\s[^>]*)?>([\\s\\S]*?)</${tag}>`).exec(text)?.[1] ?? "";
/**
 * Accepts digits only. A missing tag, a negative number such as -1 and a decimal all throw, so no
 * NaN gets into the frame sums.
 */
const numberIn = (text: string, tag: string): number => {
  const value = inner(text, tag).trim();
  if (!/^\d+$/.test(value)) throw new Error(`<${tag}> is not a number`);
  return Number(value);
};

export function readSequences(text: string): HeldSequence[] {
  if (!/<xmeml\s+version="[45]">/.test(text)) throw new Error("it is not a Final Cut Pro XML");
  // A file is described once and then named by its id alone, so this table is filled from the
  // whole text before a clip is read.
  const files = new Map<string, string>();
  for (const [, id = "", body = ""] of text.matchAll(/<file id="([^"]*)">([\s\S]*?)<\/file>/g)) {
    files.set(id, fileURLToPath(unescaped(inner(body, "pathurl")).replace("//localhost/", "///")));
  }
  // A file has video of its own.
  const bare = text.replace(/<file id="([^"]*)">[\s\S]*?<\/file>/g, '<file id="$1"/>');
  const sequences = [...bare.matchAll(/<sequence(?:\s[^>]*)?>([\s\S]*?)<\/sequence>/g)];
  return sequences.map(([, body = ""]) => {
    const rate = inner(body, "rate");
    // The first track of each kind holds the cuts and their sound. The clips of the other tracks
    // are put into one list, and their `start` alone keeps their place.
    const [items = [], ...above] = tracksIn(inner(body, "video"));
    const [sounds = [], ...below] = tracksIn(inner(body, "audio"));
    checkTracks(items, sounds);
    // Sounds are found by their place, not by name. A sound without filters has an empty list
    // here, which still counts as heard. Only a missing entry makes a clip silent.
    const heard = new Map(sounds.map((sound) => [placeOf(sound), filtersIn(sound)]));
    const clipIn = (clip: string): SequenceClip => {
      const id = /<file id="([^"]*)"/.exec(clip)?.[1] ?? "";
      const file = files.get(id);
      if (file === undefined) throw new Error(`there is no file "${id}"`);
      return {
        name: unescaped(inner(clip, "name")),
        file,
        from: numberIn(clip, "in"),
        to: numberIn(clip, "out"),
        filters: filtersIn(clip),
      };
    };
    const otherOn = (kind: OtherClip["kind"]) => (clip: string) => ({
      ...clipIn(clip),
      kind,
      start: numberIn(clip, "start"),
    });
    // The media is cut off before the name is read, as a clip's name could otherwise be taken for
    // the sequence's.
    return {
      name: unescaped(inner(body.replace(/<media>[\s\S]*/, ""), "name")),
      timebase: numberIn(rate, "timebase"),
      ntsc: inner(rate, "ntsc") === "TRUE",
      clips: items.map((item) => {
        // Filters of picture and sound share one list from here on. `writeSequence` parts them
        // again by their media type.
        const [clip, levels] = [clipIn(item), heard.get(placeOf(item))];
        return { ...clip, filters: [...clip.filters, ...(levels ?? [])], isSilent: !levels };
      }),
      others: [...above.flat().map(otherOn("video")), ...below.flat().map(otherOn("audio"))],
    };
  });
}

const filtersIn = (clip: string): string[] => clip.match(/<filter>[\s\S]*?<\/filter>/g) ?? [];

/** The clips of each track. */
const tracksIn = (text: string): string[][] =>
  Array.from(text.matchAll(/<track>([\s\S]*?)<\/track>/g), ([, track = ""]) =>
    Array.from(track.matchAll(/<clipitem[^>]*>([\s\S]*?)<\/clipitem>/g), ([, clip = ""]) => clip),
  );

/**
 * For a cut of frames 50 to 70 that plays from frame 20 this is "20,40,50,70". A sound belongs to
 * a picture only if all four agree.
 */
const placeOf = (clip: string): string =>
  ["start", "end", "in", "out"].map((at) => numberIn(clip, at)).join();

/** Clips are played one after the other here, each with its own sound or none. A file with others is refused. */
function checkTracks(pictures: readonly string[], sounds: readonly string[]): void {
  // The first clip must start at 0, and each later one where the last ended. After a clip from 0
  // to 20, a start of 25 is a gap and 15 an overlap, and both throw.
  let end = 0;
  for (const clip of pictures) {
    const [start, until] = [numberIn(clip, "start"), numberIn(clip, "end")];
    // The second condition refuses a clip whose speed is changed: its length in the sequence must
    // be its length in the recording.
    if (start !== end || until - start !== numberIn(clip, "out") - numberIn(clip, "in"))
      throw new Error(`"${unescaped(inner(clip, "name"))}" doesn't follow the clip before it`);
    end = until;
  }
  const places = new Set(pictures.map(placeOf));
  if (!sounds.every((clip) => places.has(placeOf(clip))))
    throw new Error("the sound is not under its picture");
}

/**
 * The length of one frame in seconds, as a fraction: 1/25 for a timebase of 25, and 1001/30000 for
 * 30 with `ntsc`.
 */
const frameOf = ({ timebase, ntsc }: HeldSequence) =>
  ntsc ? { num: 1001, den: timebase * 1000 } : { num: 1, den: timebase };

/**
 * Others don't count, so a song that runs on after the last cut doesn't make the sequence longer.
 */
const framesIn = ({ clips }: HeldSequence): number =>
  clips.reduce((frames, { from, to }) => frames + to - from, 0);

export function secondsIn(sequence: HeldSequence): number {
  const { num, den } = frameOf(sequence);
  return (framesIn(sequence) * num) / den;
}

export function writeSequence(sequence: HeldSequence): string {
  const { name, timebase, ntsc, clips, others = [] } = sequence;
  const rate = `<rate>\n<timebase>${timebase}</timebase>\n<ntsc>${ntsc ? "TRUE" : "FALSE"}</ntsc>\n</rate>`;
  const files = [...new Set([...clips, ...others].map(({ file }) => file))];
  // Shared by the video and the audio tracks. They are made in the order in which they stand in
  // the text, so the full description of a file comes at its first use and the short form after
  // it.
  const told = new Set<string>();
  const item = (kind: OtherClip["kind"], clip: SequenceClip, start: number): string => {
    const { file, from, to, filters } = clip;
    const id = `file-${files.indexOf(file) + 1}`;
    const media = told.has(file)
      ? `<file id="${id}"/>`
      : `<file id="${id}">\n<name>${escaped(basename(file))}</name>\n<pathurl>${escaped(pathToFileURL(file).href.replace("file:///", "file://localhost/"))}</pathurl>\n${rate}\n<media>\n<video>\n<samplecharacteristics/>\n</video>\n</media>\n</file>`;
    told.add(file);
    // A filter that doesn't name audio as its media type goes with the picture.
    const effects = filters.filter(
      (one) => one.includes("<mediatype>audio") === (kind === "audio"),
    );
    return `<clipitem id="clipitem-${kind}-${start}-${id}">\n<name>${escaped(clip.name)}</name>\n<enabled>TRUE</enabled>\n${rate}\n<start>${start}</start>\n<end>${start + to - from}</end>\n<in>${from}</in>\n<out>${to}</out>\n${media}\n${effects.join("\n")}</clipitem>`;
  };
  const tracks = (kind: OtherClip["kind"]): string => {
    let at = 0;
    // `at` moves on for silent clips too. Otherwise the sounds after one would slip out from under
    // their pictures, and `readSequences` would refuse the file.
    const main = clips.flatMap((clip) => {
      const start = at;
      at += clip.to - clip.from;
      return kind === "audio" && clip.isSilent ? [] : [item(kind, clip, start)];
    });
    const more = others.filter((one) => one.kind === kind);
    // The main track is written even when it is empty, since the first audio track is read as the
    // sound of the cuts and a song there would be refused. Each other clip gets its own track, so
    // they may overlap.
    const all = [main, ...more.map((one) => [item(kind, one, one.start)])];
    return all.map((track) => `<track>\n${track.join("\n")}\n</track>`).join("\n");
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
${tracks("video")}
</video>
<audio>
${tracks("audio")}
</audio>
</media>
</sequence>
</xmeml>
`;
}

/** Throws where an editor would show missing media. */
export function checkClips(sequence: HeldSequence): void {
  const { num, den } = frameOf(sequence);
  for (const { name, file, to } of [...sequence.clips, ...(sequence.others ?? [])]) {
    if (!existsSync(file)) throw new Error(`the media of "${name}" is missing`);
    // `to` is not played, so the start of the frame before it is compared. At 25 frames a second,
    // a clip to frame 75 needs 74 / 25 = 2.96 seconds of media.
    if (((to - 1) * num) / den > mediaLength(file)) {
      throw new Error(`"${name}" reaches past the end of its media`);
    }
  }
}

/** Set by the "Basic Motion" effect, in per cent. */
export function scaleOf({ filters }: SequenceClip): { scale?: number } {
  const motion = filters.find((filter) => filter.includes("<effectid>basic</effectid>"));
  if (!motion) return {};
  // Scale must be the only parameter, and at least 100: 115 becomes 1.15. Written as `!(scale >=
  // 1)`, the check also refuses a value that is no number.
  const sizes = [...motion.matchAll(/<parameter>([\s\S]*?)<\/parameter>/g)];
  const [, size = ""] = sizes.find(([, one = ""]) => inner(one, "parameterid") === "scale") ?? [];
  const scale = Number(inner(size, "value")) / 100;
  if (sizes.length !== 1 || !(scale >= 1))
    throw new Error("a clip is moved in a way that is not known here");
  return { scale };
}

/** In dB. The file has a share of the sound's own level. */
function levelOf({ filters }: SequenceClip): number {
  // A share of 0.5 is about -6 dB. Without the effect the sound keeps its level, which is 0 dB.
  const levels = filters.find((filter) => filter.includes("<effectid>audiolevels</effectid>"));
  return levels ? 20 * Math.log10(Number(inner(levels, "value"))) : 0;
}

export function renderSequence(sequence: HeldSequence, file: string): Promise<void> {
  const frame = frameOf(sequence);
  const at = (frames: number) => (frames * frame.num) / frame.den;
  // Cuts and others both go through here, which turns frames into the seconds that `renderCuts`
  // takes: frame 70 at 25 a second is 2.8.
  const cutOf = (clip: SequenceClip) => ({
    file: clip.file,
    from: at(clip.from),
    to: at(clip.to),
    isSilent: clip.isSilent === true,
    gain_db: levelOf(clip),
    ...scaleOf(clip),
  });
  return renderCuts(file, {
    cuts: sequence.clips.map(cutOf),
    connected: (sequence.others ?? []).map((clip) => ({
      ...cutOf(clip),
      at: at(clip.start),
      hasPicture: clip.kind === "video",
      hasSound: clip.kind === "audio",
    })),
    frame,
  });
}

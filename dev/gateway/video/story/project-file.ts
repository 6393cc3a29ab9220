/**
 * NAME     project-file: a story's sorted clips and its film as one file for the editor
 * SCOPE    FCPXML for Final Cut Pro and DaVinci Resolve, bins and sequences in XMEML for Premiere Pro
 * NOTES    A clip that was left out of the film is marked as rejected, and stays.
 */
import { basename } from "node:path";
import { pathToFileURL } from "node:url";
import type { CustomLutHarvest } from "#main/editing/story/harvest/apply-harvest.ts";
import type { StoryParams } from "#main/shared/video-wire.ts";
import { soundAsset, soundClip } from "../edit/music.ts";
import { xml } from "../projects/xml-text.ts";
import type { StoryClip, StoryEvent } from "./clips.ts";
import type { FilmTimeline, TimelineShot } from "./timeline.ts";

/**
 * What both builders work from. `options` and `customLut` are read only for FCPXML.
 */
export interface StoryFile {
  event: string;
  clips: readonly StoryClip[];
  events: readonly StoryEvent[];
  /** False once the editor has the sorted clips. */
  withClips: boolean;
  /**
   * XMEML ids are built from each film's `kind`, so two films of one kind in a file would clash.
   */
  films: readonly FilmTimeline[];
  options: StoryParams["import_options"];
  customLut: CustomLutHarvest["custom_lut"] | null;
}

/**
 * Whole frames only: 10 seconds at 30000/1001 is 299.7, so 299. The small addition keeps a product
 * that floating point left just under a whole number from losing a frame. Without a frame rate the
 * count is 0.
 */
const framesOf = ({ duration, fps }: StoryClip): number =>
  fps ? Math.floor((duration * fps[0]) / fps[1] + 1e-6) : 0;
/**
 * The start timecode as a frame number: 3600 seconds at 25/1 is 90000.
 */
const startOf = ({ tc, fps }: StoryClip): number => (fps ? Math.round((tc * fps[0]) / fps[1]) : 0);
/**
 * The URL encodes spaces but leaves an ampersand as it is, so the result still needs escaping for
 * XML.
 */
const urlOf = (file: string): string => xml(pathToFileURL(file).href);
const cameraOf = ({ model, camera }: StoryClip): string => model ?? `Camera ${camera.slice(1)}`;

/**
 * Resources come first in the file and everything after them refers to them by id: clips by their
 * own, the song as `song`, the LUT effect as `lut`.
 */
export function storyFcpxml(story: StoryFile): string {
  const { event, clips, events, withClips, films, options, customLut } = story;
  const used = new Set(films.flatMap(({ shots }) => shots.map(({ clip }) => clip.id)));
  // A clip without a frame rate can't be timed and is left out. When the sorted clips aren't
  // wanted, only those that a film uses remain.
  const readable = clips.filter((clip) => clip.fps && (withClips || used.has(clip.id)));
  const formats = new Map<string, string>();
  // Gives the same id to the same rate and size, so clips and sequences share one format. The
  // first is `f1`, the next new one `f2`.
  const formatOf = (num: number, den: number, width: number, height: number) => {
    const key = `frameDuration="${den}/${num}s" width="${width}" height="${height}"`;
    const id = formats.get(key) ?? `f${formats.size + 1}`;
    formats.set(key, id);
    return id;
  };
  const assets = readable.map((clip) => {
    // Each clip in `readable` has a rate, so the fallback only satisfies the type.
    const [num, den] = clip.fps ?? [25, 1];
    const sound =
      clip.channels > 0
        ? ` hasAudio="1" audioSources="1" audioChannels="${clip.channels}" audioRate="${clip.rate}"`
        : "";
    // Times are written as exact fractions: 299 frames at 30000/1001 become 299299/30000s, with no
    // rounding.
    const times = `start="${startOf(clip) * den}/${num}s" duration="${framesOf(clip) * den}/${num}s"`;
    const format = formatOf(num, den, clip.width, clip.height);
    return (
      `<asset id="${clip.id}" name="${xml(basename(clip.file))}" ${times} hasVideo="1" format="${format}"${sound}>` +
      `<media-rep kind="original-media" src="${urlOf(clip.file)}"/></asset>`
    );
  });
  const song = films.find((film) => film.song)?.song;
  if (song) assets.push(soundAsset({ id: "song", ...song }));
  // The effect is declared only if a shot uses it. Otherwise it is an empty string, which the
  // filter at the end drops, as it does each empty line but the last.
  const usesLut = films.some(({ shots }) => shots.some(({ lut }) => lut));
  const effect =
    customLut && usesLut ? `<effect id="lut" name="Custom LUT" uid="${xml(customLut.uid)}"/>` : "";
  // Must run before the formats are listed below, since a film's sequence may add one.
  const projects = films.flatMap((film) => projectOf(film, { formatOf, customLut }));
  // The browser follows the order of the events and their clips. An id with no readable clip is
  // passed over.
  const sorted = withClips ? events.flatMap((one) => one.clips.map((id) => ({ id, one }))) : [];
  const browser = sorted.flatMap(({ id, one }) => {
    const clip = readable.find((it) => it.id === id);
    return clip ? [browserClip(clip, one)] : [];
  });
  // The names must be the same texts that `browserClip` writes as keywords. The set removes a
  // title or camera that occurs twice.
  const keywords = withClips
    ? [...new Set([...events.map(({ title }) => title), ...readable.map(cameraOf)])]
    : [];
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    "<!DOCTYPE fcpxml>",
    '<fcpxml version="1.11">',
    ...optionsOf(options),
    "<resources>",
    ...[...formats].map(([key, id]) => `<format id="${id}" ${key}/>`),
    ...assets,
    effect,
    "</resources>",
    "<library>",
    `<event name="${xml(event)}">`,
    ...browser,
    ...projects,
    ...keywords.map((name) => `<keyword-collection name="${xml(name)}"/>`),
    "</event>",
    "</library>",
    "</fcpxml>",
    "",
  ]
    .filter((line, at, all) => line !== "" || at === all.length - 1)
    .join("\n");
}

/**
 * Without options the element is left out altogether. The library's location is optional within
 * it.
 */
function optionsOf(options: StoryParams["import_options"]): string[] {
  if (!options) return [];
  const { library_url, copy_assets } = options;
  return [
    "<import-options>",
    ...(library_url ? [`<option key="library location" value="${xml(library_url)}"/>`] : []),
    `<option key="copy assets" value="${copy_assets ? 1 : 0}"/>`,
    '<option key="suppress warnings" value="1"/>',
    "</import-options>",
  ];
}

function browserClip(clip: StoryClip, { title }: StoryEvent): string {
  const [num, den] = clip.fps ?? [25, 1];
  // The same span as the asset's, so the keywords and the rejection cover the whole clip.
  const span = `start="${startOf(clip) * den}/${num}s" duration="${framesOf(clip) * den}/${num}s"`;
  const words = [title, cameraOf(clip)].map(xml).join(", ");
  // The reason for leaving the clip out becomes the name of the rating.
  const rejected = clip.skip ? `<rating ${span} value="reject" name="${clip.skip}"/>` : "";
  return (
    `<asset-clip ref="${clip.id}" name="${xml(basename(clip.file))}" ${span}>` +
    `<keyword ${span} value="${words}"/>${rejected}</asset-clip>`
  );
}

/**
 * `formatOf` is handed over, not made anew, so that films number their formats together with the
 * assets.
 */
interface ProjectParts {
  formatOf: (num: number, den: number, width: number, height: number) => string;
  customLut: StoryFile["customLut"];
}

function projectOf(film: FilmTimeline, { formatOf, customLut }: ProjectParts): string[] {
  const { rate, frames, width, height, shots } = film;
  // Counts in the film's frames, unlike the times inside a clip: 48 frames at 24/1 are 48/24s.
  const time = (count: number) => `${count * rate.den}/${rate.num}s`;
  const format = formatOf(rate.num, rate.den, width, height);
  const clips = shots.map((shot, at) => {
    const { clip, from, start, end, gain_db, lut } = shot;
    const [num, den] = clip.fps ?? [25, 1];
    // `from` counts the clip's own frames and is added to its start timecode. A clip that starts
    // at frame 90000 and is used from 50 on, at 25/1, begins at 90050/25s.
    const begins = `${(startOf(clip) + from) * den}/${num}s`;
    // The DTD fixes this order: adjustments, then connected clips, then filters. The picture is
    // made to fill the frame only when one of clip and film is upright and the other isn't, as
    // with 1920x1080 in 1080x1920. The song hangs on the first shot alone, or it would start again
    // at each cut.
    const inside = [
      clip.width < clip.height === width < height ? "" : '<adjust-conform type="fill"/>',
      gain_db === 0 ? "" : `<adjust-volume amount="${gain_db}dB"/>`,
      at === 0 ? songClip(film, begins) : "",
      lut && customLut ? lutFilter(customLut, lut) : "",
    ].join("");
    const tag =
      `<asset-clip ref="${clip.id}" offset="${time(start)}" name="${xml(basename(clip.file))}"` +
      ` start="${begins}" duration="${time(end - start)}"`;
    return inside ? `${tag}>${inside}</asset-clip>` : `${tag}/>`;
  });
  return [
    `<project name="${xml(film.project)}">`,
    `<sequence format="${format}" duration="${time(frames)}" tcStart="0s" tcFormat="NDF">`,
    "<spine>",
    ...clips,
    "</spine>",
    "</sequence>",
    "</project>",
  ];
}

/** Connected to the film's first clip, in whose own time its place is given. */
function songClip({ song, frames, rate }: FilmTimeline, offset: string): string {
  if (!song) return "";
  // The song ends with the film or with itself, whichever is first. Of a 30-second song from
  // second 4 on, 26 seconds are left, and a film of 600 frames at 25/1 takes 24 of them.
  const length = Math.min(song.duration - song.from, (frames * rate.den) / rate.num);
  return soundClip({ id: "song", ...song }, { offset, from: song.from, length });
}

/**
 * The filter's `ref` is the id of the effect in the resources, so it may only be written when
 * there is a `customLut`.
 */
function lutFilter({ params: { lut } }: CustomLutHarvest["custom_lut"], file: string): string {
  const param = `<param name="${xml(lut.name)}" key="${xml(lut.key)}" value="${xml(file)}"/>`;
  return `<filter-video ref="lut" name="Custom LUT">${param}</filter-video>`;
}

// ---- Premiere Pro

export function storyXmeml(story: StoryFile): string {
  const { event, clips, events, withClips, films } = story;
  // XMEML takes a whole timebase and a flag: 30000/1001 becomes 30 with TRUE, 25/1 becomes 25 with
  // FALSE.
  const rateOf = (num: number, den: number) =>
    `<rate><timebase>${Math.round(num / den)}</timebase><ntsc>${den === 1001 ? "TRUE" : "FALSE"}</ntsc></rate>`;
  const written = new Set<string>();
  /** The first time in full, then by its id. */
  const fileOf = (clip: StoryClip): string => {
    if (written.has(clip.id)) return `<file id="${clip.id}"/>`;
    written.add(clip.id);
    const [num, den] = clip.fps ?? [25, 1];
    const size = `<width>${clip.width}</width><height>${clip.height}</height>`;
    const sound =
      clip.channels > 0 ? `<audio><channelcount>${clip.channels}</channelcount></audio>` : "";
    return (
      `<file id="${clip.id}"><name>${xml(basename(clip.file))}</name><pathurl>${urlOf(clip.file)}</pathurl>` +
      `${rateOf(num, den)}<duration>${framesOf(clip)}</duration><media><video><samplecharacteristics>${size}` +
      `</samplecharacteristics></video>${sound}</media></file>`
    );
  };
  const bin = (name: string, children: readonly string[]) =>
    `<bin><name>${xml(name)}</name><children>${children.join("\n")}</children></bin>`;
  const clipIn = (clip: StoryClip) => {
    const [num, den] = clip.fps ?? [25, 1];
    // The reason for leaving a clip out is written as a comment here, not as a rating.
    const label = clip.skip
      ? `<comments><mastercomment1>${clip.skip}</mastercomment1></comments>`
      : "";
    return (
      `<clip id="clip-${clip.id}"><name>${xml(basename(clip.file))}</name>${rateOf(num, den)}` +
      `<duration>${framesOf(clip)}</duration><media><video><track><clipitem id="bin-${clip.id}">` +
      `<name>${xml(basename(clip.file))}</name>${fileOf(clip)}</clipitem></track></video></media>${label}</clip>`
    );
  };
  // Clips without a frame rate stay out of the bins. Within a bin they keep the order of `clips`,
  // not that of the event's ids.
  const bins = events.map(({ title, clips: ids }) =>
    bin(title, clips.filter((clip) => clip.fps && ids.includes(clip.id)).map(clipIn)),
  );
  const sequences = films.map((film) => {
    const { rate, frames, shots, width, height, song, project } = film;
    const rates = rateOf(rate.num, rate.den);
    // Makes the writer for the picture or the sound track. The number in the id is the place
    // within its own list, so `a1` needn't belong to the same shot as `v1`.
    const item = (kind: string) => (shot: TimelineShot, at: number) => {
      // Frame 100 of a clip at 50/1 becomes 50 in a sequence at 25/1.
      const [num, den] = shot.clip.fps ?? [25, 1];
      // A clip item counts its own frames at the sequence's rate.
      const from = Math.round((shot.from * den * rate.num) / (num * rate.den));
      const place = `<start>${shot.start}</start><end>${shot.end}</end>`;
      // The length is taken from the film: an in point of 50 for a shot from 200 to 260 gives an
      // out point of 110.
      const source = `<in>${from}</in><out>${from + shot.end - shot.start}</out>`;
      return (
        `<clipitem id="${film.kind}-${kind}${at + 1}"><name>${xml(basename(shot.clip.file))}</name>` +
        `${rates}${place}${source}${fileOf(shot.clip)}</clipitem>`
      );
    };
    // Silent clips get no sound item. The others keep their own start and end, so they stay under
    // their picture.
    const heard = shots.filter(({ clip }) => clip.channels > 0);
    const size = `<width>${width}</width><height>${height}</height>`;
    const seconds = song ? song.duration - song.from : 0;
    // Rounded down, so the item can't run past the song's end: 26 seconds at 30000/1001 are 779
    // frames. The start is rounded to the nearest frame, so second 4 is frame 120.
    const length = Math.min(frames, Math.floor((seconds * rate.num) / rate.den));
    const begins = Math.round(((song?.from ?? 0) * rate.num) / rate.den);
    // The song's file id carries the film's kind and is written in full for each film, on a second
    // audio track beside the clips' sound.
    const music = song
      ? `<track><clipitem id="${film.kind}-song"><name>${xml(basename(song.file))}</name>${rates}` +
        `<start>0</start><end>${length}</end><in>${begins}</in><out>${begins + length}</out>` +
        `<file id="song-${film.kind}"><name>${xml(basename(song.file))}</name><pathurl>${urlOf(song.file)}</pathurl>` +
        `${rates}<media><audio><channelcount>${song.channels}</channelcount></audio></media></file></clipitem></track>`
      : "";
    return [
      `<sequence id="${film.kind}"><name>${xml(project)}</name><duration>${frames}</duration>${rates}<media>`,
      `<video><format><samplecharacteristics>${size}</samplecharacteristics></format><track>`,
      ...shots.map(item("v")),
      "</track></video>",
      `<audio><track>${heard.map(item("a")).join("\n")}</track>${music}</audio>`,
      "</media></sequence>",
    ].join("\n");
  });
  // One bin with the event's name holds everything, the sorted bins before the sequences.
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    "<!DOCTYPE xmeml>",
    '<xmeml version="5">',
    bin(event, [...(withClips ? bins : []), ...sequences]),
    "</xmeml>",
    "",
  ].join("\n");
}

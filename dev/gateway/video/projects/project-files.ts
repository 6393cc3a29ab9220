/**
 * NAME     project-files: an edit as a project for its editor
 * SCOPE    FCPXML for Final Cut Pro and DaVinci Resolve, XMEML for Premiere Pro
 */
import { basename } from "node:path";
import { pathToFileURL } from "node:url";
import { type Rational, rational } from "#main/editing/fcp/media-time.ts";
import { BASIC_TITLE } from "#dev/editors/final-cut-effects.ts";
import type { SpanWire } from "#main/shared/render-spec-wire.ts";
import type { EditParams, LibraryClip } from "#main/shared/video-wire.ts";
import type { PlacedCutaway } from "../edit/delivered.ts";
import { clipsIn } from "../edit/broll.ts";
import { lengthOf } from "../edit/cuts.ts";
import type { Voice } from "../hearing/listening.ts";
import { type Music, type Sound, soundAsset, soundClip } from "../edit/music.ts";
import type { Shot } from "../edit/punch-ins.ts";
import type { Chapter, PlacedText } from "../edit/screen-texts.ts";
import { keptSteps, skinFilters, skinResources } from "../edit/skin.ts";
import { shapesAt, type TouchUp } from "../edit/touch-up.ts";
import type { ShotSound } from "../edit/voice-level.ts";
import { xml } from "./xml-text.ts";

/**
 * What both writers take. Shots are given in frames of the recording, while cutaways, texts,
 * chapters and music pieces stand in frames of the finished edit, counted from 0 where the first
 * shot starts.
 */
export interface Edit {
  params: EditParams;
  project: string;
  rate: Rational;
  /**
   * In playing order, each with its `to` left out: 100 to 150 plays 50 frames. `sounds` is matched
   * to these by index, so both lists must keep the same order.
   */
  kept: readonly Shot[];
  /** Of the recording. */
  frames: number;
  cutaways: readonly PlacedCutaway[];
  /** Premiere Pro takes none. */
  texts?: readonly PlacedText[];
  chapters?: readonly Chapter[];
  music?: Music | null;
  touchUp?: TouchUp | null;
  /** Of each shot. Without them, the camera's sound plays as it is. */
  sounds?: readonly ShotSound[];
  /** Premiere Pro takes none. */
  voice?: Voice | null;
}

/**
 * Lays the shots end to end on one spine and hangs everything else on the shot in which it starts.
 * What starts after the last shot ends has no shot to hang on and is not written. An item that
 * outlasts its shot keeps its full length.
 */
export function fcpxml(edit: Edit): string {
  const { params, project, rate, kept, frames, cutaways } = edit;
  const { texts = [], chapters = [], music = null, touchUp = null } = edit;
  const { sounds = [], voice = null } = edit;
  const spoken: Sound | null = voice && { ...voice, id: "voice", duration: voice.duration_s };
  const { file, source, importOptions } = params;
  // Whole frames as a fraction of a second: at 30000/1001, 48 frames give 48048/30000s. Decimal
  // seconds would be rounded and drift off the frame grid.
  const time = (count: number) => `${count * rate.den}/${rate.num}s`;
  // Takes the piece's length in seconds, where the clips of the spine use frame fractions. Each
  // piece plays from the song's own beginning.
  const musicClip = (played: Music | null, { start, end }: SpanWire, offset: string) => {
    const length = ((end - start) * rate.den) / rate.num;
    return played
      ? soundClip(played.sound, { offset, from: 0, length, gain_db: played.gain_db, lane: -2 })
      : "";
  };
  // The recording's timecode at its first frame: 3600 s at 25 fps gives 90000. The asset's start
  // and every place inside a clip must include it, or the clips would point outside the asset.
  const tcFrames = Math.round(((source.tc_start_s ?? 0) * rate.num) / rate.den);
  const steps = keptSteps(params, touchUp);
  const skinOf = ({ from, to }: Shot) => {
    // The shapes are looked up once for each shot, at its middle in seconds: frames 100 to 200 at
    // 25 fps give 300 / 25 / 2 = 6. The shot keeps that one set for its whole length.
    const shapes = touchUp && shapesAt(touchUp, ((from + to) * rate.den) / rate.num / 2);
    return shapes && steps.length > 0 ? skinFilters(params, steps, shapes) : "";
  };
  let at = 0;
  const clips = kept.map((shot, index) => {
    const { from, to, scale } = shot;
    const { gain_db = 0, voice_s = null } = sounds[index] ?? {};
    const length = ((to - from) * rate.den) / rate.num;
    // With a voice and a place in it for this shot, the sound plays from a clip of its own, hung
    // on the shot's first frame. The shot itself is then limited to its picture, or the speech
    // would be heard twice.
    const separate =
      spoken && voice_s !== null
        ? soundClip(spoken, { offset: time(tcFrames + from), from: voice_s, length, gain_db })
        : "";
    const end = at + to - from;
    // The place of what hangs on a clip is given in the clip's own time.
    const placeOf = ({ start }: { start: number }) => time(tcFrames + from + start - at);
    // `end` is left out, so what starts right on a join hangs on the later shot only. For a shot
    // from frame 500 that plays at 100, an item at 130 is placed at 530, plus `tcFrames`.
    const isHere = ({ start }: { start: number }) => start >= at && start < end;
    const connected = [
      separate,
      ...cutaways.filter(isHere).map((one) => cutawayClip(one, placeOf(one), time)),
      ...texts
        .filter(isHere)
        .map((one) =>
          titleClip(one, { id: texts.indexOf(one) + 1, offset: placeOf(one), time, source }),
        ),
      ...(music?.pieces ?? []).filter(isHere).map((one) => musicClip(music, one, placeOf(one))),
    ];
    const marks = chapters
      .filter(isHere)
      .map((one) => `<chapter-marker start="${placeOf(one)}" value="${xml(one.name)}"/>`);
    const clip =
      `<asset-clip ref="r2" offset="${time(at)}" name="${xml(basename(file))}"` +
      ` start="${time(tcFrames + from)}" duration="${time(to - from)}"${separate && ' srcEnable="video"'}`;
    // Moved on only now: the clip's offset, `isHere` and `placeOf` above all read `at` as the
    // start of this shot.
    at = end;
    const size = scale ? `<adjust-transform scale="${scale} ${scale}"/>` : "";
    // The gain is applied once, here or on the separate voice clip. A gain of 0 dB writes nothing.
    const level = gain_db && !separate ? `<adjust-volume amount="${gain_db}dB"/>` : "";
    // The order is fixed by the format: adjustments, then what hangs on the clip, then markers,
    // then filters. A project in another order doesn't match the FCPXML document type.
    const inside = size + level + [...connected, ...marks, skinOf(shot)].join("");
    return inside ? `${clip}>${inside}</asset-clip>` : `${clip}/>`;
  });
  // The resources have to define each id that the spine refers to, such as r1, r2, `title` and
  // those of the cutaways. An optional one is written only when the edit uses it.
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    "<!DOCTYPE fcpxml>",
    '<fcpxml version="1.11">',
    ...importOptionsOf(params),
    "<resources>",
    `<format id="r1" frameDuration="${rate.den}/${rate.num}s" width="${source.width}" height="${source.height}"/>`,
    `<asset id="r2" name="${xml(basename(file))}" start="${time(tcFrames)}" duration="${time(frames)}"` +
      ` hasVideo="1" hasAudio="1" format="r1" audioSources="1" audioChannels="${source.audio_channels}"` +
      ` audioRate="${source.audio_rate}">`,
    `<media-rep kind="original-media" src="${xml(pathToFileURL(file).href)}"/>`,
    "</asset>",
    ...clipsIn(cutaways).map(cutawayAsset),
    ...(spoken ? [soundAsset(spoken)] : []),
    ...(music ? [soundAsset(music.sound)] : []),
    ...(texts.length > 0 ? [`<effect id="title" name="Basic Title" uid="${BASIC_TITLE}"/>`] : []),
    ...skinResources(params, steps),
    "</resources>",
    "<library>",
    `<event name="${xml(importOptions?.event ?? "Ottervale")}">`,
    `<project name="${xml(project)}">`,
    `<sequence format="r1" duration="${time(lengthOf(kept))}" tcStart="0s" tcFormat="NDF">`,
    "<spine>",
    ...clips,
    "</spine>",
    "</sequence>",
    "</project>",
    "</event>",
    "</library>",
    "</fcpxml>",
    "",
  ].join("\n");
}

/**
 * Gives no lines without import options, so a caller can spread the result straight into its
 * document. `cutOwnProject` writes its header with it too.
 */
export function importOptionsOf({ importOptions }: EditParams): string[] {
  if (!importOptions) return [];
  const { library, copy_assets, suppress_warnings } = importOptions;
  return [
    "<import-options>",
    `<option key="library location" value="${xml(`${pathToFileURL(library).href}/`)}"/>`,
    `<option key="copy assets" value="${copy_assets}"/>`,
    `<option key="suppress warnings" value="${suppress_warnings}"/>`,
    "</import-options>",
  ];
}

/**
 * A rate that can't be read counts as 25 fps. The asset and its clips both take the rate from
 * here, so they agree even then.
 */
const rateOf = (clip: LibraryClip): Rational => rational(clip.fps) ?? { num: 25, den: 1 };

/** The file's own timecode, in frames. */
const beginOf = (clip: LibraryClip): number => {
  const { num, den } = rateOf(clip);
  return Math.round(((clip.tc_start_s ?? 0) * num) / den);
};

/**
 * A cutaway has a format of its own, since its size and frame rate may differ from the
 * recording's. `cutawayClip` refers to the asset by the same clip id.
 */
function cutawayAsset(clip: LibraryClip): string {
  const { id, file, name, duration_s, width, height, has_audio } = clip;
  const { num, den } = rateOf(clip);
  // Rounded down to whole frames, so that the asset doesn't claim a frame past the file's end:
  // 4.03 s at 25 fps is 100.75 frames and gives 100/25s.
  const length = `${Math.floor((duration_s * num) / den) * den}/${num}s`;
  const start = `${beginOf(clip) * den}/${num}s`;
  return [
    `<format id="${id}-format" frameDuration="${den}/${num}s" width="${width}" height="${height}"/>`,
    `<asset id="${id}" name="${xml(name)}" start="${start}" duration="${length}" hasVideo="1"` +
      `${has_audio ? ' hasAudio="1"' : ""} format="${id}-format">` +
      `<media-rep kind="original-media" src="${xml(pathToFileURL(file).href)}"/></asset>`,
  ].join("\n");
}

function cutawayClip(
  { clip, start, end, src_in_s }: PlacedCutaway,
  offset: string,
  time: (frames: number) => string,
): string {
  const { num, den } = rateOf(clip);
  // Two rates meet in this clip. Its start is counted in the cutaway's own frames, while offset
  // and duration use the recording's. Two seconds into a 25 fps file whose timecode begins at 10 s
  // gives 250 + 50 frames, so 300/25s.
  const from = `${(beginOf(clip) + Math.round((src_in_s * num) / den)) * den}/${num}s`;
  return (
    `<asset-clip ref="${clip.id}" lane="1" offset="${offset}" name="${xml(clip.name)}" start="${from}"` +
    ` duration="${time(end - start)}" srcEnable="video"/>`
  );
}

/** Its place is counted from the middle, in per cent of the frame's height, upwards. */
function titleClip(
  { text, sub, start, end, style }: PlacedText,
  {
    id: number,
    offset,
    time,
    source: { width, height },
  }: {
    id: number;
    offset: string;
    time: (frames: number) => string;
    source: EditParams["source"];
  },
): string {
  // The caller numbers titles by their place in the whole edit, not within one shot, so titles on
  // different shots don't share a style id.
  const id = `text-${number}`;
  // Counted on a height of 1080 whatever the recording's size: 5 per cent gives 54.
  const size = Math.round((style.size_pct / 100) * 1080);
  // Both axes use the height as their unit, so x is stretched by the frame's shape. At 1920 by
  // 1080, the right edge gives 89 and the top edge gives 50.
  const x = Math.round(((style.place.x - 0.5) * 100 * width) / height);
  const y = Math.round((0.5 - style.place.y) * 100);
  return (
    `<title ref="title" lane="2" offset="${offset}" name="${xml(text)}" duration="${time(end - start)}">` +
    `<text><text-style ref="${id}">${xml(sub ? `${text}\n${sub}` : text)}</text-style></text>` +
    `<text-style-def id="${id}"><text-style font="${xml(style.font)}" fontFace="${xml(style.face)}"` +
    ` fontSize="${size}" fontColor="1 1 1 1" alignment="${style.align ?? "center"}"/></text-style-def>` +
    `<adjust-transform position="${x} ${y}"/></title>`
  );
}

/** `effect`: goes into every video clip of the recording. */
export function xmeml(
  { params, project, rate, kept, frames, cutaways, ...more }: Edit,
  effect = "",
): string {
  // A touch-up isn't read from the edit here: what goes on the picture arrives as finished text in
  // `effect`.
  const { chapters = [], music = null, sounds = [] } = more;
  const { file, source } = params;
  // XMEML takes a whole number and a flag in place of a fraction: 30000/1001 becomes 30 with TRUE,
  // 25/1 becomes 25 with FALSE. The flag depends on the denominator being exactly 1001.
  const timebase = Math.round(rate.num / rate.den);
  const rates = `<rate><timebase>${timebase}</timebase><ntsc>${rate.den === 1001 ? "TRUE" : "FALSE"}</ntsc></rate>`;
  const name = xml(basename(file));
  const media =
    `<file id="file-1"><name>${name}</name><pathurl>${xml(pathToFileURL(file).href)}</pathurl>${rates}` +
    `<duration>${frames}</duration><media><video><samplecharacteristics><width>${source.width}</width>` +
    `<height>${source.height}</height></samplecharacteristics></video><audio><channelcount>${source.audio_channels}` +
    "</channelcount></audio></media></file>";
  // Called once for the picture and once for the sound. Both count from 0 over the same shots, so
  // the two tracks stay in step. A scale of 1.2 is written as 120, a gain of -6 dB as 0.5012.
  const track = (kind: string) => {
    let at = 0;
    return kept.map(({ from, to, scale }, index) => {
      const start = at;
      at += to - from;
      // The recording is described in full only on the first picture clip. All later ones, the
      // sound clips included, refer to it by id.
      const isFirst = kind === "v" && index === 0;
      return (
        `<clipitem id="${kind}-${index + 1}"><name>${name}</name>${rates}<start>${start}</start><end>${at}</end>` +
        `<in>${from}</in><out>${to}</out>${isFirst ? media : '<file id="file-1"/>'}` +
        `${kind === "v" ? effect + sizeEffect(scale) : levelEffect(sounds[index]?.gain_db ?? 0)}</clipitem>`
      );
    });
  };
  const above = ({ clip, start, end, src_in_s }: PlacedCutaway, index: number) => {
    // Counted at the recording's rate, unlike in `cutawayClip`, because the clip item and its file
    // are both written with `rates`. The index in the id keeps two uses of one clip apart.
    const from = Math.round((src_in_s * rate.num) / rate.den);
    return (
      `<clipitem id="${clip.id}-${index + 1}"><name>${xml(clip.name)}</name>${rates}<start>${start}</start><end>${end}</end>` +
      `<in>${from}</in><out>${from + end - start}</out><file id="file-${clip.id}"><name>${xml(clip.name)}</name>` +
      `<pathurl>${xml(pathToFileURL(clip.file).href)}</pathurl>${rates}</file></clipitem>`
    );
  };
  // Takes the music first and gives back the function that `map` calls for each piece. As in
  // `fcpxml`, each piece starts at the song's beginning.
  const below =
    ({ sound, gain_db }: Music) =>
    ({ start, end }: SpanWire, at: number) =>
      `<clipitem id="song-${at + 1}"><name>${xml(basename(sound.file))}</name>${rates}<start>${start}</start>` +
      `<end>${end}</end><in>0</in><out>${end - start}</out><file id="song"><name>${xml(basename(sound.file))}</name>` +
      `<pathurl>${xml(pathToFileURL(sound.file).href)}</pathurl>${rates}<media><audio><channelcount>2</channelcount>` +
      `</audio></media></file>${levelEffect(gain_db)}</clipitem>`;
  // Video must come before audio, since the first picture clip holds the description that the
  // sound clips refer to. Chapters become markers on the sequence, in frames of the edit; an `out`
  // of -1 makes each a point without length.
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    "<!DOCTYPE xmeml>",
    '<xmeml version="5">',
    "<sequence>",
    `<name>${xml(project)}</name>`,
    `<duration>${lengthOf(kept)}</duration>`,
    rates,
    "<media>",
    "<video><track>",
    ...track("v"),
    "</track>",
    ...(cutaways.length > 0 ? ["<track>", ...cutaways.map(above), "</track>"] : []),
    "</video>",
    "<audio><track>",
    ...track("a"),
    "</track>",
    ...(music ? ["<track>", ...music.pieces.map(below(music)), "</track>"] : []),
    "</audio>",
    "</media>",
    ...chapters.map(
      (one) => `<marker><name>${xml(one.name)}</name><in>${one.start}</in><out>-1</out></marker>`,
    ),
    "</sequence>",
    "</xmeml>",
    "",
  ].join("\n");
}

/** Premiere Pro's own motion effect, in per cent. */
const sizeEffect = (scale: number | undefined): string =>
  scale
    ? "<filter><effect><name>Basic Motion</name><effectid>basic</effectid><effectcategory>motion</effectcategory>" +
      "<effecttype>motion</effecttype><mediatype>video</mediatype><parameter><parameterid>scale</parameterid>" +
      `<name>Scale</name><valuemin>0</valuemin><valuemax>1000</valuemax><value>${Math.round(scale * 100)}</value>` +
      "</parameter></effect></filter>"
    : "";

/** A share of the sound's own level. */
const levelEffect = (gain_db: number): string =>
  gain_db === 0
    ? ""
    : "<filter><effect><name>Audio Levels</name><effectid>audiolevels</effectid><effectcategory>audiolevels</effectcategory>" +
      "<effecttype>audiolevels</effecttype><mediatype>audio</mediatype><parameter><parameterid>level</parameterid>" +
      `<name>Level</name><value>${(10 ** (gain_db / 20)).toFixed(4)}</value></parameter></effect></filter>`;

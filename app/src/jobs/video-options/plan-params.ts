/**
 * NAME     plan-params: writes an edit's options as the engine's plan request
 * NOTES    What needs the user's own files goes under `asks`. The job runner makes it real before the plan.
 */
import { defaultSpec } from "#main/jobs/edit-spec/fields.ts";
import { captionStyleOf } from "./caption-params.ts";
import type {
  ClipChoices,
  EditChoices,
  EditorId,
  EditParams,
  RecordingFacts,
} from "#main/shared/video-wire.ts";
import { clipFindParams } from "../clip-options.ts";
import type { OptionFlags } from "./hints/index.ts";
import type { VideoOptions } from "./types.ts";

/** The engine takes a level of the music as the distance from its own. */
const USUAL_MUSIC_DB = defaultSpec().sound.music.gainDb;

/** What the words asked for that only this computer has. */
export interface PlanAsks {
  style?: "mine";
  /** What the words named, which no style may change. */
  styleSaid?: { aspect: boolean; zooms: boolean; captions: boolean };
  music?: { from: string; mood: string | null; level: string | null };
  cameras?: true;
  broll?: string;
  reference?: string;
  lut?: { name: string | null };
  /** How much of the LUT, or of the match with another video's colour, is applied. */
  strength?: number;
  native?: string[];
  subtitles?: true;
}

export type PlanParams = EditParams & { asks?: PlanAsks };

export interface PlanInput {
  file: string;
  source: RecordingFacts;
  outDir: string;
  editor: EditorId;
  options: VideoOptions;
}

export function planParams(
  { file, source, outDir, editor, options }: PlanInput,
  flags: OptionFlags = {},
): PlanParams {
  const asks = asksOf(options);
  return {
    file,
    source,
    outDir,
    editor,
    ...choicesOf(options, editor),
    ...(flags.studio === true && studioChoicesOf(options)),
    ...(Object.keys(asks).length > 0 && { asks }),
  };
}

function choicesOf(options: VideoOptions, editor: EditorId): EditChoices {
  const { cutParts = {}, grade, look, colourStrength } = options;
  const strength = colourStrength ? { strength: colourStrength } : {};
  return {
    aspect: options.aspect,
    ...(options.captionsOnly && { scope: "captions-only" }),
    clarity: clarityOf(options.clarity),
    ...cutParts,
    ...(options.language && { language: options.language }),
    captions: captionStyleOf(options),
    zooms: { mode: zoomsOf(options.zooms) },
    level: options.level,
    ...(options.isolate && { sound: { isolate: true } }),
    ...((grade === "correct" || grade === "warm" || grade === "cool") && {
      grade: { kind: grade, ...strength },
    }),
    ...(look && { look, ...(colourStrength && { look_strength: colourStrength }) }),
    ...(isRetouch(options.retouch) && { retouch: options.retouch }),
    ...(options.chapters && { chapters: true }),
    ...(options.write && { write: true }),
    ...(options.clips > 0 && { clips: clipsOf(options, editor) }),
  };
}

function clipsOf(options: VideoOptions, editor: EditorId): ClipChoices {
  const { together, ...find } = clipFindParams(options);
  return {
    count: options.clips,
    ...(options.clipsAspect && { aspect: options.clipsAspect }),
    ...(options.reel && { reel: true }),
    ...(options.clipsHeadline && { headline: true }),
    ...find,
    ...(together && editor === "finalcut" && { together }),
  };
}

function studioChoicesOf(options: VideoOptions): EditChoices {
  const { transitions = {}, zoomRhythm, musicGainDb, musicDuckDb } = options;
  const moves = (
    [
      ["mask", options.zoomMask],
      ["fade", transitions.fade],
      ["chapter-dissolves", transitions.chapters],
      ["zoom-through", transitions.zoomThrough],
      ["push", options.push],
      ["toward-face", options.towardFace],
    ] as const
  ).flatMap(([move, isOn]) => (isOn ? [move] : []));
  const sound = {
    ...(options.isolate && { isolate: true }),
    ...(options.clean !== undefined && { clean: options.clean }),
    ...(options.muteWords && {
      mute: options.muteWords,
      bleep: options.bleepMode ?? ("bleep" as const),
    }),
    ...(options.soundEffects && { effects: options.soundEffects }),
  };
  const mix = {
    ...(musicGainDb !== undefined && { gain_db: musicGainDb - USUAL_MUSIC_DB }),
    ...(musicDuckDb !== undefined && { duck_db: musicDuckDb }),
    ...(options.musicFadeInS && { fade_in_s: options.musicFadeInS }),
    ...(options.musicFadeOutS && { fade_out_s: options.musicFadeOutS }),
  };
  return {
    ...(moves.length > 0 && { moves }),
    ...(zoomRhythm && { zooms: { mode: zoomsOf(options.zooms), ...zoomRhythm } }),
    ...(options.layout && { layout: options.layout }),
    ...(options.layoutScenes && { scenes: options.layoutScenes }),
    ...(options.follow && { follow: true }),
    ...(options.brollLayout && { broll_layout: options.brollLayout }),
    ...(Object.keys(sound).length > 0 && { sound }),
    ...(Object.keys(mix).length > 0 && { mix }),
    ...(options.texts && { texts: options.texts }),
  };
}

function asksOf(options: VideoOptions): PlanAsks {
  const { style, said, music, reference, grade, native, colourStrength } = options;
  return {
    ...(style && { style }),
    ...(said && { styleSaid: said }),
    ...(music && {
      music: {
        from: options.musicFrom ?? "loops",
        mood: options.musicMood,
        level: options.musicLevel,
      },
    }),
    ...(options.cameras && { cameras: true }),
    ...(options.broll && { broll: options.broll }),
    ...(reference && { reference }),
    ...(grade === "lut" && { lut: { name: options.lutName ?? null } }),
    ...((grade === "lut" || grade === "reference") &&
      colourStrength && { strength: colourStrength }),
    ...(native.length > 0 && { native }),
    ...(options.ownSubtitles && { subtitles: true }),
  };
}

const clarityOf = (value: string): NonNullable<EditChoices["clarity"]> =>
  value === "off" || value === "light" || value === "heavy" ? value : "medium";
const zoomsOf = (value: string): "off" | "punch" | "ease" =>
  value === "punch" || value === "ease" ? value : "off";
const isRetouch = (value: string | null): value is NonNullable<EditChoices["retouch"]> =>
  value === "subtle" || value === "natural" || value === "stronger";

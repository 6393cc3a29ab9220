/**
 * NAME     studio-options: the choices that only the Edit Studio offers, as options and as fields
 * SCOPE    studioOptionsOf for optionsFromSpec, fromStudioOptions for specFromOptions
 */
import type { CaptionOverrides, RangeS, StudioChoices } from "#main/jobs/video-options/types.ts";
import { isNumber, isRecord, recordOf, type UnknownRecord } from "#main/shared/values.ts";
import { defaultSpec } from "./fields.ts";
import type { EditSpec, Stretch } from "./types.ts";

const secondsOf = ({ fromS, toS }: Stretch): RangeS => ({ from_s: fromS, to_s: toS });

export function studioOptionsOf(spec: EditSpec, overrides: CaptionOverrides): StudioChoices {
  const { captions, sound } = spec;
  return {
    ...(captions.look !== "none" && {
      ...(Object.keys(overrides).length > 0 && { captionOverrides: overrides }),
      ...(captions.ownFile && { ownSubtitles: true }),
      ...(captions.glossary.length > 0 && { glossary: [...captions.glossary] }),
    }),
    ...(spec.texts.length > 0 && {
      texts: spec.texts.map(({ fromS, toS, ...text }) => ({
        ...text,
        ...secondsOf({ fromS, toS }),
      })),
    }),
    ...(!spec.motion.zoomTitle && { zoomTitle: false }),
    ...(spec.cut.scope === "edit" && pictureOptionsOf(spec)),
    ...(spec.outputs.clips.count > 0 && clipOptionsOf(spec.outputs.clips)),
    ...(sound.clean !== null && { clean: sound.clean }),
    ...(sound.ride !== null && { ride: sound.ride }),
    ...(sound.muteWords.length > 0 && {
      muteWords: [...sound.muteWords],
      ...(sound.bleepMode === "mute" && { bleepMode: "mute" }),
    }),
    ...(sound.effects !== "off" && { soundEffects: sound.effects }),
    ...(sound.music.on && mixOptionsOf(sound.music)),
  };
}

function pictureOptionsOf({ motion, shape, broll }: EditSpec): StudioChoices {
  const { fade, chapterDissolves, zoomThrough, rhythm } = motion;
  return {
    ...(motion.mask && { zoomMask: true }),
    ...((fade || chapterDissolves || zoomThrough) && {
      transitions: {
        ...(fade && { fade }),
        ...(chapterDissolves && { chapters: true }),
        ...(zoomThrough && { zoomThrough }),
      },
    }),
    ...(motion.push && { push: true }),
    ...(motion.towardFace && { towardFace: true }),
    ...(rhythm && { zoomRhythm: { every_s: rhythm.everyS, scale: rhythm.scale } }),
    ...(shape.layout !== "fill" && { layout: shape.layout }),
    ...(shape.scenes.length > 0 && {
      layoutScenes: shape.scenes.map((scene) => ({ ...secondsOf(scene), layout: scene.layout })),
    }),
    ...(shape.follow && { follow: true }),
    ...(broll.from && broll.layout !== "full" && { brollLayout: broll.layout }),
  };
}

function clipOptionsOf(clips: EditSpec["outputs"]["clips"]): StudioChoices {
  return {
    ...(clips.headline && !clips.reel && { clipsHeadline: true }),
    ...(clips.length !== "auto" && { clipsLength: clips.length }),
    ...(clips.genre !== "auto" && { clipsGenre: clips.genre }),
    ...(clips.prompt && { clipsFind: clips.prompt }),
    ...(clips.keywords.length > 0 && { clipsKeywords: [...clips.keywords] }),
    ...(clips.range && { clipsRange: secondsOf(clips.range) }),
    ...(clips.shape !== "auto" && { clipsShape: clips.shape }),
    ...(clips.together && { clipsTogether: true }),
    ...(clips.hookFirst && { clipsHookFirst: true }),
  };
}

function mixOptionsOf(music: EditSpec["sound"]["music"]): StudioChoices {
  const usual = defaultSpec().sound.music;
  return {
    ...(music.gainDb !== usual.gainDb && { musicGainDb: music.gainDb }),
    ...(music.duckDb !== usual.duckDb && { musicDuckDb: music.duckDb }),
    ...(music.fadeInS > 0 && { musicFadeInS: music.fadeInS }),
    ...(music.fadeOutS > 0 && { musicFadeOutS: music.fadeOutS }),
  };
}

type Put = (path: string, value: unknown) => void;

const flag = (value: unknown): boolean => value === true;
const flagOrNull = (value: unknown): boolean | null => (typeof value === "boolean" ? value : null);
const textOr = (value: unknown, usual: string | null): unknown =>
  typeof value === "string" ? value : usual;
const copyOf = (value: unknown): unknown[] => (Array.isArray(value) ? [...value] : []);
const stretchOf = ({ from_s, to_s }: UnknownRecord) => ({ fromS: from_s, toS: to_s });

/** Puts each field as the options give it. The caller validates the whole spec. */
export function fromStudioOptions(options: UnknownRecord, put: Put): void {
  const overrides = recordOf(options["captionOverrides"]);
  const overridden = (key: string) =>
    Object.hasOwn(overrides, key) ? (overrides[key] ?? "none") : null;
  put("captions.position", textOr(overrides["position"], null));
  put("captions.uppercase", flagOrNull(overrides["uppercase"]));
  for (const key of ["motion", "shadow", "glow"]) put(`captions.${key}`, overridden(key));
  put("captions.wordBox", flagOrNull(overrides["hotBox"]));
  put("captions.lines", [1, 2].find((lines) => lines === overrides["lines"]) ?? null);
  put("captions.speakers", flag(overrides["speakers"]));
  put("captions.ownFile", flag(options["ownSubtitles"]));
  put("captions.glossary", copyOf(options["glossary"]));
  put("texts", copyOf(options["texts"]).map(screenTextOf));

  const transitions = recordOf(options["transitions"]);
  put("motion.mask", flag(options["zoomMask"]));
  put("motion.fade", flag(transitions["fade"]));
  put("motion.chapterDissolves", flag(transitions["chapters"]));
  put("motion.zoomThrough", flag(transitions["zoomThrough"]));
  put("motion.push", flag(options["push"]));
  put("motion.towardFace", flag(options["towardFace"]));
  put("motion.zoomTitle", options["zoomTitle"] !== false);
  const rhythm = options["zoomRhythm"];
  put(
    "motion.rhythm",
    isRecord(rhythm) ? { everyS: rhythm["every_s"], scale: rhythm["scale"] } : null,
  );

  put("shape.layout", textOr(options["layout"], "fill"));
  const scenes = copyOf(options["layoutScenes"]).map(recordOf);
  put(
    "shape.scenes",
    scenes.map((scene) => ({ ...stretchOf(scene), layout: scene["layout"] })),
  );
  put("shape.follow", flag(options["follow"]));
  put("broll.layout", textOr(options["brollLayout"], "full"));

  const find = options["clipsFind"];
  const range = options["clipsRange"];
  put("outputs.clips.headline", flag(options["clipsHeadline"]));
  put("outputs.clips.length", textOr(options["clipsLength"], "auto"));
  put("outputs.clips.genre", textOr(options["clipsGenre"], "auto"));
  put("outputs.clips.shape", textOr(options["clipsShape"], "auto"));
  put("outputs.clips.prompt", typeof find === "string" && find.trim() ? find : null);
  put("outputs.clips.keywords", copyOf(options["clipsKeywords"]));
  put("outputs.clips.range", isRecord(range) ? stretchOf(range) : null);
  put("outputs.clips.together", flag(options["clipsTogether"]));
  put("outputs.clips.hookFirst", flag(options["clipsHookFirst"]));

  const { music } = defaultSpec().sound;
  const numberOr = (value: unknown, usual: number) => (isNumber(value) ? value : usual);
  put("sound.clean", flagOrNull(options["clean"]));
  put("sound.ride", flagOrNull(options["ride"]));
  put("sound.muteWords", copyOf(options["muteWords"]));
  put("sound.bleepMode", options["bleepMode"] === "mute" ? "mute" : "bleep");
  put("sound.effects", textOr(options["soundEffects"], "off"));
  put("sound.music.gainDb", numberOr(options["musicGainDb"], music.gainDb));
  put("sound.music.duckDb", numberOr(options["musicDuckDb"], music.duckDb));
  put("sound.music.fadeInS", numberOr(options["musicFadeInS"], 0));
  put("sound.music.fadeOutS", numberOr(options["musicFadeOutS"], 0));
}

function screenTextOf(given: unknown): UnknownRecord {
  const { kind, text, sub, overrides, ...range } = recordOf(given);
  return {
    kind,
    text,
    ...(sub ? { sub } : {}),
    ...stretchOf(range),
    ...(isRecord(overrides) && { overrides: { ...overrides } }),
  };
}

/**
 * NAME     describe: says in one phrase what an edit will do
 * PURPOSE  The plan card and the spoken price name only what the project will really carry.
 */
import { clipsSaid } from "../clip-options.ts";
import type { OptionFlags } from "./hints/index.ts";
import { languageName } from "./hints/languages-said.ts";
import { SCREEN_TEXT_KINDS } from "./option-sets.ts";
import type { VideoOptions } from "./types.ts";
import { numberWord } from "./hints/words.ts";

export interface Promised {
  /** What the plan takes back, such as "music". */
  leave?: readonly string[];
  /** The captions go out as a caption track, not in the picture. */
  closedCaptions?: boolean;
  /** Only the look's colour is carried. */
  lookColour?: boolean;
}

const SHAPES: ReadonlyMap<string, string> = new Map([
  ["16:9", "wide"],
  ["9:16", "vertical"],
  ["1:1", "square"],
  ["4:5", "portrait"],
]);
const CUTS: ReadonlyMap<string, string> = new Map([
  ["light", "light clean-up"],
  ["medium", "clean cut"],
  ["heavy", "tight cut"],
]);
const LEVELS: ReadonlyMap<string | number, string> = new Map([
  ["youtube", "loudness for YouTube"],
  ["instagram", "loudness for Instagram"],
  ["social", "loudness for social media"],
  ["podcast", "podcast loudness"],
  ["streaming", "loudness for streaming"],
  ["broadcast", "broadcast loudness"],
  ["broadcast-us", "US broadcast loudness"],
  ["off", "the sound as recorded"],
]);
const GRADES: ReadonlyMap<string, string> = new Map([
  ["correct", "corrected colour"],
  ["warm", "warmer colour"],
  ["cool", "cooler colour"],
  ["reference", "the colour of your other video"],
]);

export function describeOptions(
  options: VideoOptions,
  promised: Promised = {},
  _flags: OptionFlags = {},
): string {
  const isLeft = (part: string) => promised.leave?.includes(part) === true;
  const keeps = (part: string, words: string | false | null | undefined) =>
    isLeft(part) || !words ? [] : [words];
  const { music, retouch, grade, look, captionsOnly } = options;

  const withParts = [
    ...keeps("cutParts", keptPhrase(options)),
    ...(captionsOnly ? [] : keeps("captions", captionsPhrase(options, promised))),
    ...keeps("zooms", zoomsPhrase(options)),
    ...keeps("reference", options.reference === "style" && "the style of your other video"),
    ...keeps("style", options.style && "your own style"),
    ...keeps(
      "look",
      look && `the ${look.replace("-", " ")} ${promised.lookColour ? "colour" : "look"}`,
    ),
    ...keeps(
      grade === "reference" && isLeft("reference") ? "reference" : "grade",
      grade === "lut" ? lutPhrase(options) : GRADES.get(grade ?? ""),
    ),
    ...keeps("retouch", retouch && `a ${retouch === "natural" ? "" : `${retouch} `}skin touch-up`),
    ...keeps("level", levelPhrase(options.level)),
    ...keeps("music", music && musicPhrase(options)),
    ...keeps("cameras", options.cameras && "your other cameras"),
    ...keeps("broll", options.broll && "B-roll"),
    ...textsSaid(options.texts ?? []),
    ...keeps("chapters", options.chapters && "chapters"),
  ];
  const extras = [
    ...keeps("clips", clipsPhrase(options)),
    ...keeps("captions", subtitleFilesPhrase(options)),
    ...keeps("write", options.write && "a title and description"),
  ];
  const main = captionsOnly
    ? captionsPhrase(options, promised) || "your recording as it is"
    : cutPhrase(options, isLeft("shape"));
  const all = withParts.length > 0 ? `${main} with ${listed(withParts)}` : main;
  const phrase = extras.length > 0 ? `${all}, plus ${listed(extras)}` : all;
  return phrase.charAt(0).toUpperCase() + phrase.slice(1);
}

function cutPhrase({ aspect, clarity }: VideoOptions, keepsShape: boolean): string {
  const shape = keepsShape ? undefined : SHAPES.get(aspect);
  const cut = CUTS.get(clarity);
  if (cut) return shape ? `a ${shape} ${cut}` : `a ${cut}`;
  return shape ? `your recording uncut, ${shape}` : "your recording uncut";
}

function keptPhrase({ clarity, cutParts = {} }: VideoOptions): string | null {
  const kept = Object.keys(cutParts);
  return clarity === "off" || kept.length === 0 ? null : `the ${listed(kept)} kept`;
}

function captionsPhrase(options: VideoOptions, promised: Promised): string | null {
  const { captions, captionFont, burnLang } = options;
  if (captions === "none") return null;
  const isUnnamed = captions === "clean" || promised.leave?.includes("captionLook");
  const named = isUnnamed ? "" : `${captions.replace("-", " ")} `;
  const look = promised.closedCaptions ? "closed " : named;
  const hasFont =
    captionFont && !promised.closedCaptions && !promised.leave?.includes("captionFont");
  return [
    options.ownSubtitles && !promised.leave?.includes("ownSubtitles")
      ? `your own subtitles as ${look}captions`
      : `${look}captions`,
    hasFont && `in ${captionFont}`,
    burnLang && `in ${languageName(burnLang)}`,
  ]
    .filter(Boolean)
    .join(" ");
}

/** The captions in the picture stay in the spoken language. */
function subtitleFilesPhrase({ captions, burnLang, language, languages }: VideoOptions) {
  const others = languages.filter((one) => one !== burnLang && one !== (language ?? "en"));
  if (captions === "none" || others.length === 0) return null;
  const files = others.length === 1 ? "a subtitle file" : "subtitle files";
  return `${files} in ${listed(others.map(languageName))}`;
}

function zoomsPhrase({ zooms, zoomMask, captionsOnly }: VideoOptions): string | null {
  if (captionsOnly) return null;
  if (zoomMask) return "punch-ins on the cuts";
  if (zooms === "ease") return "slow zooms";
  return zooms === "punch" ? "punch-ins" : null;
}

function lutPhrase({ lutName }: VideoOptions): string {
  return lutName ? `your “${lutName}” LUT` : "your LUT";
}

function levelPhrase(level: VideoOptions["level"]): string | null {
  if (level === null) return null;
  return LEVELS.get(level) ?? `loudness at ${level} LUFS`;
}

function musicPhrase({ musicFrom, musicMood, musicLevel }: VideoOptions): string {
  const level = musicLevel === "low" ? "quiet " : "";
  if (musicFrom === "file") return `your own ${level}music`;
  return `${level}${musicMood ? `${musicMood} ` : ""}music`;
}

function clipsPhrase(options: VideoOptions): string | null {
  const { clips, reel, clipsAspect } = options;
  if (!(clips > 0)) return null;
  const shape = SHAPES.get(clipsAspect ?? "");
  const shaped = shape ? `${shape} ` : "";
  if (reel) return `a ${shaped}reel of ${numberWord(clips)}${clipsSaid(options)}`;
  return `${clips === 1 ? "a" : numberWord(clips)} ${shaped}short${clips === 1 ? "" : "s"}${clipsSaid(options)}`;
}

const TEXT_NAMES = {
  headline: ["a headline", "headlines"],
  overlay: ["a text on screen", "texts on screen"],
  "lower-third": ["a lower third", "lower thirds"],
} as const;

/** "a headline", "two texts on screen" */
export function textsSaid(texts: readonly { kind: string }[]): string[] {
  return SCREEN_TEXT_KINDS.flatMap((kind) => {
    const count = texts.filter((text) => text.kind === kind).length;
    const [one, many] = TEXT_NAMES[kind];
    if (count === 0) return [];
    return [count === 1 ? one : `${numberWord(count)} ${many}`];
  });
}

const listed = (parts: readonly string[]): string => new Intl.ListFormat("en-GB").format(parts);

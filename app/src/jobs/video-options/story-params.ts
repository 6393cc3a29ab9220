/**
 * NAME     story-params: a story film's length, shape and pacing in the user's words
 */
import type { StoryParams } from "#main/shared/video-wire.ts";
import { holds } from "#main/shared/patterns.ts";
import { OWN_SONG, refusesMusic } from "./hints/extras.ts";
import {
  asksFor,
  firstHint,
  type HintTable,
  NUMBER_ITEM,
  numberSaid,
  plainWords,
} from "./hints/words.ts";

const STORY_MIN_S = 15;
const STORY_MAX_S = 600;

/**
 * The groups are read by position in lengthOf, so a capturing group added here, or inside
 * NUMBER_ITEM, would shift them.
 */
const LENGTH = holds`(${NUMBER_ITEM}|an?|half an?)( and a half)? ?(minutes?|mins?|seconds?|secs?)( and a half)?
  (?: (?:and )?(${NUMBER_ITEM}) (?:seconds?|secs?))?`;
/** "1.25 minutes", ".75 min" */
const DECIMAL_MINUTES = /(?<![\d.])\d*\.\d+(?=[ -]?min(?:ute)?s?\b)/gi;
const VERTICAL = holds`vertical|portrait|9 16|reels?|tik ?tok|shorts`;
const WIDE = holds`widescreen|landscape|horizontal|16 9|youtube`;
const BOTH = holds`also|too|as well|both`;
const PACES: HintTable = [
  ["fast", holds`fast(?:er)?(?: paced)?|quick(?:er)?|energetic|punchy|snappy|high energy`],
  ["slow", holds`slow(?:er)?(?: paced)?|calm|gentle|relaxed|dreamy|peaceful`],
  ["cinematic", holds`cinematic|epic|dramatic`],
  ["documentary", holds`documentary|interview style`],
];
const NO_VISION = holds`(?:don't|do not|without) (?:look(?:ing)? at|read(?:ing)?|send(?:ing)?) (?:the |my |any )?(?:pictures?|frames?|footage|images?)`;
/**
 * The lazy one to three words stop at the first joining word, comma or end: "to the Sony and use
 * my own song" gives "sony". A longer name finds no match.
 */
const HERO = holds`match (?:everything|it all|all (?:of )?(?:it|the (?:clips|cameras|shots))|the (?:others|rest)) to (?:the |my )?((?:[^ ,]+ ?){1,3}?)(?= (?:and|with|but|please|camera|footage|clips)|,|$)`;

type StoryChoices = Pick<
  StoryParams,
  "target_s" | "aspect" | "style" | "no_vision" | "no_music"
> & { song?: true; hero_words?: string };

export function storyParamsFromWords(text: string): StoryChoices {
  // Halves go first, because LENGTH reads "2 and a half" but no decimal point. ".5 minutes" has no
  // digit before the point, so the second step turns it into "30 seconds".
  const said = text
    .replace(/(\d)\.5(?!\d)/g, "$1 and a half")
    .replace(DECIMAL_MINUTES, (minutes) => `${Math.round(Number(minutes) * 60)} seconds`);
  const words = plainWords(said);
  const length = lengthOf(words);
  const aspect = aspectOf(words);
  const style = firstHint(PACES, words);
  const [, hero] = HERO.exec(words) ?? [];
  const noMusic = refusesMusic(words);
  // A field that was not asked for is left out, not set to null. Refused music also drops the
  // user's own song.
  return {
    ...(length && { target_s: length }),
    ...(aspect && { aspect }),
    ...(style && { style }),
    ...(NO_VISION.test(words) && { no_vision: true }),
    ...(noMusic && { no_music: true }),
    ...(!noMusic && asksFor(OWN_SONG, words) && { song: true }),
    ...(hero && { hero_words: hero.trim() }),
  };
}

function lengthOf(words: string): number | null {
  const [, said, half, unit, halfAfter, more] = LENGTH.exec(words) ?? [];
  if (!said || !unit) return null;
  // "Two and a half minutes" is 2 + 0.5, times 60, so 150. "Two minutes and 30 seconds" is 120 +
  // 30; the extra seconds count only after minutes.
  const whole = /^an?$/.test(said) ? 1 : said.startsWith("half") ? 0.5 : numberSaid(said);
  const value = whole + (half || halfAfter ? 0.5 : 0);
  const seconds = Math.round(unit.startsWith("m") ? value * 60 + numberSaid(more ?? "0") : value);
  // Five seconds become 15, and twenty minutes become 600.
  return Math.min(STORY_MAX_S, Math.max(STORY_MIN_S, seconds));
}

function aspectOf(words: string): StoryParams["aspect"] | null {
  const isWide = asksFor(WIDE, words);
  // BOTH is read only once vertical is asked for, so "widescreen too" stays 16:9.
  if (asksFor(VERTICAL, words)) return isWide || BOTH.test(words) ? "both" : "9:16";
  return isWide ? "16:9" : null;
}

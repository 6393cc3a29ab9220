/**
 * NAME     clip-options: what the clip finder should look for
 * PURPOSE  The gateway refuses a value that it doesn't know, so such a value is left out.
 * SCOPE    clipFindParams for the plan, clipsSaid for the plan card, and the lists that both take.
 */
import type { ClipFindParams } from "#main/shared/video-wire.ts";
import { isNumber } from "#main/shared/values.ts";
import { round3 } from "#page/lib/common/numbers.ts";
import { characterCount, clockText, plainText } from "./plain-text.ts";
import type { VideoOptions } from "./video-options/types.ts";

/**
 * Either both limits are set or neither is. Without `said`, the card doesn't mention the length.
 */
interface ClipLength {
  min_s?: number;
  max_s?: number;
  said?: string;
}

/**
 * The keys are the accepted values of `clipsLength`. Being a Map, it finds no inherited names such
 * as "constructor".
 */
export const CLIP_LENGTHS: ReadonlyMap<string, ClipLength> = new Map([
  ["auto", {}], // the engine's own 20 to 60 seconds
  ["under-30", { min_s: 10, max_s: 30, said: "under 30 s" }],
  ["30-60", { min_s: 30, max_s: 60, said: "30 to 60 s" }],
  ["60-90", { min_s: 60, max_s: 90, said: "60 to 90 s" }],
  ["90-180", { min_s: 90, max_s: 180, said: "90 s to 3 min" }],
]);
/**
 * "auto" is a valid choice here but is never sent: isChosen treats it as no choice.
 */
export const CLIP_GENRES: readonly string[] = [
  "auto",
  "talk",
  "interview",
  "podcast",
  "lesson",
  "commentary",
  "vlog",
  "product",
  "speech",
  "gaming",
  "comedy",
];
export const CLIP_SHAPES: readonly string[] = ["auto", "story", "tip", "opinion", "list", "answer"];

/**
 * These limits count characters as characterCount does, after plainText. Text over a limit is left
 * out whole, since a cut phrase would ask for something else.
 */
const MAX_FIND = 300;
const MAX_KEYWORDS = 10;
const MAX_KEYWORD = 40;

/**
 * Each option is checked by itself, so one bad value doesn't cost the others. With no usable
 * option the result is {}.
 */
export function clipFindParams(options: Partial<VideoOptions> = {}): ClipFindParams {
  const { min_s, max_s } = CLIP_LENGTHS.get(options.clipsLength ?? "auto") ?? {};
  const find = typeof options.clipsFind === "string" ? plainText(options.clipsFind) : "";
  const keywords = keywordsOf(options.clipsKeywords);
  const range = rangeOf(options.clipsRange);
  // Spreading false, "", null or undefined adds no key, so an option that fails its check is
  // absent and not sent as undefined.
  return {
    ...(min_s && max_s && { min_s, max_s }),
    ...(isChosen(CLIP_GENRES, options.clipsGenre) && { genre: options.clipsGenre }),
    ...(isChosen(CLIP_SHAPES, options.clipsShape) && { shape: options.clipsShape }),
    ...(options.clipsHookFirst === true && { hookFirst: true }),
    ...(options.clipsTogether === true && { together: true }),
    ...(find && characterCount(find) <= MAX_FIND && { find }),
    ...(keywords.length > 0 && { keywords }),
    ...(range && { range }),
  };
}

/** Returns "" or a phrase that follows "three shorts" on the plan card. */
export function clipsSaid(options: Partial<VideoOptions> = {}): string {
  // Written as a negation so that NaN also gives "", as do a missing count and 0.
  if (!((options.clips ?? 0) > 0)) return "";
  // Taking the checked values keeps the card from naming a keyword or range that the plan leaves
  // out.
  const { range, keywords } = clipFindParams(options);
  const length = options.reel ? undefined : CLIP_LENGTHS.get(options.clipsLength ?? "auto")?.said;
  const more = (keywords?.length ?? 0) > 1 ? " or another word you listed" : "";
  // Only the first keyword is quoted. Parts that don't apply are falsy and are filtered out before
  // joining, so no stray comma appears.
  const parts = [
    length,
    range && `from ${clockText(range.from_s)} to ${clockText(range.to_s)}`,
    keywords && `where you say “${keywords[0]}”${more}`,
  ].filter(Boolean);
  return parts.length > 0 ? ` (${parts.join(", ")})` : "";
}

function isChosen(values: readonly string[], value: string | undefined): value is string {
  return value !== undefined && value !== "auto" && values.includes(value);
}

/**
 * Lower case comes before the Set, so "Big Sea" and "big sea" count once.
 */
function keywordsOf(given: unknown): string[] {
  if (!Array.isArray(given)) return [];
  const words = given
    .filter((word) => typeof word === "string")
    .map((word) => plainText(word).toLowerCase())
    .filter((word) => word && characterCount(word) <= MAX_KEYWORD);
  // Duplicates go before the cut to ten, or repeats would use up places. The Set keeps the order
  // in which the words were given.
  return [...new Set(words)].slice(0, MAX_KEYWORDS);
}

/**
 * Null stands for no range. It must start at 0 or later and end after it starts; the times are
 * then rounded to three decimals, so 12.3456 becomes 12.346.
 */
function rangeOf(range: VideoOptions["clipsRange"]): ClipFindParams["range"] | null {
  if (!isNumber(range?.from_s) || !isNumber(range.to_s)) return null;
  if (range.from_s < 0 || range.to_s <= range.from_s) return null;
  return { from_s: round3(range.from_s), to_s: round3(range.to_s) };
}

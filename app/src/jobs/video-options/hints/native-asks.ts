/**
 * NAME     native-asks: Final Cut's own features in the user's words
 */
import { holds } from "#main/shared/patterns.ts";
import type { OPTION_SETS } from "../option-sets.ts";

type Recipe = (typeof OPTION_SETS.native)[number];

const NATIVE_HINTS: readonly (readonly [recipe: Recipe, said: RegExp])[] = [
  [
    "fcp.generate-captions",
    holds`final cut(?: pro)?(?:'s)? (?:own )?captions|generate captions in final cut|transcribe to captions`,
  ],
  [
    "fcp.enhance-audio",
    holds`enhance (?:the )?audio|final cut(?: pro)?(?:'s)? audio enhancements?`,
  ],
  ["fcp.magnetic-mask", holds`magnetic masks?`],
  [
    "fcp.auto-mask",
    holds`auto(?:matic)? masks?|mask (?:me|the person|the speaker) automatically|magnetic masks?`,
  ],
  ["fcp.enhance-light-and-color", holds`enhance (?:the )?light and colou?r`],
  ["fcp.detect-edits", holds`detect (?:the )?edits|scene edit detection`],
  [
    "fcp.match-color",
    holds`match colou?r (?:effect|feature|in final cut)|final cut(?: pro)?(?:'s)? match colou?r`,
  ],
  ["fcp.smart-conform", holds`smart conform`],
];
/** As the plan card names each one. */
export const NATIVE_SAID: ReadonlyMap<string, string> = new Map<Recipe, string>([
  ["fcp.generate-captions", "captions"],
  ["fcp.enhance-audio", "Enhance Audio"],
  ["fcp.auto-mask", "Auto Mask"],
  ["fcp.magnetic-mask", "Magnetic Mask"],
  ["fcp.enhance-light-and-color", "Enhance Light and Color"],
  ["fcp.detect-edits", "Detect Edits"],
  ["fcp.match-color", "Match Color"],
  ["fcp.smart-conform", "Smart Conform"],
]);

const NO_NATIVE_RE =
  /(?<![\w'])(?:no|not|don't|never|without|instead of|rather than|skip)(?![\w'])/;
const REFUSAL_REACH = 32;

/** `words` are plain words. */
export function nativeAsks(words: string): string[] {
  const asked: string[] = [];
  for (const [recipe, said] of NATIVE_HINTS) {
    const at = words.search(said);
    if (at < 0 || NO_NATIVE_RE.test(words.slice(Math.max(0, at - REFUSAL_REACH), at))) continue;
    if (recipe === "fcp.auto-mask" && asked.includes("fcp.magnetic-mask")) continue;
    asked.push(recipe);
  }
  return asked;
}

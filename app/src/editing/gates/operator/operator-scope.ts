/**
 * NAME     operator-scope: which steps inside an editor may be offered at all
 * PURPOSE  A step only ever adds. What overwrites, deletes or changes settings is always refused.
 * SCOPE    allowed, before a plan is made; checkPlan, on the plan. Passing is no consent.
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";

/** What each recipe adds. */
export const SCOPE = {
  "fcp.export-file": "a new movie in the job folder",
  "fcp.export-xml": "a new XML file in the job folder",
  "fcp.confirm-import": "a new project in the Ottervale event",
  "fcp.generate-captions": "Final Cut's own captions on the edit's project",
  "fcp.enhance-audio": "Final Cut's own voice isolation on the edit's clips",
  "fcp.auto-mask": "Final Cut's own Auto Mask on the edit's clips",
  "fcp.magnetic-mask": "Final Cut's own Magnetic Mask on the edit's clips",
  "fcp.enhance-light-and-color": "Final Cut's own Enhance Light and Color on the edit's clips",
  "fcp.detect-edits": "Final Cut's own Detect Edits cuts in the edit's clip",
  "fcp.match-color": "Final Cut's own Match Color on the edit's clips",
  "fcp.smart-conform": "Final Cut's own Smart Conform on the edit's project",
  "resolve.import-timeline":
    "a new timeline in the open Resolve project, and its new render in the job folder",
  "premiere.import-files": "new items in the open Premiere Pro project",
  "premiere.export-media": "a new movie in the job folder, from Premiere Pro",
  "premiere.export-xml": "a new XML file in the job folder, from Premiere Pro",
  "premiere.speech-to-text": "Premiere Pro's own captions on the edit's sequence",
  "premiere.enhance-speech": "Premiere Pro's own Enhance Speech on the edit's clips",
  "premiere.auto-reframe": "a new reframed sequence beside the edit's, by Premiere Pro",
  "premiere.scene-edit-detection":
    "Premiere Pro's own Scene Edit Detection cuts in the edit's clip",
  "premiere.auto-color": "Premiere Pro's own Auto Color on the edit's clips",
} as const;

export type RefusedClass =
  | "overwrite"
  | "delete"
  | "preference"
  | "command-set"
  | "share-destination";

/**
 * Looking a name up in SCOPE itself would also find what objects inherit, such as "toString". The
 * Map holds just the listed recipes.
 */
const ADDS: ReadonlyMap<string, string> = new Map(Object.entries(SCOPE));

/** The first class that matches is the answer. */
export const REFUSALS: readonly (readonly [RefusedClass, RegExp])[] = [
  ["overwrite", /\b(?:overwrite|replace|replacing)\b/i],
  ["delete", /\b(?:delete|remove|trash|erase|discard)\b/i],
  ["preference", /\b(?:preferences?|settings)\b/i],
  [
    "command-set",
    /\b(?:command[ -]?set|command[ -]?editor|keyboard shortcuts?|customize|customise)\b/i,
  ],
  ["share-destination", /\b(?:destinations?|make default)\b/i],
];

/** Keys that reach those places, whatever a step calls them. */
export const REFUSED_KEYS: readonly (readonly [RefusedClass, RegExp])[] = [
  ["preference", /^cmd\+comma$/],
  ["command-set", /^cmd\+alt\+k$/],
  ["delete", /^(?:cmd\+)?(?:ctrl\+)?(?:alt\+)?(?:shift\+)?(?:delete|backspace|forwarddelete)$/],
  // Quitting and closing can throw away what isn't saved.
  ["delete", /^cmd\+(?:alt\+)?(?:shift\+)?[qw]$/],
];

/**
 * A slash or the path's end must follow the suffix: "/a/Other.prproj/x.srt" is inside a project,
 * and "/a/Other.prproj.srt" is not.
 */
const OTHER_PROJECT = /\.(?:fcpbundle|prproj|drp|dra)(?:\/|$)/i;
const SUPPORT_FILES =
  /\.fcpbundle(?:\/|$)|(?:\/Library\/Preferences|\/Library\/Application Support\/ProApps)(?:\/|$)/;
const LIBRARY = /\.fcpbundle(?:\/|$)/i;
/**
 * Typed as a set of unknown, so that a verb can be looked up before anything is known about it.
 */
const VERBS: ReadonlySet<unknown> = new Set(["press", "type", "wait"]);

export type Allowed = { ok: true; adds: string } | { ok: false; why: string };
/**
 * `step` is given only when a single step is refused, not when the recipe or the plan's shape is.
 */
export type PlanInScope = { ok: true } | { ok: false; why: string; step?: number };

/** Without "." and "..", so that no detour hides where a path leads. */
function normalize(path: string): string {
  const parts: string[] = [];
  for (const part of path.split("/")) {
    // For "/x/../Films/a", "x" is pushed and taken off again, which leaves "/Films/a". A ".." at
    // the root pops an empty list and changes nothing.
    if (part === "..") parts.pop();
    else if (part && part !== ".") parts.push(part);
  }
  return `/${parts.join("/")}`;
}

/**
 * Anything but text gives null. The patterns must stay without the g flag, since test() on such a
 * pattern remembers its last position and could miss the next match.
 */
const refusedWords = (text: unknown): RefusedClass | null =>
  typeof text === "string" ? (REFUSALS.find(([, words]) => words.test(text))?.[0] ?? null) : null;

/**
 * The name's words are tested before the table, so "fcp.delete-project" is refused as "delete" and
 * not merely as out of scope. The arguments come last, once the recipe is known.
 */
export function allowed(recipe: unknown, given?: unknown): Allowed {
  if (typeof recipe !== "string") return { ok: false, why: "not-in-scope" };
  // Patterns of two words expect a space between them, so "make-default" has to read "make
  // default" first.
  const named = refusedWords(recipe.replace(/[.-]/g, " "));
  if (named) return { ok: false, why: named };
  const adds = ADDS.get(recipe);
  if (!adds) return { ok: false, why: "not-in-scope" };
  const why = refusedArguments(isRecord(given) ? given : {});
  return why ? { ok: false, why } : { ok: true, adds };
}

/**
 * The order decides the answer when several arguments would be refused: the flags come first, then
 * the destination, the files brought in, and the folder.
 */
function refusedArguments(args: UnknownRecord): RefusedClass | null {
  if (args["overwrite"] === true || args["replace"] === true) return "overwrite";
  if (args["delete"] === true || args["remove"] === true) return "delete";
  // The default makes a missing destination equal to null; whatever else is given there is
  // refused.
  const { destination = null } = args;
  if (args["makeDefault"] === true || destination !== null) return "share-destination";
  const captions = Array.isArray(args["captions"]) ? args["captions"] : [];
  const brought = [args["file"], args["project"], args["jobDir"], ...captions];
  const isInside = (path: unknown) =>
    typeof path === "string" && OTHER_PROJECT.test(normalize(path));
  if (brought.some(isInside)) return "overwrite";
  const { dir } = args;
  // A missing folder is no refusal. checkPlan relies on this, as it calls `allowed` with no
  // arguments.
  if (typeof dir !== "string") return null;
  const place = normalize(dir);
  if (!LIBRARY.test(place) && !SUPPORT_FILES.test(place)) return null;
  // The place is refused either way, and this only picks the class: "/Users/a/Library/Preferences"
  // is a preference, while a library is an overwrite.
  return place.includes("Preferences") ? "preference" : "overwrite";
}

/** Typed text is not tested: it is a name or a folder that the recipe has checked. */
export function checkPlan(recipe: unknown, plan: unknown): PlanInScope {
  // Only the recipe's name is tested again here. Its arguments are tested when a caller passes
  // them to `allowed`.
  const isAllowed = allowed(recipe);
  if (!isAllowed.ok) return isAllowed;
  // A plan can hold further parts in `runs`. Steps are numbered across all parts, the plan's own
  // first: after two of its own, the first step of the first run is step 2.
  const parts = [plan, ...(isRecord(plan) && Array.isArray(plan["runs"]) ? plan["runs"] : [])];
  const steps: unknown[] = [];
  for (const part of parts) {
    const own = isRecord(part) ? part["steps"] : null;
    // One part without steps refuses the whole plan, so a plan that has only `runs` doesn't pass.
    if (!Array.isArray(own) || own.length === 0) return { ok: false, why: "no-plan" };
    steps.push(...own);
  }
  for (const [step, given] of steps.entries()) {
    const why = refusedStep(given);
    if (why) return { ok: false, why, step };
  }
  return { ok: true };
}

/**
 * Returns the first reason to refuse, or null. The verb is tested first, so a click is refused
 * whatever its other fields say.
 */
function refusedStep(step: unknown): string | null {
  if (!isRecord(step)) return "bad-step";
  const { verb, keys, why, expect } = step;
  if (!VERBS.has(verb)) return "verb";
  if (verb === "press") {
    // The key patterns are in lower case and match case, so "CMD+Q" has to become "cmd+q" to be
    // refused.
    const chord = typeof keys === "string" ? keys.toLowerCase() : "";
    const refused = REFUSED_KEYS.find(([, pattern]) => pattern.test(chord));
    if (refused) return refused[0];
  }
  const { appears, disappears } = isRecord(expect) ? expect : {};
  // A plain key such as return says nothing about what it confirms, so the step's reason and the
  // texts it waits for are tested too: return with "Replace the file" is an overwrite.
  return refusedWords(why) ?? refusedWords(appears) ?? refusedWords(disappears);
}

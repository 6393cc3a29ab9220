/**
 * NAME     table: what DaVinci Resolve itself can do for an edit after its import
 * SCOPE    FEATURES with each one's scripting calls, ORDER in which they run, and the words that ask for them
 * NOTES    A feature outside ORDER is never sent to Resolve, so its row says why it can't be.
 */
import type { CallRefusal } from "#main/editing/gates/operator/resolve-call.ts";

export interface ResolveFeature {
  /** As the cards name it. */
  name: string;
  /** The scripting calls that it needs, in the order in which the gate is asked about them. */
  calls: readonly string[];
  /** Set as a LUT, through the timeline's node graph. */
  lut?: true;
  /** For an install that doesn't document the node graph's way. */
  alt?: readonly string[];
  /** Keyboard steps that do it where scripting may not. */
  recipe?: string;
  /** Why Resolve's scripting can't do it at all. */
  why?: string;
}

const LUT = {
  calls: ["Project.RefreshLUTList", "Timeline.GetNodeGraph", "Graph.SetLUT"],
  alt: ["TimelineItem.SetLUT"],
  lut: true,
} as const;

export const FEATURES: ReadonlyMap<string, ResolveFeature> = new Map<string, ResolveFeature>([
  ["grade", { name: "the colour grade", ...LUT }],
  ["look", { name: "the film look", ...LUT }],
  ["voice-isolation", { name: "voice isolation", calls: ["Timeline.SetVoiceIsolationState"] }],
  ["scene-cuts", { name: "its scene cuts", calls: ["Timeline.DetectSceneCuts"] }],
  ["stabilization", { name: "stabilization", calls: ["TimelineItem.Stabilize"] }],
  ["smart-reframe", { name: "Smart Reframe", calls: ["TimelineItem.SmartReframe"] }],
  ["magic-mask", { name: "Magic Mask", calls: [], why: "you draw its strokes by hand" }],
  ["retouch", { name: "the skin touch-up", calls: [], why: "Face Refinement is added by hand" }],
  [
    "render",
    {
      name: "the render",
      calls: ["Project.SetRenderSettings", "Project.AddRenderJob", "Project.StartRendering"],
      recipe: "resolve.quick-export",
    },
  ],
]);

export const ORDER: readonly string[] = [
  "grade",
  "look",
  "voice-isolation",
  "scene-cuts",
  "stabilization",
  "smart-reframe",
  "render",
];

/** The words that name a tool of Resolve's, in the order of FEATURES. */
export const ASK_HINTS: readonly (readonly [feature: string, said: RegExp])[] = [
  [
    "scene-cuts",
    /\b(?:detect|find|mark) (?:the )?scene (?:cuts|changes)\b|\bscene cut detection\b/,
  ],
  ["stabilization", /\bstabili[sz](?:e|ed|er|ing|ation)\b|\bless shaky\b/],
  ["smart-reframe", /\bsmart reframe\b/],
  ["magic-mask", /\bmagic mask\b/],
];

/** Cancels a hint that it stands before, as in "don't use Smart Reframe". */
export const NO_ASK_RE =
  /\b(?:no|not|never|without|skip|don't|avoid|instead of)\s+(?:(?!and\b|but\b|then\b)[\w']+\s+){0,3}$/;

/** For each refusal, the short reason that follows a feature's name on the card. */
export const WHY_LINES: ReadonlyMap<string, string> = new Map<CallRefusal, string>([
  ["owner-ruling", "Resolve's own steps are switched off"],
  ["not-installed", "DaVinci Resolve isn't on this Mac"],
  ["free-edition", "only Resolve Studio does it"],
  ["edition-unconfirmed", "Resolve hasn't said yet that it's Studio"],
  ["not-in-api", "this version of Resolve doesn't offer it"],
]);

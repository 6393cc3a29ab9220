/**
 * NAME     features: what each editor's project file takes
 * SCOPE    editorHas, and the words for what is left out
 */
import type { EditorId } from "#main/shared/video-wire.ts";

/** What the planner asks an editor's project for. */
export type Feature =
  | "fades"
  | "effects"
  | "ride"
  | "look"
  | "grade"
  | "retouch"
  | "title"
  | "captionLook"
  | "motion"
  | "zoomTitle"
  | "patch"
  | "isolate"
  | "director"
  | "native";

/** Final Cut Pro's project takes everything. */
export const EDITOR_FEATURES: Readonly<Record<Exclude<EditorId, "finalcut">, ReadonlySet<string>>> =
  {
    // The colour and the voice are set by Resolve itself, after the import.
    resolve: new Set<Feature>(["ride", "director", "look", "grade", "retouch", "isolate"]),
    premiere: new Set<Feature>(["ride", "director", "grade", "isolate"]),
  };

export function editorHas(editor: EditorId, feature: Feature): boolean {
  return editor === "finalcut" || EDITOR_FEATURES[editor].has(feature);
}

export interface LeftOut {
  what: string;
  why: string;
}

const FINAL_CUT_DOES = "only Final Cut Pro's own project carries it";

/** Premiere Pro's column: what its edit leaves out, and why. */
export const PREMIERE_FEATURES = {
  look: { what: "the film look", why: "Premiere Pro takes no colour from this edit yet" },
  title: { what: "the caption title", why: "it is a Final Cut title" },
  captionLook: { what: "the caption look", why: "Premiere Pro styles its own captions" },
  zoomTitle: { what: "your zoom title", why: "it is a Final Cut title" },
  native: { what: "Final Cut's own features", why: FINAL_CUT_DOES },
} as const satisfies Partial<Record<Feature, LeftOut>>;

/** What only a Final Cut project takes, in the plan card's words. */
export const FINAL_CUT_ONLY = {
  fades: "the fades",
  effects: "Final Cut's own effects",
  ride: "the voice ridden phrase by phrase",
  look: "the film look",
  retouch: "the skin touch-up",
  title: "the caption title",
  motion: "captions that move",
  zoomTitle: "your zoom title",
  patch: "changes patched into your own project",
  clean: "Final Cut's noise and hum removal",
  mute: "the muted words",
  fit: "the whole picture fitted in",
  layout: "the frame layout",
  scenes: "the layouts by scene",
  together: "the clips in the edit's own event",
  follow: "the frame that follows the speaker",
  pip: "B-roll as picture in picture",
  face: "punch-ins toward the face",
  soundEffects: "the sound effects",
} as const;
export type FinalCutFeature = keyof typeof FINAL_CUT_ONLY;

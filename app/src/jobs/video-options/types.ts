/**
 * NAME     types: the options of a video edit
 * PURPOSE  An edit asked for in words and one made in the Edit Studio are planned from the same record.
 */
import type { ScreenTextKind } from "./option-sets.ts";

/** Seconds of the recording. */
export interface RangeS {
  from_s: number;
  to_s: number;
}

/** Something the edit will not do, as the plan card names it. */
export interface NotDone {
  kind: string;
  ask: string;
  why: string;
}

export interface CaptionOverrides {
  position?: string;
  uppercase?: boolean;
  /** Null switches off the look's own. */
  motion?: string | null;
  shadow?: string | null;
  glow?: string | null;
  /** The spoken word in a moving box, not in its colour. */
  hotBox?: boolean;
  lines?: 1 | 2;
  speakers?: true;
}

/** A field after `clips` and its kin is present only when it was chosen. */
export interface VideoOptions extends CaptionPasses, StudioChoices {
  language: string | null;
  aspect: string;
  captionsOnly: boolean;
  clarity: string;
  /** The kinds of cut that are off. */
  cutParts?: { pauses?: false; fillers?: false; retakes?: false };
  captions: string;
  captionTitle: string | null;
  packItem: number | null;
  animate: string | null;
  /** The caption languages. */
  languages: string[];
  burnLang: string | null;
  audience: string | null;
  zooms: string;
  /** A named loudness, one in LUFS, "off", or null for automatic. */
  level: string | number | null;
  isolate: boolean;
  music: boolean;
  musicLevel: string | null;
  musicFrom: string | null;
  musicMood: string | null;
  retouch: string | null;
  broll: string | null;
  cameras: boolean;
  style: "mine" | null;
  chapters: boolean;
  write: boolean;
  clips: number;
  clipsAspect: string | null;
  reel: boolean;
  /** Final Cut's own features, by recipe. */
  native: string[];
  unsupported: NotDone[];
  /** Camera moves that no project file carries yet. */
  heldMoves?: string[];
  grade?: string;
  lutName?: string;
  look?: string;
  colourStrength?: number;
  reference?: string;
  /** What the user named; the rest is left to the style or the video to match. */
  said?: { aspect: boolean; captions: boolean; zooms: boolean };
}

export interface CaptionPasses {
  captionScript?: string;
  bilingual?: string;
  proofread?: true;
  keywords?: true;
  emoji?: true;
  captionFont?: string;
}

/** Choices that only the Edit Studio offers. */
export interface StudioChoices {
  captionOverrides?: CaptionOverrides;
  ownSubtitles?: true;
  glossary?: string[];
  clipsHeadline?: true;
  texts?: (RangeS & {
    kind: ScreenTextKind;
    text: string;
    sub?: string;
    overrides?: Record<string, string | boolean | null>;
  })[];
  zoomMask?: true;
  transitions?: { fade?: true; chapters?: true; zoomThrough?: true };
  push?: true;
  towardFace?: true;
  zoomTitle?: false;
  zoomRhythm?: { every_s: number; scale: number };
  layout?: string;
  layoutScenes?: (RangeS & { layout: string })[];
  follow?: true;
  brollLayout?: string;
  clipsLength?: string;
  clipsGenre?: string;
  clipsFind?: string;
  clipsKeywords?: string[];
  clipsRange?: RangeS;
  clipsShape?: string;
  clipsTogether?: true;
  clipsHookFirst?: true;
  clean?: boolean;
  ride?: boolean;
  muteWords?: string[];
  bleepMode?: "mute";
  soundEffects?: string;
  musicGainDb?: number;
  musicDuckDb?: number;
  musicFadeInS?: number;
  musicFadeOutS?: number;
}

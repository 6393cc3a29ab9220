/**
 * NAME     types: the record of an edit's choices
 * PURPOSE  The Edit Studio, the user's words, the router model and saved presets all fill this record.
 * NOTES    Never holds a file path. Times are seconds of the recording.
 */
import type { ScreenTextKind } from "#main/jobs/video-options/option-sets.ts";
import type { EditorId } from "#main/shared/video-wire.ts";

export interface Stretch {
  fromS: number;
  toS: number;
}

export interface Scene extends Stretch {
  layout: string;
}

export interface ScreenText extends Stretch {
  kind: ScreenTextKind;
  text: string;
  /** A lower third's second line. */
  sub?: string;
  overrides?: Record<string, string | boolean | null>;
}

export interface EditSpec {
  v: 1;
  /** The paths of the fields that the user set by hand or named. */
  fixed: Record<string, true>;
  editor: EditorId;
  language: string | null;
  preset: string | null;
  cameras: boolean;
  native: string[];
  texts: ScreenText[];
  shape: { aspect: string; layout: string; follow: boolean; scenes: Scene[] };
  cut: {
    scope: "edit" | "captions-only";
    clarity: string;
    pauses: boolean;
    fillers: boolean;
    retakes: boolean;
  };
  captions: CaptionFields;
  motion: {
    zooms: string;
    rhythm: { everyS: number; scale: number } | null;
    zoomTitle: boolean;
    mask: boolean;
    fade: boolean;
    chapterDissolves: boolean;
    zoomThrough: boolean;
    push: boolean;
    towardFace: boolean;
  };
  sound: {
    level: string | number | null;
    isolate: boolean;
    clean: boolean | null;
    ride: boolean | null;
    muteWords: string[];
    bleepMode: "bleep" | "mute";
    effects: string;
    music: {
      on: boolean;
      from: string;
      mood: string | null;
      under: string | null;
      gainDb: number;
      duckDb: number;
      fadeInS: number;
      fadeOutS: number;
    };
  };
  colour: {
    grade: string | null;
    lutName: string | null;
    look: string | null;
    strength: number | null;
  };
  skin: { retouch: string | null };
  broll: { from: string | null; layout: string };
  style: { mine: boolean; reference: string | null };
  outputs: {
    chapters: boolean;
    write: boolean;
    clips: {
      count: number;
      aspect: string | null;
      reel: boolean;
      length: string;
      genre: string;
      shape: string;
      prompt: string | null;
      keywords: string[];
      range: Stretch | null;
      headline: boolean;
      together: boolean;
      hookFirst: boolean;
    };
  };
}

export interface CaptionFields {
  look: string;
  title: string | null;
  packItem: number | null;
  animate: string | null;
  languages: string[];
  burnLang: string | null;
  script: string | null;
  bilingual: string | null;
  proofread: boolean;
  keywords: boolean;
  emoji: boolean;
  font: string | null;
  audience: string | null;
  position: string | null;
  uppercase: boolean | null;
  /** "none" keeps a look that moves still. */
  motion: string | null;
  shadow: string | null;
  glow: string | null;
  wordBox: boolean | null;
  lines: 1 | 2 | null;
  speakers: boolean;
  ownFile: boolean;
  glossary: string[];
}

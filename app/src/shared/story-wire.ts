/**
 * NAME     story-wire: what the computer tells the video engine of a story's clips
 * PURPOSE  The engine never sees a clip. It pages through these facts, and names a clip only by its id.
 * SCOPE    Types and limits only. video-wire has the needs that ask for them.
 */
import type { ColourSignature } from "#main/editing/analysis/colour/signature.ts";
import type { MusicFeatures } from "#main/editing/analysis/song/format.ts";
import type { ClipSummary } from "#main/editing/analysis/summary.ts";
import type { CustomLutHarvest } from "#main/editing/story/harvest/apply-harvest.ts";

/** In one page of facts or summaries. */
export const PAGE_CLIPS = 250;
/** The most of one clip's sound that is measured for the mix. */
export const TRACK_MAX_S = 120;
/** On one contact sheet, named "T1" to "T24". */
export const SHEET_MAX_TILES = 24;
/** The ids of clips, shots, events and sheets. */
export const STORY_ID = /^[A-Za-z0-9.-]{1,24}$/;
/** A song of the user's own. */
export const SONG_REF = /^song-[0-9a-f]{12}$/;

/** What a need of a story resolves to, by its kind. */
export interface StoryAnswers {
  "clip-facts": { clips: ClipFact[] };
  /** Leaves out the clips that have not been read. */
  "clip-analysis": { clips: ClipSummary[] };
  "clip-features": OnsetEnvelope;
  sheets: StorySheetFact;
  motion: { centre: number; frames: { frame: number; subject: number | null }[] };
  "song-features": SongFact;
  /** The job runner has it transcribed. The engine gets the words, timed on the joined sound. */
  "clip-audio": SpanSound;
  /** The job runner has it measured. The engine gets the levels. */
  tracks: SpanSound;
  colour: ColourFolder | { sigs: Record<string, ColourSignature> } | { paths: string[] };
  "organise-card": { shown: boolean } | { imported: boolean };
}

/** All of them must be met for a film. */
export const STORY_NEEDS = [
  "clip-facts",
  "clip-analysis",
  "clip-features",
  "sheets",
  "motion",
  "song-features",
  "clip-audio",
  "tracks",
  "colour",
  "organise-card",
] as const satisfies readonly (keyof StoryAnswers)[];

export interface ClipFact {
  id: string;
  /** "k1" and on. */
  camera: string;
  /** A full path. The engine writes it into the project, and never opens it. */
  file: string;
  duration_s: number | null;
  fps: [num: number, den: number] | null;
  /** The picture as shown. */
  width: number | null;
  height: number | null;
  tc_start_s: number;
  has_audio: boolean;
  audio_channels: number | null;
  audio_rate: number | null;
  time: {
    created_utc: string | null;
    local: string | null;
    tz_source: string | null;
    confidence: string | null;
    offset: string | null;
    from: string | null;
  } | null;
  gps: { lat: number; lon: number } | null;
  hilights_ms: number[];
  protected: boolean;
  capture_fps: number | null;
  encoding: string | null;
  model: string | null;
  key: StableKey | null;
}

/** Recognises a file under another name. */
export interface StableKey {
  device: number;
  inode: number;
  size: number;
  /** The SHA-256 of its first 64 KB. */
  head: string;
}

/** One byte for each value, in base64: from -2 to 8 standard deviations. */
export interface OnsetEnvelope {
  rate: 100;
  env: string;
}

export interface StorySheetFact {
  v: 1;
  kind: "story-sheet";
  event: string;
  sheet: string;
  mime: "image/jpeg";
  b64: string;
  bytes: number;
  width: number;
  height: number;
  tiles: { id: string; shot: string }[];
  /** The tiles that could not be drawn. */
  missing: string[];
}

export interface SongFact {
  features: MusicFeatures;
  file: string;
  duration_s: number;
  audio_channels: number | null;
  audio_rate: number | null;
}

/** Spans of a clip, joined: 16-bit mono at 16 kHz. */
export interface SpanSound {
  pcm: Uint8Array;
  channels: 1;
}

export interface ColourFolder {
  /** The results folder. The engine's own LUTs lie in its folder "luts". */
  dir: string;
  luts: PlanLut[];
  /** How the user's Final Cut names its Custom LUT effect, once it is known. */
  harvest?: CustomLutHarvest;
}

/** One of the user's LUTs. */
export interface PlanLut {
  id: string;
  path: string;
  sha256: string;
  input: string;
  role: "input" | "look";
  label: string;
  maker: string | null;
  camera: string | null;
}

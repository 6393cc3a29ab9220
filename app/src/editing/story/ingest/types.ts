/**
 * NAME     types: a story's pile of clips
 */
import type { CapVerdict, CardLayout } from "../../gates/story/story-source.ts";
import type { MediaFacts } from "../../media/probe-clip/index.ts";
import type { PileCounts, ProgressSnapshot } from "../progress.ts";

export interface LibraryPlace {
  library: string;
  event: string;
}

/** A file that was left out. `why` is a line to show. */
export interface DroppedFile {
  file: string;
  reason: string;
  why: string;
}

export interface PairedProxy {
  file: string;
  fps: string | null;
  duration_s: number;
}

export interface Chapter {
  file: string;
  /** With all links resolved. */
  real: string;
  duration_s: number | null;
  proxy: PairedProxy | null;
  thumb: string | null;
}

export type JoinedBy = "chapters" | "counter";

/** One file. The files of one long recording share a take's id and stand in order. */
export interface PileClip {
  /** "c001" and on. */
  id: string;
  file: string;
  take: { id: string; chapters: Chapter[]; joined_by: JoinedBy | null };
  duration_s: number;
  facts: MediaFacts;
  removable_volume: boolean;
  in_library: LibraryPlace | null;
  /** The facts were read in an earlier pass. */
  cached: boolean;
}

export interface RemovableVolume {
  volume: string;
  why: "camera-card" | "external-volume";
}

export interface StoryPile {
  storyId: string;
  status: "ok" | "empty" | "over-cap" | "stopped";
  /** To say. Null when there is nothing particular. */
  line: string | null;
  cap: Extract<CapVerdict, { ok: false }> | null;
  clips: PileClip[];
  rejects: DroppedFile[];
  dropped: DroppedFile[];
  /** Further copies of a clip, each with the one that stays. */
  same_file: { file: string; of: string }[];
  proxies: { file: string; of: string }[];
  joins: { files: string[]; by: JoinedBy }[];
  splits: { files: [string, string]; reason: string }[];
  layouts: CardLayout[];
  removable: RemovableVolume[];
  /** The clips may be gone later, so the user is asked whether to copy them. */
  copy_question: boolean;
  counts: PileCounts | null;
  progress: ProgressSnapshot | null;
  notes: string[];
  /** The folder of the cached facts. */
  cache: string;
}

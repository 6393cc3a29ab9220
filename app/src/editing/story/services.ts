/**
 * NAME     services: everything that story mode needs of this computer
 * PURPOSE  The editing lane calls these and knows nothing of tools, panels or folders.
 * SCOPE    Types only. The main process builds the record.
 */
import type { PlanLut } from "#main/shared/story-wire.ts";
import type { ColourSignature } from "../analysis/colour/signature.ts";
import type { MotionFacts } from "../analysis/motion-need.ts";
import type { MusicFeatures } from "../analysis/song/index.ts";
import type { DecodedSound } from "../analysis/sound/index.ts";
import type { DtdVerdict } from "../fcp/check-fcpxml.ts";
import type { EventRequest, EventResult } from "../fcp/import-event.ts";
import type { Refused, StopSignal } from "../frames/index.ts";
import type {
  ReaderClip,
  StoryRead,
  StoryReadOptions,
  StoryReadRecord,
} from "./clip-read/index.ts";
import type { CustomLutHarvest } from "./harvest/index.ts";
import type { StoryPile } from "./ingest/index.ts";
import type { ProgressSnapshot } from "./progress.ts";
import type { FindShot, StorySheet } from "./story-sheet.ts";
import type { Attestations } from "./song-source/attestations.ts";
import type { LutsForPlan } from "./user-luts/types.ts";

/** What the user picked for a story. */
export interface StorySource {
  /** "fcp-event" also stands for a whole library of Final Cut Pro. */
  kind: "fcp-event" | "card" | "files" | "folder";
  /** Absolute, 64 at most. */
  paths: string[];
  /** How many of the picked files are videos. Only for "files". */
  videos: number | null;
  label: string;
  /** The library that the pick lies in. */
  library: string | null;
}

/** `left`: how many of the picked paths were too many. */
export type StoryPick =
  | { ok: true; source: StorySource; left?: number }
  | { ok: false; why: "cancelled" };

/** A song that a film may use. Only `ref` and `features` leave the computer. */
export interface StorySong {
  /** "song-" and 12 hex digits. */
  ref: string;
  features: MusicFeatures;
  file: string;
  duration_s: number;
  audio_channels?: number;
  audio_rate?: number;
}

/** How the engine's questions about a pile's clips are answered. */
export interface ClipReaders {
  /** Returns null for a clip that was not read yet, or that has changed since. */
  loadCached: (
    storyDir: string,
    clip: Pick<ReaderClip, "id" | "file">,
  ) => Promise<StoryReadRecord | null>;
  /** At 16 kHz. */
  decodeSound: (file: string, signal?: AbortSignal) => Promise<DecodedSound | Refused>;
  onsetEnvelope: (mono: Int16Array, rate: number) => Promise<Float64Array> | Float64Array;
  buildSheet: (
    need: unknown,
    clipOf: FindShot,
    signal?: AbortSignal,
  ) => Promise<StorySheet | Refused>;
  /** `fps` is the clip's own rate, as "num/den". */
  motion: (need: {
    clip: string;
    file: string;
    t: unknown;
    reach: unknown;
    fps: string | null;
  }) => Promise<MotionFacts | Refused>;
}

export interface StoryServices extends ClipReaders {
  /** Words for a film make the film. Without it, clips are only sorted. */
  film: boolean;
  pick: () => Promise<StoryPick>;
  /** Reads the headers of all clips. */
  ingest: (
    source: Pick<StorySource, "paths">,
    options: {
      storyId: string;
      signal?: StopSignal;
      onProgress?: (progress: ProgressSnapshot) => void;
    },
  ) => Promise<StoryPile>;
  storyDir: (storyId: string) => string;
  /** Reads the clips themselves. Throws for a path that is not absolute. One read of a story runs at a time. */
  read: (options: Pick<StoryReadOptions, "storyDir" | "clips" | "onProgress">) => StoryRead;
  /** Whether Final Cut Pro's own definition accepts the file. */
  check: (file: string) => Promise<DtdVerdict>;
  importEvent: (request: EventRequest) => Promise<EventResult>;
  /** The names of the events of one library, or of all open ones. Empty when they can't be read. */
  existingEvents: (library: string | null) => Promise<string[]>;
  /** The user's own LUTs, each compared with its file. */
  luts: () => Promise<LutsForPlan>;
  /** The clip's colour around one moment, through a LUT if one is given. Rejects with a plain reason. */
  colourSignature: (request: {
    file: string;
    at_s: number;
    lut?: Pick<PlanLut, "path" | "sha256"> | null;
    source?: { width: number; height: number; duration_s?: number | null } | null;
  }) => Promise<ColourSignature>;
  /** How Final Cut Pro writes its Custom LUT effect, or null until that is known. */
  colourHarvest: () => Promise<CustomLutHarvest | null>;
  /** Songs from the user's music folder. `asked`: without any, the user chooses a file. */
  songs: (request: { asked: boolean; target_s: number }) => Promise<StorySong[]>;
  /** For which songs the user said that they own or license them. */
  attestations: Attestations;
}

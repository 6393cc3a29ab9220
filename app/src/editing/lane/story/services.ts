/**
 * NAME     services: what the lane asks of this computer to sort clips and to make a film of them
 * NOTES    Types only. Nothing that these read of a clip leaves the computer by itself.
 */
import type { ColourSignature } from "#main/editing/analysis/colour/signature.ts";
import type { DtdVerdict } from "#main/editing/fcp/check-fcpxml.ts";
import type { EventRequest, EventResult } from "#main/editing/fcp/import-event.ts";
import type {
  ReaderClip,
  StoryRead,
  StoryReadOptions,
} from "#main/editing/story/clip-read/index.ts";
import type { CustomLutHarvest } from "#main/editing/story/harvest/index.ts";
import type { StoryPile } from "#main/editing/story/ingest/index.ts";

/** What the user picked. */
export interface StorySource {
  kind: "fcp-event" | "card" | "files" | "folder";
  /** Absolute. */
  paths: string[];
  /** How many of loose files are videos. */
  videos: number | null;
  label: string;
  /** The Final Cut library that the pick lies in. */
  library: string | null;
  /** A camera card's size. */
  bytes?: number;
}

export interface StorySong {
  ref: string;
  file: string;
  duration_s: number | null;
  features: unknown;
}

/** Each answers a failure as an ordinary answer, unless it says that it throws. */
export interface StoryServices {
  /** Film words make a film. Without it, they only sort the clips. */
  film: boolean;
  pick: () => Promise<{ ok: true; source: StorySource } | { ok: false; why: "cancelled" }>;
  /** The free pass over the clips' headers. Its facts are cached. */
  ingest: (source: StorySource, story: { storyId: string }) => Promise<StoryPile>;
  storyDir: (storyId: string) => string;
  /** Throws when the read can't start. */
  read: (request: {
    storyId: string;
    storyDir: string;
    clips: readonly ReaderClip[];
    onProgress: NonNullable<StoryReadOptions["onProgress"]>;
  }) => StoryRead | Promise<StoryRead>;
  check: (file: string) => Promise<DtdVerdict>;
  importEvent: (request: EventRequest) => Promise<EventResult>;
  /** Of one library, or of every open one. */
  existingEvents: (library: string | null) => Promise<string[]>;
  luts: () => Promise<{ luts: { id: string }[]; missing: unknown[] }>;
  /** Throws with a plain reason. */
  colourSignature: (request: {
    file: string;
    at_s: number;
    lut?: string | null;
    source?: { width: number; height: number; duration_s?: number } | null;
  }) => Promise<ColourSignature>;
  colourHarvest: () => Promise<CustomLutHarvest | null>;
  songs: (wish: { asked: boolean; target_s: number }) => Promise<StorySong[]>;
}

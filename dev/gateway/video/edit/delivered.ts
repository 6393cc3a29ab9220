/**
 * NAME     delivered: an edit as it was delivered
 * SCOPE    Types. Its snapshots, projects and cutaways are made from it.
 */
import type { EditParams, LibraryClip } from "#main/shared/video-wire.ts";
import type { Voice } from "../hearing/listening.ts";
import type { Kept, Recording, Removal } from "./cuts.ts";
import type { PunchIn } from "./punch-ins.ts";

export interface PlacedCutaway {
  clip: LibraryClip;
  /** Frames of the edit. */
  start: number;
  end: number;
  src_in_s: number;
}

export interface Delivered {
  params: EditParams;
  project: string;
  revision: number;
  recording: Recording;
  removals: readonly Removal[];
  kept: readonly Kept[];
  punchIns: readonly PunchIn[];
  /** A separate recording that plays as the voice. */
  voice: Voice | null;
  language: string;
  /** Null without captions. */
  fixes: readonly { from: string; to: string }[] | null;
  cutaways: readonly PlacedCutaway[];
}

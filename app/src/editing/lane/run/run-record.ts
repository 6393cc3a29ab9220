/**
 * NAME     run-record: the record of one edit request, from its first word to its delivery
 * NOTES    Saved whole after every step, in the folder of the account that made it. Paths are absolute.
 */
import type { DtdVerdict } from "#main/editing/fcp/check-fcpxml.ts";
import type { ImportVia } from "#main/editing/fcp/import-fcpxml/index.ts";
import type { RunState } from "#main/editing/gates/run/lane-transition.ts";
import type { SeparateSound } from "#main/editing/intake/recording.ts";
import type { NotDone, VideoOptions } from "#main/jobs/video-options/types.ts";
import type { EditorId, RecordingFacts, Stage } from "#main/shared/video-wire.ts";
import type { Entry, Yes } from "../deps.ts";

/** Where in Final Cut a project goes, and what it must show there. */
export interface ImportTarget {
  verdict: Extract<DtdVerdict, { ok: true }>;
  library: string;
  event: string;
  expect: { frameDuration: string; duration: string };
}

export interface EditRun {
  v: 1;
  id: string;
  entry: Entry;
  /** Of the run's lines. Absent for English. */
  lang?: string;
  state: RunState;
  /** Where it was when it was interrupted. */
  from?: RunState;
  createdAt: number;
  updatedAt: number;
  reason?: string;
  /** Its end is not announced. */
  quiet?: boolean;

  // ---- The recording
  file?: string;
  source?: RecordingFacts;
  companion?: SeparateSound | null;
  clip?: string | null;
  name?: string;
  library?: string | null;
  /** The library is the one open in Final Cut, not the recording's. */
  into?: boolean;
  outDir?: string;

  // ---- The plan
  editor?: EditorId;
  studio?: boolean;
  asked?: { words: string; options: VideoOptions };
  specHash?: string;
  jobId?: string;
  stages?: Stage[];
  /** What the yes approves, in agent messages. */
  credits?: number;
  about?: number;
  eta_s?: number;
  engine?: "gateway" | "dev";
  plan?: { blocked: NotDone[]; hash: string | null };
  description?: string;
  promised?: { leave: string[]; closedCaptions: boolean; lookColour: boolean; stills: boolean };
  cant?: string[];
  importable?: boolean;
  /** The Final Cut Pro that the edit goes into, by its bundle id. */
  finalCut?: string;
  project?: string;
  importStep?: "editor" | "none" | "operator" | "per-action" | "setting";
  exportStep?: "operator" | "none";
  fcOnly?: string[];
  notes?: Record<string, string>;
  batch?: string;
  /** The plan whose spoken price was heard to its end. */
  priceHeard?: string;
  revision?: number;
  parent?: string;

  // ---- The job
  approval: { via: Yes; credits: number; plan_hash: string; at: number; batch?: string } | null;
  jobDone: boolean;
  progress?: { done?: number; total?: number; eta_s?: number };
  stage?: { id: string; role: string | null } | null;
  budgetAsk?: { total: number | null; more: number | null };
  failCode?: string | null;
  failWhy?: string | null;
  resumable?: boolean;

  // ---- Delivery
  operator?: { offerId: string; sessionId: string | null } | null;
  delivery?: {
    /** The project, in the edit's own folder. */
    file?: string;
    project?: string;
    target?: ImportTarget;
    import?: { status: string; via?: ImportVia; why?: string };
    gaps: string[];
    export?: { status: string };
    movie?: string;
  };
  deliveredAt?: number;
  mode?: "story" | "organise";
  clips?: number;
  readProgress?: { done: number; total: number; eta_s?: number };
}

export const RUN_ID = /^edit-[a-z\d]{1,12}-[a-z\d]{1,24}$/;

export function runName(run: EditRun): string {
  return run.name ?? "your recording";
}

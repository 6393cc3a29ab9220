/**
 * NAME     deps: what the editing lane asks of the rest of the app
 * NOTES    Types only. A collaborator that is missing makes its step answer "not available".
 */
import type { EditingAudit } from "#main/editing/audit.ts";
import type { LaneCard } from "#main/editing/cards/index.ts";
import type { Intake, IntakeRequest } from "#main/editing/intake/recording.ts";
import type { ReadOptions } from "#main/editing/intake/options.ts";
import type { ToolDeps } from "#main/jobs/editor-app.ts";
import type { FileStore, RecordStore } from "#main/jobs/store/file-store.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { UnknownRecord } from "#main/shared/values.ts";

export type Entry = "voice" | "typed" | "desk" | "studio";
export type Yes = "click" | "voice";

export interface SayOptions {
  /** Raised by the lane itself, not in answer to the user. */
  later?: boolean;
  /** Shown when the line can't be said. */
  notice?: string;
  noticeOnly?: boolean;
  language?: string | undefined;
}
/** `done` settles true once the whole line was heard. Null: heard at once. */
export type Said = { heard: false } | { heard: true; done: Promise<boolean> | null };

/** The running edit, as the balloon shows it. */
export interface WorkInfo {
  runId: string;
  kind: "editing" | "reading";
  name: string;
  done?: number;
  total?: number;
  eta_s?: number;
  stageId?: string;
  role?: string;
  team?: string;
}

export interface LaneFlags {
  parked: boolean;
  /** The Edit Studio is on. */
  studio: boolean;
  importWithoutAsking: boolean;
  pc: boolean;
  /** Which engine runs the jobs. */
  engine: "gateway" | "dev";
  /** The results folder from Settings. */
  outRoot: string | null;
}

/** The job runner. Its answers are read as records, and a failure is no answer. */
export interface JobsApi extends Record<
  "planVideo" | "start" | "stop" | "resume" | "budgetAnswer" | "status",
  (given: unknown) => unknown
> {
  active: () => string[];
}

export interface LaneDeps {
  clock: Clock;
  jobs: JobsApi;
  audit: Pick<EditingAudit, "write">;
  /** The signed-in account's runs. */
  store: Pick<RecordStore, "list" | "load"> & {
    here: () => FileStore;
    legacyPending: () => boolean;
  };
  versions: { jobs: () => Promise<string[]>; remove: (jobId: string) => Promise<unknown> } | null;
  /** Goes to the main window on `editing:event`. */
  send: (message: { type: string; runId: string } & UnknownRecord) => void;
  say: (line: string, options: SayOptions) => Said;
  /** Paints the card at the head of the queue. Returns false while the surface is taken. */
  paintCard: (card: LaneCard, runId: string) => boolean;
  clearCard: () => void;
  showWork: (line: string | null, info: WorkInfo | null) => void;
  flags: () => LaneFlags;
  intake: (request: IntakeRequest) => Promise<Intake>;
  options: ReadOptions;
  /** The computer's fonts, or null when they can't be read. */
  fonts: (() => Promise<readonly string[]>) | null;
  /** How Final Cut Pro is reached. Null where edits stay files. */
  finalCut: ToolDeps | null;
  /** Opens the file with the app that owns it. Resolves to false when none did. */
  openFile: (file: string) => Promise<boolean>;
  /** Selects the file in its folder. */
  revealFile: (file: string) => Promise<boolean>;
}

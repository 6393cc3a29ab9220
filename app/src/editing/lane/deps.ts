/**
 * NAME     deps: what the editing lane asks of the rest of the app
 * NOTES    Types only. A collaborator that is missing makes its step answer "not available".
 */
import type { BrollNeeds } from "#main/editing/broll/index.ts";
import type { EditingAudit } from "#main/editing/audit.ts";
import type { LaneCard } from "#main/editing/cards/index.ts";
import type { EditorCatalog } from "#main/editing/catalog/record/index.ts";
import type { Intake, IntakeRequest } from "#main/editing/intake/recording.ts";
import type { StoryServices } from "#main/editing/story/services.ts";
import type { ReadOptions } from "#main/editing/intake/options.ts";
import type { ReadOutcome } from "#main/editing/readback/walkthrough.ts";
import type { JobRunner } from "#main/jobs/runner/index.ts";
import type { ToolDeps } from "#main/jobs/editor-app.ts";
import type { VersionStore } from "#main/jobs/store/version-store.ts";
import type { FileStore, RecordStore } from "#main/jobs/store/file-store.ts";
import type { ColourProof } from "#main/editing/premiere/colour-proof/index.ts";
import type { PremiereReadback } from "#main/editing/premiere/readback/index.ts";
import type { EditSpec } from "#main/jobs/edit-spec/index.ts";
import type { InventoryReader } from "#main/editing/intake/inventory-reader.ts";
import type { FinalCutProof } from "#main/editing/fcp/proof/index.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { EditorId, SoundFile } from "#main/shared/video-wire.ts";

import type { LaneOperator } from "./operator.ts";

export type Entry = "voice" | "typed" | "desk" | "studio";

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
  kind: "editing" | "reading" | "planning";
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
  /** Video editing is on in Settings. */
  enabled: boolean;
  /** The Edit Studio is on. */
  studio: boolean;
  importWithoutAsking: boolean;
  /** Cuts go into the user's own project, where it was read back. */
  patchMode: boolean;
  pc: boolean;
  /** Which engine runs the jobs. */
  engine: "gateway" | "dev";
  /** The results folder from Settings. */
  outRoot: string | null;
  /** The user lets Moxel work in other apps. */
  agentMode: boolean;
  /** Final Cut's own features are held back in this version. */
  ownStepsOff: boolean;
}

/** The job runner. A call that fails is no answer. */
export type JobsApi = Pick<
  JobRunner,
  | "planVideo"
  | "start"
  | "stop"
  | "resume"
  | "revise"
  | "budgetAnswer"
  | "confirmAnswer"
  | "storyOps"
  | "brollAnswer"
  | "status"
  | "transcript"
  | "timeline"
  | "active"
>;

export interface LaneDeps {
  clock: Clock;
  jobs: JobsApi;
  audit: Pick<EditingAudit, "write">;
  /** The signed-in account's runs. */
  store: Pick<RecordStore, "list" | "load"> & {
    here: () => FileStore;
    legacyPending: () => boolean;
    hasSetAside: () => boolean;
  };
  /** The timelines of delivered versions, for Undo. */
  versions: Omit<VersionStore, "account"> | null;
  /** Goes to the main window on `editing:event`. */
  send: (message: { type: string; runId: string } & UnknownRecord) => void;
  say: (line: string, options: SayOptions) => Said;
  /** Shows the card at the head of the queue, as soon as no other feature's is in the way. */
  paintCard: (card: LaneCard, how: { isNews: boolean }) => void;
  clearCard: () => void;
  showWork: (line: string | null, info: WorkInfo | null) => void;
  flags: () => LaneFlags;
  /** In a panel of their own. Null when none were chosen. */
  pickRecordings: () => Promise<readonly string[] | "moved-on" | null>;
  intake: (request: IntakeRequest) => Promise<Intake>;
  /** Whether words ask for a film from clips, or for clips to be sorted. */
  storyAsk: (text: string, where: { app: string | null }) => "film" | "organise" | null;
  /** Null where no editor takes films. */
  story: StoryServices | null;
  /** The results of films go into a folder of it. */
  storiesFolder: () => string;
  /** Asks in the system's own panel. Null: the user chose nothing. */
  choose: (question: {
    text: string;
    options: readonly { id: string; label: string }[];
  }) => Promise<{ id: string } | null>;
  options: ReadOptions;
  /** The computer's fonts, or null when they can't be read. */
  fonts: (() => Promise<readonly string[]>) | null;
  /** The sounds on this computer for "punch-ins", "titles" or "both". */
  soundEffects: (wish: string) => Promise<{
    effects: Partial<Record<"whoosh" | "hit", SoundFile>>;
    missing: readonly ("whoosh" | "hit")[];
  }>;
  /** The Final Cut title in which captions can play. */
  captionTitle: (ask: {
    want: { kind: string; item: number | null };
    appPath: string | null;
  }) => Promise<{ ok: boolean; template?: unknown }>;
  /** What Final Cut Pro has open. Null without one. */
  inventory: InventoryReader;
  /** How Final Cut Pro is reached. Null where edits stay files. */
  finalCut: ToolDeps | null;
  /** Null where no steps run in editors. */
  operator: LaneOperator | null;
  /** Null when it isn't known. */
  editorInstalled: (editor: "premiere" | "resolve") => Promise<boolean | null>;
  /** Reads the user's own export of a Final Cut project. */
  readTimeline:
    | ((request: { project: string; dir: string; signal: AbortSignal }) => Promise<ReadOutcome>)
    | null;
  /** What the installed DaVinci Resolve offers now. */
  resolveCatalog: (() => Promise<EditorCatalog | null>) | null;
  /** Reads the open sequence back from Premiere Pro, on a card of its own. */
  readSequence: PremiereReadback | null;
  /** Which effects Final Cut Pro keeps. Null where it can't be shown. */
  finalCutProof: FinalCutProof | null;
  /** Whether Premiere Pro keeps a colour LUT. Null where it can't be shown. */
  premiereProof: ColourProof | null;
  /** Opens the file with the app that owns it. Resolves to false when none did. */
  openFile: (file: string) => Promise<boolean>;
  /** Lays the choices of a request over the brand kit and the user's saved default. */
  usual: ((asked: EditSpec) => EditSpec | null) | null;
  /** In its own editor, not in the system's choice for such files. */
  openProject: (file: string, editor: EditorId) => Promise<boolean>;
  /** Shows an edit that stays in the app's own editor. Null while that editor is off. */
  openEditor: ((runId: string) => Promise<boolean>) | null;
  /** Brings the main window up, which then shows the storyboard. */
  openStoryboard: (runId: string) => void;
  /** Pictures of the user's own footage, for cutaways. */
  broll: BrollNeeds;
  /** Brings the main window up, which then shows the proposed cutaways. */
  openBrollChooser: (runId: string) => void;
  /** Selects the file in its folder. */
  revealFile: (file: string) => Promise<boolean>;
}

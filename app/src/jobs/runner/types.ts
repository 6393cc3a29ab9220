/**
 * NAME     types: what the job runner keeps of a job, and what it needs
 * NOTES    All money is in agent messages, also where a field is named `credits`.
 */
import type { AgentRuns } from "#main/services/gateway/agent-runs.ts";
import type { VideoEngine } from "#main/services/gateway/video-engine.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type {
  BrollChoiceNeed,
  BrollProposal,
  Estimate,
  Facts,
  GateNeed,
  JobSummary,
  LaneNeed,
  Need,
  StepStatus,
  StoryParams,
  Transcript,
} from "#main/shared/video-wire.ts";
import type { Summary } from "./read-summary.ts";
import type { BrollScope } from "../gates/broll-scope.ts";
import type { ListenProgress } from "../listener/transcribe.ts";
import type { PcmSource } from "../listener/pcm-source.ts";
import type { PlanAsks, PlanParams } from "../video-options/plan-params.ts";

export type JobStatus = "planned" | "running" | "waiting" | "done" | "failed" | "stopped";
export type EngineKind = "gateway" | "dev";

/** How the user gave a yes. */
export type Yes = "click" | "voice";

export interface Approval {
  via: Yes;
  credits: number;
  plan_hash?: string;
}

/** Something made on this computer for the engine. */
export interface MadeFact {
  tag: string;
  group: string;
  key: string;
  value: unknown;
}

export type RevisionNeed = Extract<GateNeed, { kind: "revision" }>;
export type StoryGate = Extract<GateNeed, { kind: "gate" }>;
/** A proposed cutaway, as far as the engine said it. */
type ShownProposal = {
  [Field in keyof BrollProposal]: BrollProposal[Field] extends number
    ? number | null
    : BrollProposal[Field];
};
export type BrollGate = Pick<BrollChoiceNeed, "id" | "set_hash" | "coverage"> & {
  proposals: ShownProposal[];
};

/** Saved whole after every step. */
export interface JobRecord {
  id: string;
  kind: JobSummary["kind"];
  title: string;
  /** Sealed by the engine. */
  state: string;
  summary: Summary;
  estimate: Partial<Estimate>;
  budget: number;
  /** Every recording that the job may hear. */
  sources: string[];
  broll?: BrollScope;
  outDir: string | null;
  status: JobStatus;
  reason?: string;
  written: { path: string; role: string | null }[];
  /** The facts of the step in flight. */
  pending: Facts | null;
  engine: EngineKind;
  approved?: Approval;
  /** The engine has `approved`, and no longer knows the change that it names. */
  isApprovalTaken?: true;
  /** The plan's own approval, which later changes send again. */
  planApproved?: Omit<Approval, "via">;
  /** The delivered edit, while a change to it is read or made. Large states are not kept twice. */
  delivered?: Pick<JobRecord, "state" | "summary" | "written">;
  made?: MadeFact[] | null;
  heard?: Record<string, ListenProgress>;
  revision?: RevisionNeed | null;
  /** The edit is delivered, and stays so whatever becomes of the change. */
  isReadingChange?: true;
  gate?: StoryGate | null;
  brollGate?: BrollGate | null;
  brollChoice?: { set_hash: string; accept: string[]; via: Approval["via"] };
  /** The job can't be resumed, only planned again. */
  replan?: true;
}

export interface JobStore {
  save(id: string, record: JobRecord): Promise<void>;
  load(id: string): Promise<JobRecord | null>;
  list(): Promise<string[]>;
}

export interface Backend {
  kind: EngineKind;
  engine: VideoEngine;
  runs: AgentRuns | null;
  transcribe: ((pcm: PcmSource, options: HearOptions) => Promise<Transcript>) | null;
}

export interface HearOptions {
  language: string | null;
  signal: AbortSignal;
  resume: ListenProgress | undefined;
  onProgress: (progress: ListenProgress) => Promise<void>;
}

export interface NeedContext {
  jobId: string;
  outDir: string | null;
  signal: AbortSignal;
}
export type LaneNeedKind = LaneNeed["kind"] | "broll-sheet";
export type AnswerNeed = (need: UnknownRecord, context: NeedContext) => Promise<unknown>;

/** Facts of a camera's recording. A value that was only assumed is named in `assumed`. */
export interface Probed {
  duration_s?: number;
  width?: number;
  height?: number;
  audio_channels?: number;
  audio_rate?: number;
  assumed?: readonly string[];
}

export interface NotDone {
  kind: string;
  ask: string;
  why: string;
}

/** What the user chose for a plan, beside the song and the cameras that the plan itself names. */
export interface ChosenFiles {
  /** A video to match. */
  reference?: string;
  /** Where cutaways come from. */
  folders?: readonly string[];
  subtitles?: string;
}

/** Makes what the user's words ask for real, such as a song from a file. Moving on to something else ends the request. */
export type ResolveAsks = (
  params: UnknownRecord,
  asks: UnknownRecord,
  backend: Backend,
) => Promise<{ notDone: NotDone[]; chosen?: ChosenFiles } | { movedOn: true }>;

export interface RunnerDeps {
  /** Read afresh for each plan and start. Null when there is no engine, with the reason to show. */
  backendNow: () => Backend | { reason: string };
  store: JobStore;
  clock: Clock;
  /** Names this computer in messages. */
  isWindows: boolean;
  /** The highest version that this computer's export reads. */
  renderSpec: 1 | 2 | 3;
  emit: (event: JobEvent) => void;
  decode: ((file: string, signal: AbortSignal) => Promise<PcmSource>) | null;
  probe: ((file: string) => Promise<Probed>) | null;
  probeSound: ((file: string) => Promise<Probed>) | null;
  savedStyle: ((id: string) => Promise<unknown>) | null;
  resolveAsks: ResolveAsks | null;
  laneNeeds: Partial<Record<LaneNeedKind, AnswerNeed>>;
}

export interface StageFacts {
  jobId: string;
  stageId: string;
  role?: string;
  label?: string;
  /** How many stages have finished. */
  done?: number;
  at?: number;
}
type Eta = JobSummary["eta"];

/** What a running job tells the window and the lanes. */
export type JobEvent =
  | {
      type: "job-start";
      jobId: string;
      title?: string;
      total?: number;
      done?: number;
      eta?: Eta;
      budget?: number;
      spent?: number;
    }
  | ({ type: "stage-start"; attempt?: number; eta?: Eta } & StageFacts)
  | ({ type: "stage-done"; cost?: number; spent?: number; eta?: Eta } & StageFacts)
  | ({ type: "stage-skipped"; error?: string; eta?: Eta } & StageFacts)
  | ({ type: "stage-failed"; error?: string } & StageFacts)
  /** A question before the job changes something of the user's. */
  | { type: "stage-asking"; jobId: string; stageId: string; question: StageQuestion }
  /** `needed` is on top of what was spent. Absent when the engine names no sum. */
  | { type: "budget-question"; jobId: string; spent: number; budget?: number; needed?: number }
  | { type: "job-gate"; jobId: string; gate: "price" | "storyboard" | "broll"; spent?: number }
  | JobEnd;

export interface StageQuestion {
  id: string;
  ask: string;
  why: string;
  stageId: string;
}

export interface JobEnd {
  type: "job-done" | "job-failed" | "job-stopped";
  jobId: string;
  spent?: number;
  reason?: string;
  code?: string;
  during?: "speech";
  /** The job can't be carried on, only planned again. */
  replan?: true;
  review?: JobSummary["review"];
}

/** Files that the user has picked for a plan already. */
export interface Picks {
  music?: string | null;
  reference?: string | null;
  cameras?: readonly string[];
  broll?: readonly string[];
  subtitles?: string | null;
}

/** An edit or a film to be planned. What is missing is refused in words. */
export type PlanJob =
  | (Partial<Omit<PlanParams, "asks">> & { styleId?: string; asks?: PlanAsks & { picked?: Picks } })
  | Partial<StoryParams>;

/** The engine's answer to a step, as far as it was checked. */
export interface StepAnswer {
  state: string;
  summary?: Summary;
  status: StepStatus | (string & {});
  reason?: string;
  needs: Need[];
  calls: number;
  messages: number | null;
  retry_after_s: number | null;
}

export type LaunchEnd =
  | { status: "done" | "failed" | "stopped"; reason?: string; code?: string; during?: "speech" }
  /** A change was read and priced. */
  | { status: "done"; revision: RevisionNeed }
  | { status: "waiting"; gate: StoryGate; reason?: string; blocked?: true }
  | { status: "waiting"; broll: BrollGate };

export type Refused = { ok: false; error: string };
export const refused = (error: string): Refused => ({ ok: false, error });

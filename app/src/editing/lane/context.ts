/**
 * NAME     context: the lane's memory of the account in use
 */
import type { LaneCard } from "#main/editing/cards/index.ts";
import type { FileStore } from "#main/jobs/store/file-store.ts";
import type { JobEvent } from "#main/jobs/runner/types.ts";
import type { StoryRead } from "#main/editing/story/clip-read/index.ts";
import type { StoryPile } from "#main/editing/story/ingest/index.ts";
import type { LaneDeps } from "./deps.ts";
import type { EditRun } from "./run/run-record.ts";

export type QuestionKind =
  | "start"
  | "budget"
  | "confirm"
  | "import"
  | "carry-on"
  | "export"
  | "organise"
  | "broll"
  | "price"
  | "storyboard"
  | "proof"
  | "proof-look"
  | "proof-hand";

export interface Question {
  id: string;
  runId: string;
  kind: QuestionKind;
  askedAt: number;
  spokenAt: number | null;
  /** Said to its end. Only then may a spoken answer count. */
  heard: boolean;
  heardAt: number | null;
  until: number;
  /** Hash of the card it asks about. */
  hash: string | null;
  /** It asks whether to change a finished edit. */
  isChange: boolean;
}

export interface LastAsked extends Pick<Question, "runId" | "kind"> {
  at: number;
  /** When the first hold after it began. */
  heldSince?: number;
}

export interface QueuedCard {
  runId: string;
  kind: string;
  card: LaneCard;
  hash: string | null;
  seenAt?: number;
}

/** Runs that one card prices. */
export interface Batch {
  id: string;
  runIds: readonly string[];
  /** Hash of the card. */
  hash: string;
  credits: number;
  approved: boolean;
}

export interface Lane {
  readonly deps: LaneDeps;
  /** In the order in which they were made. */
  readonly runs: Map<string, EditRun>;
  /** The store that a run was made in, or read from. */
  readonly homes: WeakMap<EditRun, FileStore>;
  readonly byJob: Map<string, string>;
  /** Job events that wait while a start or a carry-on is answered. */
  readonly held: Map<string, JobEvent[]>;
  readonly starting: Set<string>;
  /** Runs whose recording is being read before it is taken. */
  readonly looking: WeakSet<EditRun>;
  readonly batches: Map<string, Batch>;
  readonly saving: Map<string, Promise<void>>;
  accountSeq: number;
  requests: number;
  /** Oldest first. */
  questions: Question[];
  /** The last question that was asked, also if it was cut off or only shown. */
  lastAsked: LastAsked | null;
  asked: number;
  /** The last question that was cut off before its end. */
  cut: { runId: string; kind: QuestionKind; at: number } | null;
  cards: QueuedCard[];
  /** The cards of plans whose choices are being changed. Such a plan can't be started. */
  readonly asidePlans: WeakMap<EditRun, QueuedCard | null>;
  /** How many offers were made to the Operator. */
  offers: number;
  /** Offers that were taken down. Their steps can still begin. */
  readonly withdrawn: Set<string>;
  /** Runs that wait for their project to be opened in the editor. */
  readonly timelineWaits: Map<string, TimelineWait>;
  /** Runs whose end is neither said nor shown. */
  readonly hushed: Set<string>;
  /** The clips of films and sorted events, by run. Read again after a restart. */
  readonly piles: Map<string, Promise<StoryPile | null>>;
  readonly readers: Map<string, StoryReader>;
  /** Sorted clips on their way into Final Cut while their film is made. */
  readonly earlyImports: Map<string, Promise<void>>;
}

export interface StoryReader {
  storyId: string | undefined;
  read: StoryRead;
  /** The user stopped it, and may carry it on before it has ended. */
  isStopped: boolean;
}

export interface TimelineWait {
  answer: "no" | null;
  /** Ends the pause before the next look. */
  wake: () => void;
}

export function createLaneState(deps: LaneDeps): Lane {
  return {
    deps,
    runs: new Map(),
    homes: new WeakMap(),
    byJob: new Map(),
    held: new Map(),
    starting: new Set(),
    looking: new WeakSet(),
    batches: new Map(),
    saving: new Map(),
    accountSeq: 0,
    requests: 0,
    questions: [],
    lastAsked: null,
    asked: 0,
    cut: null,
    cards: [],
    asidePlans: new WeakMap(),
    offers: 0,
    withdrawn: new Set(),
    timelineWaits: new Map(),
    hushed: new Set(),
    piles: new Map(),
    readers: new Map(),
    earlyImports: new Map(),
  };
}

/** The account changed: the run is still stepped and saved, but shows and says nothing. */
export function isGone(lane: Lane, run: EditRun): boolean {
  return lane.runs.get(run.id) !== run;
}

/** The last made run that the test takes. */
export function lastRun(lane: Lane, test: (run: EditRun) => boolean): EditRun | undefined {
  return [...lane.runs.values()].findLast(test);
}

/** A collaborator's answer, or null when it fails. */
export async function answerOf<Answer>(work: () => Answer): Promise<Awaited<Answer> | null> {
  try {
    return await work();
  } catch {
    return null;
  }
}

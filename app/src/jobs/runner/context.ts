/**
 * NAME     context: the runner's tables, and the state of one launch
 * PURPOSE  At most one launch of a job runs at a time, and it alone saves the record.
 */
import { createLog } from "#main/shared/log.ts";
import type { Facts, ReviseRequest, WrittenFacts } from "#main/shared/video-wire.ts";
import type { PcmSource } from "../listener/pcm-source.ts";
import type { Approval, Backend, JobRecord, MadeFact, RunnerDeps } from "./types.ts";

const log = createLog("video-jobs");
const MAX_PLANS = 20;

export interface BudgetQuestion {
  /** The total that the question showed, or null when it named none. */
  least: number | null;
  answer: (yes: Approval | null) => void;
}

/** A question that a job asks before it changes something. */
export interface ConfirmQuestion {
  id: string;
  answer: (yes: boolean) => void;
}

export interface Runner extends RunnerDeps {
  /** Jobs that wait for an approval. */
  plans: Map<string, JobRecord>;
  active: Map<string, { abort: AbortController; record: JobRecord }>;
  /** Ended jobs that could not be saved whole, as on a full disk. The store has less of them. */
  unsaved: Map<string, JobRecord>;
  /** Every job that this process has started, with its last launch. */
  launched: Map<string, AbortController>;
  questions: Map<string, BudgetQuestion>;
  confirms: Map<string, ConfirmQuestion>;
}

export function createContext(deps: RunnerDeps): Runner {
  return {
    ...deps,
    plans: new Map(),
    active: new Map(),
    unsaved: new Map(),
    launched: new Map(),
    questions: new Map(),
    confirms: new Map(),
  };
}

/** A waiting gate or change is never dropped for a new plan. */
export function keepPlan({ plans }: Runner, record: JobRecord): void {
  plans.set(record.id, record);
  const fresh = [...plans.values()].filter(
    ({ status, id }) => status === "planned" && id !== record.id,
  );
  for (const { id } of fresh.slice(0, Math.max(0, plans.size - MAX_PLANS))) plans.delete(id);
}

export interface RunLedger {
  id: string;
  calls: number;
  used: number;
  budget: number;
  isFull: boolean;
  expiresAt: number;
}

interface OpenFile {
  name: string;
  role: string | null;
  size: number;
  parts: Buffer[];
  got: number;
}

/** One set of result files. */
export interface WritePage {
  of: number;
  open: Map<number, OpenFile>;
  /** What the set's files may still hold, unpacked. */
  bytesLeft: number;
  /** How often each first piece of a need has come, by its file and offset. */
  seen: Map<string, number>;
}

export interface Launch {
  record: JobRecord;
  backend: Backend;
  signal: AbortSignal;
  /** What the next step carries. */
  approve: Approval | null;
  revise: ReviseRequest | null;
  /** The user's answers to the job's questions. */
  answers: Map<string, boolean>;
  /** The launch reads a change to a delivered edit. */
  isRevision: boolean;
  /** The facts by their tag, and the tags that have not been sent. */
  made: Map<string, MadeFact & { bytes: number; again: number }>;
  queue: string[];
  pages: Map<string, WritePage>;
  written: WrittenFacts | null;
  /** Why the last results could not be written. */
  writeProblem: string | null;
  /** One recording is decoded at a time. */
  decoded: { file: string; audio: PcmSource } | null;
  undecodable: Map<string, string>;
  run: RunLedger | null;
  runsOpened: number;
  extensions: number;
  /** How many messages this launch may use. */
  allowed: number;
  /** Messages that this launch's settled runs used. */
  usedBefore: number;
}

/** The engine takes the plan's own approval at any time, and that of a change only once. */
export function planApproval(
  { approved, planApproved, budget }: JobRecord,
  via: Approval["via"],
): Approval {
  const plan = planApproved ?? approved;
  const credits = Math.max(plan?.credits ?? 0, approved?.credits ?? budget);
  return { via, credits, ...(plan?.plan_hash && { plan_hash: plan.plan_hash }) };
}

export function createLaunch(
  record: JobRecord,
  backend: Backend,
  signal: AbortSignal,
  revise: ReviseRequest | null,
  isRevision: boolean,
): Launch {
  const { approved = null, isApprovalTaken } = record;
  const launch: Launch = {
    record,
    backend,
    signal,
    approve: approved && isApprovalTaken ? planApproval(record, approved.via) : approved,
    revise,
    answers: new Map(),
    isRevision,
    made: new Map(),
    queue: [],
    pages: new Map(),
    written: null,
    writeProblem: null,
    decoded: null,
    undecodable: new Map(),
    run: null,
    runsOpened: 0,
    extensions: 0,
    allowed: approved?.credits ?? 0,
    usedBefore: 0,
  };
  restoreMade(launch);
  return launch;
}

/** What an earlier launch made and could not send is sent by this one, in the same order. */
function restoreMade(launch: Launch): void {
  for (const fact of launch.record.made ?? []) queueFact(launch, fact);
}

export const sizeOf = (value: unknown): number => Buffer.byteLength(JSON.stringify(value) ?? "");

export const tagOf = (group: string, key: string): string => `${group}:${key}`;

export function queueFact(launch: Launch, fact: Omit<MadeFact, "tag">): void {
  const tag = tagOf(fact.group, fact.key);
  const again = launch.made.get(tag)?.again ?? 0;
  launch.made.set(tag, { ...fact, tag, again, bytes: sizeOf(fact.value) });
  if (!launch.queue.includes(tag)) launch.queue.push(tag);
}

/**
 * Puts what the engine has not taken yet on the record, so that nothing is heard, paid for or written
 * twice after a quit or a stop. `sending` are the facts of the step in flight.
 */
export function keepUnsent(
  { record, made, queue, written }: Launch,
  sending: Facts | null = null,
): void {
  record.pending = sending ?? (written && { written });
  const sent = new Set(tagsIn(sending ?? {}));
  record.made = queue.flatMap((tag) => {
    const fact = made.get(tag);
    if (!fact || sent.has(tag)) return [];
    const { group, key, value } = fact;
    return [{ tag, group, key, value }];
  });
}

/** Returns false for a record that is too large: it is saved without its facts, which can be made again. */
export async function savePending(
  { store }: Pick<Runner, "store">,
  { record }: Pick<Launch, "record">,
): Promise<boolean> {
  const { pending, made } = record;
  try {
    await store.save(record.id, record);
    return true;
  } catch {
    record.pending = pending?.written ? { written: pending.written } : null;
    record.made = null;
    try {
      await store.save(record.id, record);
      return false;
    } finally {
      Object.assign(record, { pending, made });
    }
  }
}

/** Saves a job that isn't running, or keeps it in memory until it is started again. */
export async function keepRecord(runner: Runner, record: JobRecord): Promise<void> {
  const isSaved = await savePending(runner, { record }).catch((error) => {
    log.error("a job was not saved:", error);
    return false;
  });
  if (isSaved) runner.unsaved.delete(record.id);
  else runner.unsaved.set(record.id, record);
}

/** Tells the engine that the computer could not do something. Only the stages that need it fail. */
export function queueUnmet(
  launch: Launch,
  need: { kind: string; key?: string; id?: string },
  error: string,
): void {
  const group = "unmet";
  const key = `${need.kind}:${need.key ?? need.id ?? ""}`;
  queueFact(launch, { group, key, value: { ...need, error } });
}

/** The tags of a set of facts that an earlier launch had ready to send. */
export function tagsIn(facts: Facts): string[] {
  return Object.entries(facts).flatMap(([group, entries]) => {
    if (group === "written" || entries === undefined) return [];
    if (Array.isArray(entries)) {
      return entries.map(({ kind, key, id }) => tagOf(group, `${kind}:${key ?? id ?? ""}`));
    }
    return Object.keys(entries).map((key) => tagOf(group, key));
  });
}

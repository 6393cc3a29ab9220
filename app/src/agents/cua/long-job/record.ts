/**
 * NAME     record: one long job, which is a task's record with a time box, and what is saved of it
 * PURPOSE  A job that a quit or a crash cut off can be offered again. What was saved grants nothing: it needs a new yes.
 * SCOPE    createJob and fromJSON, for the agent's channels and the job runner; pure but for a new id
 */
import { randomBytes } from "node:crypto";
import type { Permit } from "#main/agents/gates/cu-action-tier/types.ts";
import { sameApp } from "#main/agents/gates/open-target/index.ts";
import { isNumber, isRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import { clamp } from "#page/lib/common/geometry.ts";
import type { JobBlock } from "../computer-prompt/job-blocks.ts";
import { readItems, type SavedProgress, TaskRecord, type Ticked } from "../task-record/index.ts";
import { costMicro, creditLimitFor, creditsOf, type TokenCounts } from "./cost.ts";
import { JOB_LIMITS } from "./limits.ts";

export interface AppEntry {
  /** The app's id, in lower case. */
  bundle: string;
  name: string;
}

export interface JobUsage extends TokenCounts {
  /** Model calls. */
  requests: number;
}

interface JobState {
  id: string;
  task: string;
  apps: AppEntry[];
  boxMs: number;
  steps: number;
  createdAt: number;
  boxes: number;
  used: number;
  segments: number;
  usage: JobUsage;
  /** The word that the job ended on. Null for a job that can be offered again. */
  ended: string | null;
}

/** What the journal holds. */
export interface JobJSON extends JobState, Pick<SavedProgress, "notes" | "items"> {
  checkpoint: Pick<SavedProgress, "log">;
}

/** What the user says yes to. */
export interface JobBox {
  boxMs: number;
  /** Now, in ms since 1970. */
  now: number;
  /** What the user ticked on this card. */
  permits: readonly Permit[];
}

export interface JobSpec extends JobBox {
  task: string;
  apps: readonly AppEntry[];
  /** The names of the items, or how many there are. */
  names?: readonly string[] | null | undefined;
  count?: number | null | undefined;
  /** Of a task that the user carries on with. */
  record?: TaskRecord | undefined;
}

export function createJob(spec: JobSpec): Job {
  const { task, apps, names, count, record = new TaskRecord(), ...box } = spec;
  record.list(names, count);
  const state: JobState = {
    id: newId(),
    task,
    apps: normApps(apps),
    boxMs: box.boxMs,
    steps: JOB_LIMITS.maxSteps,
    createdAt: box.now,
    boxes: 0,
    used: 0,
    segments: 0,
    usage: { requests: 0, input: 0, output: 0, cacheRead: 0, cacheWrite: 0 },
    ended: null,
  };
  const job = new Job(state, record);
  job.startBox(box);
  return job;
}

export class Job {
  readonly record: TaskRecord;
  readonly #saved: JobState;
  /** Null until the user has said yes. */
  #box: { endsAt: number; permits: readonly Permit[]; steps: number; usage: JobUsage } | null =
    null;

  constructor(saved: JobState, record: TaskRecord) {
    this.#saved = saved;
    this.record = record;
  }

  get id(): string {
    return this.#saved.id;
  }
  get task(): string {
    return this.#saved.task;
  }
  /** The job starts in the first one. */
  get apps(): readonly AppEntry[] {
    return this.#saved.apps;
  }
  get boxMs(): number {
    return this.#saved.boxMs;
  }
  get segments(): number {
    return this.#saved.segments;
  }
  get permits(): readonly Permit[] {
    return this.#box?.permits ?? [];
  }
  get creditLimit(): number {
    return creditLimitFor(this.boxMs);
  }

  /** Starts a time box after a yes. Time, steps and credits count from here. */
  startBox({ boxMs, now, permits }: JobBox): void {
    const job = this.#saved;
    job.boxMs = clampBox(boxMs);
    job.boxes += 1;
    job.ended = null;
    this.#box = { endsAt: now + job.boxMs, permits, steps: 0, usage: { ...job.usage } };
  }

  /** Returns the reason for which the job must end, if any. A job without a yes has no time left. */
  limitReached(now: number): "time-limit" | "cost-limit" | "job-steps" | null {
    if (!this.#box || now >= this.#box.endsAt) return "time-limit";
    if (this.creditsUsed() >= this.creditLimit) return "cost-limit";
    return this.#box.steps >= this.#saved.steps ? "job-steps" : null;
  }

  /** Since the last yes. */
  creditsUsed(): number {
    const { usage } = this.#saved;
    const before = this.#box?.usage ?? usage;
    return creditsOf(
      costMicro({
        input: usage.input - before.input,
        output: usage.output - before.output,
        cacheRead: usage.cacheRead - before.cacheRead,
        cacheWrite: usage.cacheWrite - before.cacheWrite,
      }),
    );
  }

  // ---- apps ---------------------------------------------------------------------------------------------------------

  inScope(bundle: string | null | undefined): boolean {
    const id = bundle?.trim().toLowerCase();
    if (!id) return false;
    const names = [id, TWINS.get(id)];
    return this.apps.some((app) => names.includes(app.bundle) || sameApp(id, app.bundle));
  }

  /** After the user allowed it, or when a run itself moved to it. */
  addApp(app: AppEntry): void {
    this.#saved.apps = normApps([...this.apps, app]);
  }

  // ---- usage --------------------------------------------------------------------------------------------------------

  /** Adds the usage of one model call, as the gateway reports it. */
  noteUsage(call: unknown): void {
    if (!isRecord(call)) return;
    const { usage } = this.#saved;
    usage.requests += 1;
    usage.input += numberOr(call["input"], 0);
    usage.output += numberOr(call["output"], 0);
    usage.cacheRead += numberOr(call["cache_read"], 0);
    usage.cacheWrite += numberOr(call["cache_write"], 0);
  }

  countStep(steps = 1): void {
    this.#saved.used += steps;
    if (this.#box) this.#box.steps += steps;
  }

  countSegment(): void {
    this.#saved.segments += 1;
  }

  /** Ticks off an item of the task's list. */
  markItem(item: number): Ticked {
    return this.record.tick(item);
  }

  /** For a fresh conversation: the list and the apps. */
  jobBlock(): JobBlock {
    const { total, names, done } = this.record.items;
    return {
      items: total === null ? null : { names, total, done },
      apps: this.apps.map(({ name }) => name),
    };
  }

  /** Where the job got to, in one line. Can be empty. */
  summary(): string {
    const { total, done } = this.record.items;
    return total === null
      ? (this.record.saved().notes.at(-1) ?? "")
      : `${done.length} of ${total} done.`;
  }

  /** Ends the whole job, which is then never offered again. Do not call it at the end of a segment. */
  end(reason: string): void {
    this.#saved.ended = reason;
  }

  toJSON(): JobJSON {
    const { log, ...saved } = this.record.saved();
    return { ...structuredClone(this.#saved), ...saved, checkpoint: { log } };
  }
}

/** The iWork apps have a second id under their newer names. */
const TWINS: ReadonlyMap<string, string> = new Map(
  ["pages", "numbers", "keynote"].flatMap((app) => [
    [`com.apple.iwork.${app}`, `com.apple.${app}`] as const,
    [`com.apple.${app}`, `com.apple.iwork.${app}`] as const,
  ]),
);

// ---- reading back ---------------------------------------------------------------------------------------------------

/** Returns null for an unusable record. The job has no time left until `startBox`. */
export function fromJSON(json: unknown): Job | null {
  if (!isRecord(json) || typeof json["task"] !== "string" || !Array.isArray(json["apps"]))
    return null;
  const apps = normApps(json["apps"]);
  if (apps.length === 0) return null;
  const { id } = json;
  const usage = isRecord(json["usage"]) ? json["usage"] : {};
  const notes = Array.isArray(json["notes"]) ? json["notes"] : [];
  const { log } = isRecord(json["checkpoint"]) ? json["checkpoint"] : { log: [] };
  const items = readItems(json["items"]);
  const record = new TaskRecord({ notes, log: Array.isArray(log) ? log : [], items });
  const state: JobState = {
    id: typeof id === "string" && /^[0-9a-f]{8,32}$/.test(id) ? id : newId(),
    task: json["task"],
    apps,
    boxMs: clampBox(numberOr(json["boxMs"], JOB_LIMITS.minBoxMs)),
    steps: clamp(Math.floor(numberOr(json["steps"], 1)), 1, JOB_LIMITS.maxSteps),
    createdAt: numberOr(json["createdAt"], 0),
    boxes: numberOr(json["boxes"], 1),
    used: numberOr(json["used"], 0),
    segments: numberOr(json["segments"], 0),
    usage: {
      requests: numberOr(usage["requests"], 0),
      input: numberOr(usage["input"], 0),
      output: numberOr(usage["output"], 0),
      cacheRead: numberOr(usage["cacheRead"], 0),
      cacheWrite: numberOr(usage["cacheWrite"], 0),
    },
    ended: null,
  };
  return new Job(state, record);
}

/** Drops unusable and repeated entries. */
export function normApps(apps: readonly unknown[]): AppEntry[] {
  const kept = new Map<string, AppEntry>();
  for (const app of apps) {
    const { bundle: id, name: given } = isRecord(app) ? app : ({} as UnknownRecord);
    const bundle = toText(id).trim().toLowerCase();
    const name = toText(given).trim();
    if (bundle && name && !kept.has(bundle)) kept.set(bundle, { bundle, name });
  }
  return [...kept.values()].slice(0, JOB_LIMITS.maxApps);
}

const clampBox = (boxMs: number): number => clamp(boxMs, JOB_LIMITS.minBoxMs, JOB_LIMITS.maxBoxMs);

const numberOr = (value: unknown, otherwise: number): number =>
  isNumber(value) ? value : otherwise;

const newId = (): string => randomBytes(8).toString("hex");

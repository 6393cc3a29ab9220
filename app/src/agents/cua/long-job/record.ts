/**
 * NAME     record: the state of one long job, and what is saved of it
 * PURPOSE  A job that a quit or a crash cut off can be offered again. What was saved grants nothing: it needs a new yes.
 * SCOPE    createJob and fromJSON, for the agent's channels and the job runner; pure but for a new id
 * NOTES    Never holds a screenshot or a typed text. Lengths are in UTF-16 units.
 */
import { randomBytes } from "node:crypto";
import type { Permit } from "#main/agents/gates/job-permits.ts";
import { sameApp } from "#main/agents/gates/open-target/index.ts";
import { redactSecrets } from "#main/agents/gates/secret-text/index.ts";
import { isNumber, isRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import { clamp } from "#page/lib/common/geometry.ts";
import type { JobBlock } from "../computer-prompt/job-blocks.ts";
import { scrub } from "../screen-control/scrub.ts";
import { costMicro, creditLimitFor, creditsOf, type TokenCounts } from "./cost.ts";
import { JOB_LIMITS } from "./limits.ts";

export interface AppEntry {
  /** The app's id, in lower case. */
  bundle: string;
  name: string;
}

export interface JobItems {
  /** Null when the task only counts them. */
  names: string[] | null;
  /** Null when there is no list. */
  total: number | null;
  /** From 1, ascending. */
  done: number[];
}

export interface JobUsage extends TokenCounts {
  /** Model calls. */
  requests: number;
}

export interface Checkpoint {
  /** Ms since 1970. */
  at: number;
  /** The last actions. */
  log: string[];
}

/** What the journal holds. */
export interface JobJSON {
  id: string;
  task: string;
  apps: AppEntry[];
  boxMs: number;
  steps: number;
  createdAt: number;
  boxes: number;
  used: number;
  notes: string[];
  checkpoint: Checkpoint | null;
  items: JobItems;
  segments: number;
  usage: JobUsage;
  /** The word that the job ended on. Null for a job that can be offered again. */
  ended: string | null;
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
}

export type Ticked = { ok: true } | { ok: false; why: "no-items" | "out-of-range" | "already" };

export function createJob({ task, apps, names, count, ...box }: JobSpec): Job {
  const job = new Job({
    id: newId(),
    task,
    apps: normApps(apps),
    boxMs: box.boxMs,
    steps: JOB_LIMITS.maxSteps,
    createdAt: box.now,
    boxes: 0,
    used: 0,
    notes: [],
    checkpoint: null,
    items: normItems(names, count),
    segments: 0,
    usage: { requests: 0, input: 0, output: 0, cacheRead: 0, cacheWrite: 0 },
    ended: null,
  });
  job.startBox(box);
  return job;
}

export class Job {
  /** Segments in a row that moved nothing on. */
  idleSegments = 0;
  readonly #saved: JobJSON;
  /** Null until the user has said yes. */
  #box: { endsAt: number; permits: readonly Permit[]; steps: number; usage: JobUsage } | null =
    null;

  constructor(saved: JobJSON) {
    this.#saved = saved;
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

  // ---- items --------------------------------------------------------------------------------------------------------

  hasItems(): boolean {
    return this.#saved.items.total !== null;
  }
  itemsTotal(): number | null {
    return this.#saved.items.total;
  }
  itemsDone(): number {
    return this.#saved.items.done.length;
  }

  /** Counts from 1. A ticked item stays ticked. */
  markItem(item: number): Ticked {
    const { items } = this.#saved;
    if (items.total === null) return { ok: false, why: "no-items" };
    if (!Number.isInteger(item) || item < 1 || item > items.total)
      return { ok: false, why: "out-of-range" };
    if (items.done.includes(item)) return { ok: false, why: "already" };
    items.done = ascending([...items.done, item]);
    return { ok: true };
  }

  // ---- progress -----------------------------------------------------------------------------------------------------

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

  /** Keeps a note of the model, without a secret that it has read on the screen. */
  note(text: string): void {
    this.#saved.notes = cleanLines(
      [...this.#saved.notes, redactSecrets(text)],
      JOB_LIMITS.notes,
      JOB_LIMITS.noteChars,
    );
  }

  checkpoint({ at, log }: { at: number; log: readonly string[] }): void {
    this.#saved.checkpoint = { at, log: cleanLog(log) };
  }

  /** For a fresh conversation: the list and the apps. */
  jobBlock(): JobBlock {
    const { total, names, done } = this.#saved.items;
    return {
      items: total === null ? null : { names, total, done },
      apps: this.apps.map(({ name }) => name),
    };
  }

  /** For a fresh conversation: what was done so far. */
  progressBlock(): { notes: readonly string[]; log: readonly string[] } {
    return { notes: this.#saved.notes, log: this.#saved.checkpoint?.log ?? [] };
  }

  /** Where the job got to, in one line. Can be empty. */
  summary(): string {
    const { total, done } = this.#saved.items;
    return total === null ? (this.#saved.notes.at(-1) ?? "") : `${done.length} of ${total} done.`;
  }

  /** Ends the whole job, which is then never offered again. Do not call it at the end of a segment. */
  end(reason: string): void {
    this.#saved.ended = reason;
  }

  toJSON(): JobJSON {
    return structuredClone(this.#saved);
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
  return new Job({
    id: typeof id === "string" && /^[0-9a-f]{8,32}$/.test(id) ? id : newId(),
    task: json["task"],
    apps,
    boxMs: clampBox(numberOr(json["boxMs"], JOB_LIMITS.minBoxMs)),
    steps: clamp(Math.floor(numberOr(json["steps"], 1)), 1, JOB_LIMITS.maxSteps),
    createdAt: numberOr(json["createdAt"], 0),
    boxes: numberOr(json["boxes"], 1),
    used: numberOr(json["used"], 0),
    notes: cleanLines(notes, JOB_LIMITS.notes, JOB_LIMITS.noteChars),
    checkpoint: readCheckpoint(json["checkpoint"]),
    items: readItems(json["items"]),
    segments: numberOr(json["segments"], 0),
    usage: {
      requests: numberOr(usage["requests"], 0),
      input: numberOr(usage["input"], 0),
      output: numberOr(usage["output"], 0),
      cacheRead: numberOr(usage["cacheRead"], 0),
      cacheWrite: numberOr(usage["cacheWrite"], 0),
    },
    ended: null,
  });
}

function readCheckpoint(value: unknown): Checkpoint | null {
  if (!isRecord(value) || !Array.isArray(value["log"])) return null;
  return { at: numberOr(value["at"], 0), log: cleanLog(value["log"]) };
}

function readItems(value: unknown): JobItems {
  const { names, total, done } = isRecord(value) ? value : ({} as UnknownRecord);
  const items = normItems(Array.isArray(names) ? names : null, isNumber(total) ? total : null);
  const most = items.total ?? 0;
  const ticked = Array.isArray(done) ? done : [];
  const isItem = (item: unknown) =>
    Number.isInteger(item) && Number(item) > 0 && Number(item) <= most;
  return { ...items, done: ascending(ticked.filter(isItem)) };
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

function normItems(names?: readonly unknown[] | null, count?: number | null): JobItems {
  const { maxItems, itemChars } = JOB_LIMITS;
  const kept = (names ?? [])
    .map((name) => scrub(name, itemChars))
    .filter(Boolean)
    .slice(0, maxItems);
  if (kept.length > 0) return { names: kept, total: kept.length, done: [] };
  const isCounted = Number.isInteger(count) && Number(count) > 0;
  return { names: null, total: isCounted ? Math.min(Number(count), maxItems) : null, done: [] };
}

const cleanLines = (lines: readonly unknown[], most: number, chars: number): string[] =>
  lines
    .map((line) => scrub(line, chars))
    .filter(Boolean)
    .slice(-most);

export const cleanLog = (log: readonly unknown[]): string[] =>
  cleanLines(log, JOB_LIMITS.logLines, JOB_LIMITS.logChars);

const ascending = (items: readonly number[]): number[] =>
  [...new Set(items)].toSorted((a, b) => a - b);

const clampBox = (boxMs: number): number => clamp(boxMs, JOB_LIMITS.minBoxMs, JOB_LIMITS.maxBoxMs);

const numberOr = (value: unknown, otherwise: number): number =>
  isNumber(value) ? value : otherwise;

const newId = (): string => randomBytes(8).toString("hex");

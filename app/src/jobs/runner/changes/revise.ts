/**
 * NAME     revise: has a change to a delivered edit, or to a film's storyboard, read and priced
 * PURPOSE  Nothing of the edit changes before the user's yes to the change's own price.
 * SCOPE    onRevise, onStoryOps
 */
import { type Blocked, MAX_OPS, MAX_REQUEST, type ReviseRequest } from "#main/shared/video-wire.ts";
import { keepRecord, planApproval, type Runner } from "../context.ts";
import { backendFor } from "../planning/start.ts";
import { launch } from "../steps/launch.ts";
import type { Summary } from "../read-summary.ts";
import {
  type JobRecord,
  type LaunchEnd,
  refused,
  type Refused,
  type StoryGate,
  type Yes,
} from "../types.ts";
import { deliveredForm } from "./delivered-form.ts";

const FAIL_CODE = /^[a-z][a-z0-9_]{1,63}$/;
const MAX_PROJECT = 300;
const MAX_BLOCKED = 8;
const UNREAD = "the change could not be read";

/** Why a change came back without a price. Codes carry nothing of the user's. */
export interface Unrevised {
  why: "unread" | "blocked" | "stopped" | "failed";
  code?: string;
  blocked?: Blocked[];
}

/** Ops count instead of words. The engine checks what they say. */
export interface Change {
  ops?: readonly Op[];
  request?: string;
  via: Yes | "desk" | "typed";
}
type Op = Extract<ReviseRequest, { ops: unknown }>["ops"][number];

export interface PricedChange {
  jobId: string;
  /** The ids of the stages that it runs. */
  changes: string[];
  blocked: Blocked[];
  /** What the yes approves, in agent messages. */
  budget: number;
}
export type Revised =
  | { ok: true; plan: PricedChange; estimate: { budget: number } }
  | (Refused & Partial<Unrevised>);

export interface ReviseJob {
  jobId: string;
  revise: Change;
  /** The edit's project, as its editor calls it. */
  project?: string;
}

export async function onRevise(
  runner: Runner,
  { jobId, revise, project }: ReviseJob,
): Promise<Revised> {
  const found = await findJob(runner, jobId);
  if ("error" in found) return found;
  const record = deliveredForm(found);
  if (!record) {
    const isUnfinished = !!found.planApproved && found.written.length > 0;
    return {
      ...refused("the edit is not delivered yet"),
      ...(isUnfinished && { why: "failed" as const, code: "change_unfinished" }),
    };
  }
  const request = requestOf(revise, project);
  if (!request) return refused("a change needs its words");
  const backend = backendFor(runner, record);
  if ("error" in backend) return backend;

  record.approved = planApproval(record, request.via === "voice" ? "voice" : "click");
  // A change that still waits for its yes is replaced, and can't be started meanwhile.
  runner.plans.delete(record.id);
  record.revision = null;
  // What was read for an earlier change may be out of date, such as the user's own timeline.
  record.pending = null;
  record.made = null;
  record.isReadingChange = true;
  // A change that was cut short stays as it is until the new one has its price: it may be paid for.
  const reader =
    found === record
      ? runner
      : { ...runner, store: { ...runner.store, save }, unsaved: new Map<string, JobRecord>() };
  const end = await relaunch(reader, record, () =>
    launch(reader, record, backend, { revise: request }),
  );
  const { revision } = record.summary;
  if ("revision" in end) {
    if (found !== record) await keepRecord(runner, record);
    const budget = record.budget;
    const blocked = blockedOf(revision?.blocked);
    return {
      ok: true,
      plan: { jobId: record.id, changes: end.revision.stages, blocked, budget },
      estimate: { budget },
    };
  }
  const reason = "reason" in end && end.reason ? end.reason.slice(0, 200) : UNREAD;
  return { ...refused(reason), ...unrevisedOf(revision, end) };
}

async function save(): Promise<void> {}

export async function onStoryOps(
  runner: Runner,
  { jobId, ...change }: { jobId: string } & Change,
): Promise<{ ok: true; gate: StoryGate; summary: Summary } | (Refused & { summary?: Summary })> {
  if (runner.active.has(jobId)) return refused("already running");
  const record = runner.plans.get(jobId);
  const shown = record?.gate;
  if (!record || shown?.gate !== "storyboard") return refused("no storyboard is waiting");
  const revise = requestOf(change);
  if (!revise) return refused("a change needs its words");
  const backend = backendFor(runner, record);
  if ("error" in backend) return backend;

  runner.plans.delete(record.id);
  record.gate = null;
  const end = await relaunch(runner, record, () =>
    launch(runner, record, backend, { revise, shown }),
  );
  const { summary } = record;
  if ("gate" in end && !end.blocked) return { ok: true, gate: end.gate, summary };
  const reason = "reason" in end && end.reason ? end.reason.slice(0, 200) : UNREAD;
  return { ...refused(reason), summary };
}

/** Finds a job that isn't running. */
export async function findJob(runner: Runner, jobId: string): Promise<JobRecord | Refused> {
  if (runner.active.has(jobId)) return refused("already running");
  const kept = runner.plans.get(jobId) ?? runner.unsaved.get(jobId);
  const record = kept ?? (await runner.store.load(jobId));
  if (runner.active.has(jobId)) return refused("already running"); // started while the record was read
  return record ?? refused("no job with that id");
}

async function relaunch(
  { store }: Runner,
  record: JobRecord,
  start: () => Promise<LaunchEnd>,
): Promise<LaunchEnd> {
  record.status = "running";
  delete record.reason;
  const ended = start();
  await store.save(record.id, record).catch(() => {}); // every step saves it again
  return ended;
}

function requestOf({ ops = [], request = "", via }: Change, project = ""): ReviseRequest | null {
  const how = via === "voice" ? "voice" : "click";
  if (ops.length > 0 && ops.length <= MAX_OPS) return { ops: structuredClone([...ops]), via: how };
  const words = request.slice(0, MAX_REQUEST);
  if (!words.trim()) return null;
  const named = project && { projects: [project.slice(0, MAX_PROJECT)] };
  return { request: words, via: how, ...named };
}

function unrevisedOf(revision: JobRecord["summary"]["revision"], end: LaunchEnd): Unrevised {
  const codeOf = (code = "") => (FAIL_CODE.test(code) ? { code } : {});
  if (revision?.status === "failed" && FAIL_CODE.test(revision.error ?? "")) {
    return { why: "unread", ...codeOf(revision.error) };
  }
  if (revision?.status === "blocked")
    return { why: "blocked", blocked: blockedOf(revision.blocked) };
  if (end.status === "stopped")
    return { why: "stopped", ...codeOf("reason" in end ? end.reason : undefined) };
  return { why: "failed", ...codeOf("code" in end ? end.code : undefined) };
}

function blockedOf(blocked: readonly Blocked[] = []): Blocked[] {
  return blocked
    .map(({ ask, why }) => ({ ask: ask.slice(0, 120), why: why.slice(0, 200) }))
    .filter(({ why }) => why.trim())
    .slice(0, MAX_BLOCKED);
}

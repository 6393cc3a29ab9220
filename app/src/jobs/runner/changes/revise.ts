/**
 * NAME     revise: has a change to a delivered edit, or to a film's storyboard, read and priced
 * PURPOSE  Nothing of the edit changes before the user's yes to the change's own price.
 * SCOPE    onRevise, onStoryOps
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { type Blocked, MAX_OPS, MAX_REQUEST, type ReviseRequest } from "#main/shared/video-wire.ts";
import { keepRecord, planApproval, type Runner } from "../context.ts";
import { backendFor } from "../planning/start.ts";
import { launch } from "../steps/launch.ts";
import { type JobRecord, type LaunchEnd, refused, type Refused, type StoryGate } from "../types.ts";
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

export type Revised =
  | { ok: true; plan: UnknownRecord; estimate: { budget: number } }
  | (Refused & Partial<Unrevised>);

export async function onRevise(runner: Runner, given: unknown): Promise<Revised> {
  const { jobId, revise, project } = isRecord(given) ? given : {};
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
  given: unknown,
): Promise<
  { ok: true; gate: StoryGate; summary: UnknownRecord } | (Refused & { summary?: UnknownRecord })
> {
  const { jobId, ops, request, via } = isRecord(given) ? given : {};
  if (typeof jobId === "string" && runner.active.has(jobId)) return refused("already running");
  const record = typeof jobId === "string" ? runner.plans.get(jobId) : undefined;
  const shown = record?.gate;
  if (!record || shown?.gate !== "storyboard") return refused("no storyboard is waiting");
  const revise = requestOf({ ops, request, via }, null);
  if (!revise) return refused("a change needs its words");
  const backend = backendFor(runner, record);
  if ("error" in backend) return backend;

  runner.plans.delete(record.id);
  record.gate = null;
  const end = await relaunch(runner, record, () =>
    launch(runner, record, backend, { revise, shown }),
  );
  const summary: UnknownRecord = { ...record.summary };
  if ("gate" in end && !end.blocked) return { ok: true, gate: end.gate, summary };
  const reason = "reason" in end && end.reason ? end.reason.slice(0, 200) : UNREAD;
  return { ...refused(reason), summary };
}

/** Finds a job that isn't running. */
export async function findJob(runner: Runner, jobId: unknown): Promise<JobRecord | Refused> {
  if (typeof jobId !== "string") return refused("no job with that id");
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

function requestOf(given: unknown, project: unknown): ReviseRequest | null {
  const { ops, request, via } = isRecord(given) ? given : {};
  if (!["click", "voice", "desk", "typed"].includes(String(via))) return null;
  const how = via === "voice" ? "voice" : "click";
  const isOps = Array.isArray(ops) && ops.length > 0 && ops.length <= MAX_OPS && ops.every(isOp);
  if (isOps) return { ops: structuredClone(ops), via: how };
  const words = typeof request === "string" ? request.slice(0, MAX_REQUEST) : "";
  if (!words.trim()) return null;
  const named = typeof project === "string" && project ? [project.slice(0, MAX_PROJECT)] : null;
  return { request: words, via: how, ...(named && { projects: named }) };
}

/** The engine checks what an op says. */
const isOp = (op: unknown): op is Extract<ReviseRequest, { ops: unknown }>["ops"][number] =>
  isRecord(op) && typeof op["op"] === "string";

function unrevisedOf(revision: JobRecord["summary"]["revision"], end: LaunchEnd): Unrevised {
  const codeOf = (code: unknown) =>
    typeof code === "string" && FAIL_CODE.test(code) ? { code } : {};
  if (revision?.status === "failed" && FAIL_CODE.test(revision.error ?? "")) {
    return { why: "unread", ...codeOf(revision.error) };
  }
  if (revision?.status === "blocked")
    return { why: "blocked", blocked: blockedOf(revision.blocked) };
  if (end.status === "stopped")
    return { why: "stopped", ...codeOf("reason" in end ? end.reason : null) };
  return { why: "failed", ...codeOf("code" in end ? end.code : null) };
}

function blockedOf(blocked: unknown): Blocked[] {
  return (Array.isArray(blocked) ? blocked : [])
    .map((it: unknown) => (isRecord(it) ? it : {}))
    .map(({ ask, why }) => ({
      ask: typeof ask === "string" ? ask.slice(0, 120) : "",
      why: typeof why === "string" ? why.slice(0, 200) : "",
    }))
    .filter(({ why }) => why.trim())
    .slice(0, MAX_BLOCKED);
}

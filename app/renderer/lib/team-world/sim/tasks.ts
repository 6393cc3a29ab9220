/**
 * NAME     tasks: one task of the office as a record
 * PURPOSE  What the app is doing becomes work that a Moxel can take, show and finish.
 * SCOPE    HqTask, newTask, applyPatch, progressOf. Pure.
 */
import { toText } from "../../common/to-text.ts";
import type { ActId } from "./spots.ts";

export type MoxelId = "turquoise" | "coral" | "yellow" | "purple" | "white";

/** `notes` is done in the meeting room and `lead` at the whiteboard. All others are done at a desk. */
export interface TaskFields {
  id?: string;
  title: string;
  kind?: string;
  /** How many units the task has, or null while that is open. */
  total?: number | null;
  done?: number | null;
  /** How many problems were found. */
  issues?: number;
  note?: string | null;
  /** The one Moxel who must do it. */
  who?: MoxelId | null;
  /** Where it wants to be done: spot ids in order of preference. */
  at?: readonly string[];
  /** What its Moxel shows while at work. */
  act?: string | null;
  /** Counts its steps: “4 of 11” instead of a percentage. */
  counts?: boolean;
}
export type TaskPatch = Partial<
  Pick<TaskFields, "title" | "total" | "done" | "issues" | "note" | "at" | "act">
>;
export interface TaskResult {
  ok?: boolean;
  note?: string;
  /** False finishes without a celebration. */
  cheer?: boolean;
}

export interface HqTask {
  readonly id: string;
  title: string;
  readonly kind: string;
  total: number | null;
  done: number;
  issues: number;
  note: string;
  readonly who: MoxelId | null;
  at: readonly string[];
  act: string | null;
  readonly counts: boolean;
  cheer: boolean;
  status: "waiting" | "assigned" | "working" | "done" | "failed";
  moxel: MoxelId | null;
  spot: string | null;
  /** In seconds of the office's clock. */
  readonly addedAt: number;
  startedAt: number | null;
  finishedAt: number | null;
}

const ACTS_BY_KIND: ReadonlyMap<string, ActId> = new Map<string, ActId>([
  ["notes", "sketching"],
  ["lead", "whiteboard"],
]);

export function newTask(fields: TaskFields, id: string, now: number): HqTask {
  const task: HqTask = {
    id,
    title: "",
    kind: fields.kind ?? "agent",
    total: null,
    done: 0,
    issues: 0,
    note: "",
    who: fields.who ?? null,
    at: [],
    act: null,
    counts: fields.counts === true,
    cheer: true,
    status: "waiting",
    moxel: null,
    spot: null,
    addedAt: now,
    startedAt: null,
    finishedAt: null,
  };
  applyPatch(task, fields);
  return task;
}

/** Fields that are absent, and numbers that are not finite, change nothing. */
export function applyPatch(task: HqTask, patch: TaskPatch): void {
  if (patch.title !== undefined) task.title = lineOf(patch.title);
  if (patch.note !== undefined) task.note = lineOf(patch.note);
  if (patch.total !== undefined) task.total = isCount(patch.total) ? patch.total : null;
  if (isCount(patch.done)) task.done = patch.done;
  if (isCount(patch.issues)) task.issues = patch.issues;
  if (patch.at !== undefined) task.at = [...patch.at];
  if (patch.act !== undefined) task.act = patch.act;
  if (task.total !== null) task.done = Math.min(task.done, task.total);
}

export function isOpen({ status }: HqTask): boolean {
  return status !== "done" && status !== "failed";
}

/** Returns the finished part from 0 to 1, or null while the task's size is unknown. */
export function progressOf({ total, done }: HqTask): number | null {
  return total ? done / total : null;
}

/** What its Moxel does while at work on it. */
export function actFor({ act, kind }: HqTask): string {
  return act ?? ACTS_BY_KIND.get(kind) ?? "typing";
}

function lineOf(text: string | null): string {
  return toText(text).replace(/\s+/g, " ").trim();
}

function isCount(value: number | null | undefined): value is number {
  return typeof value === "number" && Number.isFinite(value) && value >= 0;
}

/**
 * NAME     walkthrough: reads a timeline from the user's own export, in any editor
 * PURPOSE  The app can't open an editor's project. What the user exports into a folder tells what they changed.
 * SCOPE    readByHand: says where to save the export, and waits for it. It presses nothing.
 */
import type { Dirent } from "node:fs";
import { mkdir } from "node:fs/promises";
import { basename, dirname, isAbsolute, normalize } from "node:path";
import type { Clock } from "#main/shared/clock.ts";
import { isNumber, type UnknownRecord } from "#main/shared/values.ts";
import type { FoundExport } from "./find-exports.ts";
import type { Route, TimelineFact } from "./pack-timeline.ts";
import { type Seen, WAIT_MS, watch } from "./watch.ts";

export interface ReadRequest {
  project?: string | null;
  dir: string;
  /** Marks a read that goes on: an export made after this time is taken first. */
  since?: number;
  /** Named to the user where it is known. */
  library?: string | null;
  signal?: AbortSignal;
}
export interface ReadOutcome {
  ok: boolean;
  why?: string;
  route: Route | null;
  fact?: TimelineFact;
  post?: UnknownRecord;
  evidence?: UnknownRecord;
  /** Can be said to the user. */
  line: string;
  /** Why the keyboard was given up. */
  fell_back?: string | null;
}
export interface Walkthrough {
  flow: string;
  editor?: "premiere";
  dir: string;
  folder: string;
  project: string;
  line: string;
}
export type OfferWalkthrough = (
  walkthrough: Walkthrough,
) => Promise<{ status: "shown" | "declined" | "failed" }>;

export interface ReadLines {
  walkthrough: (folder: string, project: string, library: string | null) => string;
  notSeen: (folder: string) => string;
  declined: string;
  stopped: string;
}
/** What differs between editors. */
export interface ExportReader {
  flow: string;
  editor?: "premiere";
  lines: ReadLines;
  find: (entries: readonly Dirent[]) => FoundExport[];
  finish: (
    seen: Seen,
    route: Route,
    watched: ReadFolder & { since: number },
  ) => Promise<ReadOutcome>;
}
export interface ReadDeps {
  clock: Clock;
  offerWalkthrough: OfferWalkthrough | null;
}

export interface ReadFolder {
  dir: string;
  /** As a line names it. */
  label: string;
  signal: AbortSignal;
}

const NEVER = new AbortController().signal;

export function folderLabel(dir: string): string {
  const inside = basename(dirname(dir));
  return inside ? `the "${basename(dir)}" folder in "${inside}"` : `the "${basename(dir)}" folder`;
}

/** Makes the folder that is watched. */
export async function openFolder(
  { dir: given, signal = NEVER }: ReadRequest,
  { notSeen }: ReadLines,
): Promise<ReadFolder | ReadOutcome> {
  const refuse = (label: string): ReadOutcome => ({
    ok: false,
    why: "no-folder",
    route: null,
    line: notSeen(label),
  });
  if (!isAbsolute(given)) return refuse("the job folder");
  const dir = normalize(given);
  const label = folderLabel(dir);
  try {
    await mkdir(dir, { recursive: true });
  } catch {
    return refuse(label);
  }
  return { dir, label, signal };
}

/** An export that was made before a restart, so that nothing is exported twice. */
export async function readResumed(
  { clock }: ReadDeps,
  { find, finish }: ExportReader,
  folder: ReadFolder,
  since: number | undefined,
): Promise<ReadOutcome | null> {
  const { dir, signal } = folder;
  if (!isNumber(since) || since > clock.now()) return null;
  const seen = await watch(clock, { dir, find, since, waitMs: 0, signal });
  return typeof seen === "string" ? null : finish(seen, "resumed", { ...folder, since });
}

export async function readByHand(
  { clock, offerWalkthrough }: ReadDeps,
  { flow, editor, lines, find, finish }: ExportReader,
  watched: ReadFolder,
  { project, library, since }: { project: string; library: string | null; since: number },
): Promise<ReadOutcome> {
  const { dir, label, signal } = watched;
  const refuse = (why: string, line = lines.notSeen(label)): ReadOutcome => ({
    ok: false,
    why,
    route: "walkthrough",
    line,
  });
  if (!offerWalkthrough) return refuse("no-walkthrough");
  const line = lines.walkthrough(label, project, library);
  const { status } = await offerWalkthrough({
    flow,
    ...(editor && { editor }),
    dir,
    folder: label,
    project,
    line,
  });
  if (status === "declined") return refuse("declined", lines.declined);
  if (status !== "shown") return refuse("walkthrough-failed");
  const seen = await watch(clock, { dir, find, since, waitMs: WAIT_MS.walkthrough, signal });
  if (seen === "stopped") return refuse(seen, lines.stopped);
  return seen === "timeout" ? refuse(seen) : finish(seen, "walkthrough", { ...watched, since });
}

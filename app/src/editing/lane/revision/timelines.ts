/**
 * NAME     timelines: reads a delivered edit back, as its words or as its timeline
 * PURPOSE  Each version's timeline is kept on this computer, so that Undo needs no engine and costs nothing.
 * SCOPE    transcript and editorTimeline for the editors; keepTimeline once a version is delivered
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { answerOf, type Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import { isDelivered, isLatest, isSuperseded, versionOf } from "./versions.ts";

export interface Timeline {
  revision: number;
  project: string | null;
  /** What the app's own export renders. */
  spec: UnknownRecord;
  /** What that export leaves out. */
  held: unknown[];
  /** What can be changed by hand. */
  handles: UnknownRecord | null;
  handlesOmitted: string | null;
}

type Unread =
  | "no-run"
  | "studio-off"
  | "not-delivered"
  | "superseded"
  | "not-latest"
  | "not-kept"
  | "no-words"
  | "unread"
  | "unavailable";
const refused = (error: Unread) => ({ ok: false as const, error });

/** The words of the job's latest version. The editor that reads them checks them. */
export async function transcript(
  lane: Lane,
  runId: string,
): Promise<{ ok: true; snapshot: UnknownRecord } | ReturnType<typeof refused>> {
  const run = lane.runs.get(runId);
  if (!run?.jobId) return refused("no-run");
  if (!isDelivered(run)) return refused("not-delivered");
  if (run.mode) return refused("no-words");
  if (isSuperseded(lane, run)) return refused("superseded");
  if (!isLatest(lane, run)) return refused("not-latest");
  const { jobId } = run;
  const answer = await answerOf(() => lane.deps.jobs.transcript(jobId));
  return answer?.ok ? answer : refused("unread");
}

/** `local`: after Undo and Redo, which never ask the engine when this computer has the version. */
export async function editorTimeline(
  lane: Lane,
  runId: string,
  { local = false }: { local?: boolean } = {},
): Promise<({ ok: true } & Timeline) | ReturnType<typeof refused>> {
  const run = lane.runs.get(runId);
  if (!run?.jobId) return refused("no-run");
  if (!run.studio) return refused("studio-off");
  if (!isDelivered(run)) return refused("not-delivered");
  if (isSuperseded(lane, run)) return refused("superseded");
  const wasLatest = isLatest(lane, run);
  if (!wasLatest || local) {
    const kept = await keptTimeline(lane, run);
    if (kept) return { ok: true, ...kept };
    if (!wasLatest) return refused("not-kept");
  }
  const read = (await jobTimeline(lane, run)) ?? (local ? null : await keptTimeline(lane, run));
  return read ? { ok: true, ...read } : refused("unavailable");
}

/** While the job's state is still this version's. Undo to a version that wasn't kept isn't offered. */
export async function keepTimeline(lane: Lane, run: EditRun): Promise<void> {
  const { versions } = lane.deps;
  const { jobId, revision } = run;
  if (!versions || !jobId || revision === undefined || !isLatest(lane, run)) return;
  const timeline = await jobTimeline(lane, run);
  if (!timeline || !isLatest(lane, run)) return;
  await answerOf(() => versions.save(jobId, revision, timeline));
}

async function jobTimeline(lane: Lane, run: EditRun): Promise<Timeline | null> {
  const { jobId = "" } = run;
  const answer = await answerOf(() => lane.deps.jobs.timeline(jobId));
  return answer?.ok ? timelineOf(answer.snapshot, 1) : null;
}

/** Only the latest version can be changed by hand. */
export async function keptTimeline(lane: Lane, run: EditRun): Promise<Timeline | null> {
  const { jobId = "", revision } = run;
  if (revision === undefined) return null;
  const kept = await answerOf(() => lane.deps.versions?.load(jobId, revision));
  const timeline = kept ? timelineOf(kept, versionOf(run)) : null;
  if (!timeline || isLatest(lane, run)) return timeline;
  return { ...timeline, handles: null, handlesOmitted: null };
}

function timelineOf(given: UnknownRecord, usual: number): Timeline | null {
  const { revision, project, spec, held, handles, handlesOmitted } = given;
  if (!isRecord(spec)) return null;
  return {
    revision: Number.isSafeInteger(revision) ? Number(revision) : usual,
    project: typeof project === "string" ? project : null,
    spec,
    held: Array.isArray(held) ? held : [],
    handles: isRecord(handles) ? handles : null,
    handlesOmitted: typeof handlesOmitted === "string" ? handlesOmitted : null,
  };
}

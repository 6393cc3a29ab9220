/**
 * NAME     recover: finds the edits that a quit left part-way, and carries one on when the user says so
 */
import {
  carryOnCard,
  cleanName,
  LINES,
  linesFor,
  STORY_LINES,
  withSubline,
} from "#main/editing/cards/index.ts";
import { isLive, RUN_STATES, transition } from "#main/editing/gates/run/lane-transition.ts";
import type { Refused, Yes } from "#main/jobs/runner/types.ts";
import { isRecord } from "#main/shared/values.ts";
import { refreshActivity } from "../cards/activity.ts";
import { dropCards, showCard } from "../cards/card-queue.ts";
import { offerCarryOn } from "../cards/carry-on.ts";
import { dropQuestions, tell } from "../cards/questions.ts";
import { resumeDelivery } from "../delivery/deliver.ts";
import { isLaterExport, settleLaterExport } from "../export/later-export.ts";
import { isLaterImport, settleLaterImport } from "../revision/later-import.ts";
import { answerOf, isGone, type Lane } from "../context.ts";
import { holdEvents } from "./held-events.ts";
import { onJobEvent } from "./job-events.ts";
import { canCarryOn, type EditRun, isRecordingGone, RUN_ID, runName } from "./run-record.ts";
import { resumeStoryDelivery } from "../story/deliver.ts";
import { jobOf } from "../story/job-view.ts";
import { isParkedRead, pileOf } from "../story/pile.ts";
import { readAndSort } from "../story/read.ts";
import { guardOf, record, step, type StepEvent } from "./run-steps.ts";

/** Reads the account's runs. The newest that stopped part-way is offered, never resumed by itself. */
export async function recoverOnLaunch(lane: Lane): Promise<{ interrupted: string[] }> {
  const { store, versions, flags } = lane.deps;
  const account = lane.accountSeq;
  const home = store.here();
  const listed = await home.list().catch(() => null);
  if (flags().parked) {
    await versions?.jobs().catch(() => []); // this prunes them
    return { interrupted: [] };
  }
  const interrupted: EditRun[] = [];
  /** Those that stopped before the quit are offered again. */
  const parked: EditRun[] = [];
  let readAll = listed !== null;
  for (const id of listed ?? []) {
    if (!RUN_ID.test(id) || lane.runs.has(id)) continue;
    const loaded = await home.load(id).catch(() => null);
    if (isRun(loaded, id) && (loaded.state === "running" || isCutOff(loaded))) {
      // The quit or the sign-out can come between the job's end and the news of it.
      loaded.jobDone ||= (await jobOf(lane, loaded))?.status === "done";
    }
    if (account !== lane.accountSeq) return { interrupted: [] };
    if (lane.runs.has(id)) continue; // another read was faster, and the run may have been carried on
    if (!isRun(loaded, id)) {
      readAll = false;
      continue;
    }
    if (loaded.hasLeft) continue;
    lane.runs.set(id, loaded);
    lane.homes.set(loaded, home);
    if (loaded.jobId) lane.byJob.set(loaded.jobId, id);
    loaded.operator = null; // an export session never outlives the app
    if (isUnfinished(loaded)) parked.push(loaded);
    if (!isLive(loaded.state) || loaded.state === "interrupted") continue;
    if (isLaterImport(loaded)) {
      settleLaterImport(lane, loaded);
      continue;
    }
    if (isLaterExport(loaded)) {
      settleLaterExport(lane, loaded);
      continue;
    }
    loaded.reason = "quit";
    step(lane, loaded, { type: "interrupt", isRead: loaded.mode !== undefined });
    if (stateOf(loaded) === "interrupted") interrupted.push(loaded);
  }
  const isCurrent = () => account === lane.accountSeq && store.here() === home;
  if (!isCurrent()) return { interrupted: [] };
  // A run that can't be opened still has its versions.
  if (readAll && !store.legacyPending() && !store.hasSetAside()) {
    await sweepVersions(lane, isCurrent);
  }
  if (!isCurrent()) return { interrupted: [] };

  if (flags().enabled) offerNewest(lane, [...interrupted, ...parked]);
  await Promise.all(lane.saving.values());
  return { interrupted: interrupted.map(({ id }) => id) };
}

/** Video editing was switched on again. */
export function offerUnfinished(lane: Lane): void {
  offerNewest(lane, [...lane.runs.values()].filter(isUnfinished));
}

function offerNewest(lane: Lane, runs: readonly EditRun[]): void {
  const [newest] = runs.toSorted((a, b) => b.updatedAt - a.updatedAt);
  if (newest) offerCarryOn(lane, newest);
}

/** It stopped part-way and can go on, and the user has not said no to that. */
function isUnfinished(run: EditRun): boolean {
  return run.state === "interrupted" || (!run.quiet && canCarryOn(run));
}

/** A sign-out stopped it. */
const isCutOff = (run: EditRun): boolean =>
  run.state === "stopped" && run.reason === "signed-out" && canCarryOn(run);

function isRun(value: unknown, id: string): value is EditRun {
  return (
    isRecord(value) && value["id"] === id && RUN_STATES.some((state) => state === value["state"])
  );
}

const stateOf = (run: EditRun): string => run.state;

/** The versions are those of the account in use, which may change meanwhile. */
async function sweepVersions(
  { deps: { versions }, byJob }: Lane,
  isCurrent: () => boolean,
): Promise<void> {
  for (const jobId of (await versions?.jobs().catch(() => [])) ?? []) {
    if (!isCurrent()) return;
    if (!byJob.has(jobId)) await versions?.remove(jobId).catch(() => null);
  }
}

export async function resume(
  lane: Lane,
  runId: string,
  { via }: { via: Yes },
): Promise<{ ok: true; state: string } | Refused> {
  if (!lane.deps.flags().enabled) return { ok: false, error: "off" };
  const run = lane.runs.get(runId);
  const { jobId = "" } = run ?? {};
  if (!run || (!jobId && !isParkedRead(run))) return { ok: false, error: "no-run" };
  if (lane.starting.has(runId)) return { ok: false, error: "starting" };
  const phase = isParkedRead(run) ? "read" : run.jobDone ? "deliver" : "run";
  const event = { type: "resume", via, phase };
  const verdict = transition(run.state, event, guardOf(run));
  if (!verdict.ok) return { ok: false, error: verdict.why };
  dropQuestions(lane, runId, "carry-on");
  dropCards(lane, runId, "carry-on");
  if (phase === "read") return readOn(lane, run, event);
  if (phase === "deliver") {
    step(lane, run, event);
    void (run.mode ? resumeStoryDelivery : resumeDelivery)(lane, run);
    return { ok: true, state: run.state };
  }

  const lines = linesFor(run.lang);
  const { state } = run;
  const name = runName(run);
  const card = carryOnCard({ name });
  lane.starting.add(runId);
  const started = await startAgain(lane, run, via);
  lane.starting.delete(runId);
  if (!started) {
    if (stateOf(run) !== state) return { ok: false, error: "stopped" };
    const line = run.mode ? STORY_LINES.noPile : lines.noRecording(name);
    // For when the drive is back. The card says why it is still there, since a notice would wait behind it.
    const why = run.mode ? STORY_LINES.noPile : LINES.noRecording(cleanName(name));
    const told = withSubline(card, why);
    showCard(lane, run, "carry-on", told ?? card);
    tell(lane, run, line, false, told ? { notice: line } : {});
    return { ok: false, error: run.mode ? "no-pile" : "no-recording" };
  }
  const { answer, events } = started;
  if (!answer?.ok) {
    if (stateOf(run) !== state) return { ok: false, error: "stopped" };
    // Nothing was paid yet, and everything that was read is kept.
    if (run.mode && !run.approval && ["interrupted", "failed"].includes(state)) {
      delete run.jobId;
      return readOn(lane, run, { ...event, phase: "read" });
    }
    record(lane, run, { type: "refused", event: "resume", why: "not-resumed" });
    tell(lane, run, lines.cantCarryOn);
    if (answer === null) showCard(lane, run, "carry-on", card); // the disk may be full just now
    return { ok: false, error: "not-resumed" };
  }
  run.quiet = false;
  const { ok: isOn } = step(lane, run, event);
  if (!isOn) {
    // Stopped while the job was starting again: it must not run on.
    await answerOf(() => lane.deps.jobs.stop(jobId));
    return { ok: false, error: "stopped" };
  }
  tell(lane, run, lines.started);
  refreshActivity(lane);
  for (const held of events) onJobEvent(lane, held);
  return { ok: true, state: run.state };
}

/** Null without the film's clips, which the engine asks about all along, or without the recording. */
async function startAgain(lane: Lane, run: EditRun, via: Yes) {
  const { id, jobId = "" } = run;
  if (run.mode ? !(await hasClips(lane, run)) : await isRecordingGone(run)) return null;
  // All versions of an edit share its job.
  if (jobId && !isGone(lane, run)) lane.byJob.set(jobId, id);
  return holdEvents(lane, id, () => lane.deps.jobs.resume({ jobId, via }));
}

/** Clips that were read before are not read again. */
function readOn(lane: Lane, run: EditRun, event: StepEvent): { ok: true; state: string } | Refused {
  run.quiet = false;
  const verdict = step(lane, run, event);
  if (!verdict.ok) return { ok: false, error: verdict.why };
  tell(lane, run, STORY_LINES.reading(run.clips ?? 0));
  void readAndSort(lane, run);
  return { ok: true, state: run.state };
}

async function hasClips(lane: Lane, run: EditRun): Promise<boolean> {
  const pile = await pileOf(lane, run);
  return pile?.status === "ok" && pile.clips.length > 0;
}

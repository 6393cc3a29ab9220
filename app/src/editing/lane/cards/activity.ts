/**
 * NAME     activity: the one line about the edit that is running
 */
import { progressLine, readingLine } from "#main/editing/cards/index.ts";
import { clipsLine, teamLine } from "#main/editing/gates/cards/team-line.ts";
import type { RunState } from "#main/editing/gates/run/lane-transition.ts";
import { EDITOR_LABELS, STUDIO } from "#main/jobs/video-options/editors.ts";
import { attempt } from "#main/shared/errors.ts";
import { type Lane, lastRun } from "../context.ts";
import type { WorkInfo } from "../deps.ts";
import { type EditRun, runName } from "../run/run-record.ts";

/** Once the yes was given, until the end. */
const STARTED: ReadonlySet<RunState> = new Set([
  "running",
  "asking",
  "verifying",
  "budget",
  "awaiting-broll",
  "delivering",
  "importing",
  "awaiting-operator",
  "rendering",
  "qc",
  "stopping",
]);

/** What is under way once the job has ended. Its own stages and its time left no longer count. */
const AFTER_JOB: ReadonlyMap<RunState, string | undefined> = new Map([
  ["delivering", undefined],
  ["importing", "deliver-import"],
  ["awaiting-operator", undefined],
  ["rendering", "deliver-render"],
  ["qc", "qc"],
]);

export function isStarted(run: EditRun): boolean {
  return STARTED.has(run.state);
}

/** Its clips are being read, before anything is priced. */
export function isReading({ state, readProgress }: EditRun): boolean {
  return state === "reading" || (state === "intake" && readProgress !== undefined);
}

/**
 * The Edit Studio shows by itself that its plan is being made. Of several recordings, the first stands for all, so that
 * a Stop ends the whole request.
 */
function isPlanning(lane: Lane, run: EditRun): boolean {
  if (run.entry === "studio" || run.mode || run.parent || run.batch) return false;
  const isRead = run.state === "analysing" || run.state === "planned";
  return isRead || (run.state === "intake" && lane.looking.has(run));
}

/** For the intake of a run's recording. */
export function showReading(lane: Lane, run: EditRun): (isReading: boolean) => void {
  return (isReading) => {
    if (isReading) lane.looking.add(run);
    else lane.looking.delete(run);
    refreshActivity(lane);
  };
}

/** How far it is, as the activity line says it. */
export function workLine(run: EditRun): string {
  return (isReading(run) ? readingWork(run) : editingWork(run))[0];
}

export function refreshActivity(lane: Lane): void {
  const reading = lastRun(lane, isReading);
  // A card that waits for a tap is the user's turn, not the team's.
  const running = lastRun(
    lane,
    (run) =>
      isStarted(run) &&
      run.state !== "awaiting-broll" &&
      (run.state !== "awaiting-operator" || Boolean(run.operator?.sessionId)),
  );
  const planning = lastRun(lane, (run) => isPlanning(lane, run));
  const [line, info] = reading
    ? readingWork(reading)
    : running
      ? editingWork(running)
      : planning
        ? planningWork(planning)
        : [null, null];
  attempt(() => lane.deps.showWork(line, info));
}

function planningWork(run: EditRun): [string, WorkInfo] {
  return ["Looking at the recording", { runId: run.id, kind: "planning", name: runName(run) }];
}

function readingWork(run: EditRun): [string, WorkInfo] {
  const { done = 0, total = run.clips ?? 0, eta_s } = run.readProgress ?? {};
  const time = eta_s === undefined ? {} : { eta_s };
  return [
    readingLine({ done, total, cameras: run.cameras, ...time }),
    {
      runId: run.id,
      kind: "reading",
      name: runName(run),
      done,
      total,
      ...time,
      team: clipsLine(eta_s),
    },
  ];
}

function editingWork(run: EditRun): [string, WorkInfo] {
  const { editor = "finalcut" } = run;
  const isJobOver = AFTER_JOB.has(run.state);
  const progress = { ...run.progress };
  if (isJobOver) delete progress.eta_s;
  const stage = isJobOver ? null : run.stage;
  const name = runName(run);
  // An edit that stays in the Edit Studio can still be taken into an editor later.
  const isInStudio = run.importStep === "editor" && run.state !== "importing";
  const stageId = isJobOver ? AFTER_JOB.get(run.state) : stage?.id;
  const team = teamLine({
    stageId,
    role: stage?.role,
    eta_s: progress.eta_s,
    editorLabel: isInStudio ? STUDIO : EDITOR_LABELS[editor],
  });
  return [
    progressLine({ name, ...progress }),
    {
      runId: run.id,
      kind: "editing",
      name,
      ...progress,
      ...(stageId && { stageId }),
      ...(stage?.role && { role: stage.role }),
      team,
    },
  ];
}

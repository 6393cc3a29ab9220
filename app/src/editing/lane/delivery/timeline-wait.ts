/**
 * NAME     timeline-wait: waits until the user has opened an imported project in its editor's timeline
 * PURPOSE  An import leaves the timeline as it was, and nothing but the user opens a project.
 * SCOPE    untilOpen before any step in Final Cut, waitFor in another editor; notOpen when it stayed closed
 */
import { type LaneCard, linesFor, timelineCard } from "#main/editing/cards/index.ts";
import type { RunState } from "#main/editing/gates/run/lane-transition.ts";
import { startAwakeTime } from "#main/editing/operator/awake-time.ts";
import { sleep } from "#main/shared/async.ts";
import { dropCards, showCard } from "../cards/card-queue.ts";
import { tell } from "../cards/questions.ts";
import { answerOf, isGone, type Lane } from "../context.ts";
import type { OperatorNeed } from "../operator.ts";
import type { EditRun } from "../run/run-record.ts";
import { record } from "../run/run-steps.ts";
import { addGap, finish } from "../export/finish.ts";

const TIMELINE_POLL_MS = 3000;
export const TIMELINE_WAIT_MS = 10 * 60_000;
/** Why the Operator would not begin: the project isn't open. It names any other reason itself. */
const NOT_OPEN: ReadonlySet<unknown> = new Set(["project-not-open", "final-cut-not-running"]);

/** Why the Operator would not begin at this moment. It passes, and the user need do nothing. */
const PASSING: ReadonlySet<unknown> = new Set(["input-busy", "sheet-open", "dialog-open"]);
const MAX_PASSING_POLLS = 20;
/** Moxel's work in another app can take minutes. */
const WORKING = "input-busy";
const WORKING_POLL_MS = 15_000;
const MAX_WORKING_POLLS = 60;

export type TimelineEnd = "open" | "ended" | "declined" | "stopped";

export const EXPORT_RECIPE = "fcp.export-file";

/** What the user is asked to open before steps can be offered. */
export interface OpenAsk {
  need: Pick<OperatorNeed, "recipe" | "bundleId" | "args">;
  /** Why the Operator would not begin while it is closed. */
  closed: ReadonlySet<unknown>;
  card: LaneCard;
  line: string;
  /** The wait ends when the run leaves this state. */
  during?: RunState;
}

export async function untilOpen(
  lane: Lane,
  run: EditRun,
  {
    project = run.delivery?.project,
    event = run.delivery?.event ?? null,
    during,
  }: { project?: string; event?: string | null } & Pick<OpenAsk, "during"> = {},
): Promise<TimelineEnd> {
  const { outDir } = run;
  if (!outDir || !project) return "open";
  return waitFor(lane, run, {
    need: {
      recipe: EXPORT_RECIPE,
      bundleId: run.finalCut,
      args: { project, out_dir: outDir, name: project },
    },
    closed: NOT_OPEN,
    card: timelineCard({ project, event }),
    line: linesFor(run.lang).timelineAsk(project, event ?? ""),
    ...(during && { during }),
  });
}

export async function waitFor(
  lane: Lane,
  run: EditRun,
  { need, closed, card, line, during = "delivering" }: OpenAsk,
): Promise<TimelineEnd> {
  const { operator, clock } = lane.deps;
  if (!operator) return "open";
  const look = async () => {
    const answer = await answerOf(() => operator.check({ runId: run.id, ...need }));
    const refused = answer?.ok === false ? answer.why : null;
    const why = refused !== null && closed.has(refused) ? refused : null;
    const isPassing = PASSING.has(refused);
    const isWorking = refused === WORKING;
    return { isOpen: why === null, isSeen: answer?.ok === true, isPassing, isWorking, why };
  };
  let seen = await look();
  for (let poll = 0; seen.isPassing && run.state === during; poll += 1) {
    if (poll >= (seen.isWorking ? MAX_WORKING_POLLS : MAX_PASSING_POLLS)) break;
    await sleep(clock, poll < MAX_PASSING_POLLS ? TIMELINE_POLL_MS : WORKING_POLL_MS);
    const { isWorking } = seen;
    seen = await look();
    if (isWorking && !seen.isWorking) poll = 0; // what it left open has its own time to pass
  }
  // After a change of account, a delivered edit is gone in the same state.
  const isOver = () => run.state !== during || isGone(lane, run);
  if (isOver()) return "stopped";
  if (seen.isOpen) return "open";

  record(lane, run, { type: "fact", fact: "project-in-timeline", met: false, why: seen.why });
  showCard(lane, run, "timeline", card);
  tell(lane, run, line, true);
  const time = startAwakeTime(clock, TIMELINE_WAIT_MS);
  let pause = new AbortController();
  const wait = { answer: null as "no" | null, wake: () => pause.abort() };
  lane.timelineWaits.set(run.id, wait);
  const left = (): TimelineEnd | null =>
    isOver() ? "stopped" : wait.answer === "no" ? "declined" : null;
  let end: TimelineEnd | null = null;
  let polls = 0;
  while (!end) {
    pause = new AbortController();
    await sleep(clock, TIMELINE_POLL_MS, pause.signal).catch(() => {}); // woken
    polls += 1;
    end = left();
    if (end) break;
    seen = await look();
    // The window to open a project with is a passing one, too.
    end = left() ?? (seen.isOpen && !seen.isPassing ? "open" : null);
    // A clock that stands still must not hold the edit for ever.
    const isLate = time.isOver() || polls * TIMELINE_POLL_MS >= TIMELINE_WAIT_MS;
    if (!end && isLate) end = seen.isOpen ? "open" : "ended";
  }
  if (lane.timelineWaits.get(run.id) === wait) lane.timelineWaits.delete(run.id);
  dropCards(lane, run.id, "timeline");
  record(lane, run, {
    type: "fact",
    fact: "project-in-timeline",
    met: end === "open" && seen.isSeen,
    why: end === "declined" ? "not-now" : (seen.why ?? end),
    n: polls,
  });
  return end;
}

/** "Not now" on the card that asks for the project to be opened. */
export function timelineAnswer(
  lane: Lane,
  runId: string,
  via: "click" | "voice",
): { ok: true } | { ok: false; error: "not-asked" } {
  dropCards(lane, runId, "timeline");
  const run = lane.runs.get(runId);
  const wait = lane.timelineWaits.get(runId);
  if (!run || !wait) return { ok: false, error: "not-asked" };
  wait.answer = "no";
  record(lane, run, { type: "answer", choice: "no", via });
  wait.wake();
  return { ok: true };
}

/** The edit stays as it was imported. Nothing more is offered on it. */
export function notOpen(lane: Lane, run: EditRun, end: TimelineEnd): void {
  const { delivery, native = [] } = run;
  if (!delivery) return;
  const isDeclined = end === "declined";
  const status = isDeclined ? "declined" : "blocked";
  const why = isDeclined ? "not-now" : "not-open";
  const ended = (delivery.native ??= []);
  for (const recipe of native) {
    if (ended.some((feature) => feature.recipe === recipe)) continue;
    ended.push({ recipe, status, why });
    addGap(delivery, isDeclined ? "native-declined" : "native-blocked");
  }
  if (run.exportStep === "operator" && run.importStep !== "editor") {
    delivery.export = { status, why };
    addGap(delivery, isDeclined ? "export-declined" : "export-not-open");
  }
  const lines = linesFor(run.lang);
  const line = isDeclined ? lines.exportDeclined : lines.timelineEnded(delivery.project ?? "");
  tell(lane, run, line, true);
  finish(lane, run);
}

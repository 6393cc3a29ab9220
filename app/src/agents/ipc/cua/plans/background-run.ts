/**
 * NAME     background-run: starts the task that the user has just approved from the overlay
 * PURPOSE  One yes starts one task. What sends, deletes or agrees is still asked on a card, at its own step.
 * SCOPE    execStart, for `cua:exec-start`
 */
import type { TaskEnd } from "#main/moxel/routing/tasks/agent.ts";
import { type Plan, stepLabel } from "#main/agents/cua/action-planner/index.ts";
import { planNeedsConfirm } from "#main/agents/cua/agent-policy/index.ts";
import type { ExecSession, ExecSessionSnapshot } from "#main/agents/cua/exec-session/index.ts";
import type { RunMeter } from "#main/agents/cua/run-meter.ts";
import {
  STEP_DONE_LINE,
  STOPPED_AFTER_STEP_LINE,
} from "#main/agents/cua/screen-control/computer-cards.ts";
import type { HandOver } from "#main/agents/cua/screen-control/hand-over.ts";
import { axHandover } from "#main/agents/gates/ax-handover.ts";
import { TaskRecord } from "#main/agents/cua/task-record/index.ts";
import type { RunPlace } from "#main/moxel/routing/tasks/run-approvals.ts";
import { readBox } from "#main/overlay/boxes.ts";
import { attempt } from "#main/shared/errors.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { type CuaRefusal, gateTask, refuse } from "../gates.ts";
import { meteredHandler } from "../metering.ts";
import { endedByUser, endLine, startPlanSession } from "../plan-session.ts";
import { readyConfirm } from "../ready-confirm.ts";
import { type PlanRunDeps, replanner, shortLabel } from "./plan-run.ts";
import { planTask } from "./plan-task.ts";
import type { FrontRead, ScreenLaneOffers } from "./screen-lane-offers.ts";

const ANY_SIZE = { w: Number.POSITIVE_INFINITY, h: Number.POSITIVE_INFINITY };

export interface BackgroundRunDeps extends PlanRunDeps {
  /** Spends the note that the user's own words left for this run. */
  takeRunItApproval: (run: RunPlace) => boolean;
  /** Whether the user has stopped this task since asking for it. */
  takeWithdrawal: (run: { task: string }) => boolean;
  /** Has screen control finish the task, on the same consent. */
  handOver: (handover: HandOver) => void;
  speak: (line: string, turnId: string | null) => void;
  notice: (line: string) => void;
  ended: (end: TaskEnd) => void;
  /** What was done of the task before the user stopped it and had it carry on. */
  takeProgress: (task: string) => TaskRecord | undefined;
  /** Keeps it for the run that goes on with the task. */
  keepProgress: (task: string, progress: TaskRecord) => void;
}

interface Request {
  task: string;
  regionBox: Box | null;
  /** The talk turn that asked. */
  turnId: string | null;
  meter: RunMeter;
}

type Started = { ok: true; session: ExecSessionSnapshot };

export async function execStart(
  words: unknown,
  consent: unknown,
  hint: unknown,
  deps: BackgroundRunDeps,
): Promise<Started | CuaRefusal> {
  const gated = gateTask({ task: words, consent }, ["background", "background-disabled"], deps);
  if ("ok" in gated) return gated;
  const { regionBox, turnId } = isRecord(hint) ? hint : { regionBox: null, turnId: null };
  const place = { regionBox: readBox(regionBox, ANY_SIZE), turnId: toText(turnId) || null };
  return meteredHandler(deps.runMeter(), (meter) => start({ ...gated, ...place, meter }, deps));
}

async function start(request: Request, deps: BackgroundRunDeps): Promise<Started | CuaRefusal> {
  const { task, turnId, meter } = request;
  const progress = attempt(() => deps.takeProgress(task)) ?? new TaskRecord();
  const { log, before } = progress;
  const planned = await planTask({ ...request, done: log, before }, deps);
  if (!planned.ok) {
    attempt(() => deps.keepProgress(task, progress)); // screen control may take over
    return planned;
  }
  const { plan, read, offers } = planned;
  if (plan.length === 0) return refuse("nothing-to-do");

  if (deps.takeWithdrawal({ task })) return refuse("not-approved");
  const policy = deps.policy();
  const wasApproved = isApproved(task, read, deps); // spent here, also if a card asks again
  const asks = planNeedsConfirm(plan, policy) || !wasApproved;
  const isYes = !asks || (await confirmed(task, plan, deps));
  // A stop also takes the card down. Left unread, it would refuse the same task if it is asked for again.
  if (deps.takeWithdrawal({ task }) || !isYes) return refuse("not-approved");
  deps.cuaSyncEnv();
  const app = read?.app ?? "";
  const allowed = new Set<unknown>();
  const session = startPlanSession(
    {
      steps: plan,
      title: task,
      task,
      app,
      pid: read?.pid,
      policy,
      meter,
      async confirmStep(step, question) {
        const isYes = await readyConfirm(step, question, deps);
        if (isYes && question.ask) allowed.add(step);
        return isYes;
      },
      replan: replanner(task, meter, deps, log),
      onEnd: (ended, deeds) =>
        tellEnd(ended, { task, app, turnId, offers, allowed, progress, deeds }, deps),
    },
    deps,
  );
  return session ? { ok: true, session: session.toJSON() } : refuse("agent-busy");
}

function isApproved(task: string, read: FrontRead | null, deps: BackgroundRunDeps): boolean {
  const { pid = null, windowBounds = null } = read ?? {};
  const displayId = deps.displayOf(windowBounds)?.id ?? null;
  return pid !== null && deps.takeRunItApproval({ task, pid, displayId });
}

const confirmed = (task: string, plan: Plan, { cards }: BackgroundRunDeps): Promise<boolean> =>
  cards.confirmAgentPlan({ title: task, steps: plan.map(stepLabel) }).catch(() => false);

// ---- the end --------------------------------------------------------------------------------------------------------

interface EndedRun {
  task: string;
  app: string;
  turnId: string | null;
  offers: ScreenLaneOffers;
  /** The steps that the user said yes to on a card. */
  allowed: ReadonlySet<unknown>;
  progress: TaskRecord;
  deeds: readonly string[];
}

/** Returns the log's word for a task that screen control goes on with. */
async function tellEnd(
  session: ExecSession,
  { task, app, turnId, offers, allowed, progress, deeds }: EndedRun,
  deps: BackgroundRunDeps,
): Promise<"handed-over" | null> {
  const { status, result } = session;
  const end = endedByUser(session);
  const missed = axHandover({ status, reason: result?.results?.at(-1)?.reason }).handover;
  const done = session.tape
    .filter((row) => row.status === "done")
    .map((row) => shortLabel(row.label));
  progress.addPlanned(done, deeds);
  const need = missed && end === null ? await offers.offer("ax-miss").catch(() => null) : null;
  // Screen control can't start on a locked screen either, and nobody would see it refuse.
  if (need && need["unavailable"] !== "screen-locked") {
    attempt(() => deps.keepProgress(task, progress));
    attempt(() => deps.handOver({ task, need, turnId }));
    return "handed-over";
  }
  if (status === "done") {
    attempt(() => deps.ended({ task, app, outcome: "succeeded" }));
    return null;
  }
  const hasDoneAllowed = result?.results?.some(
    (one) => one.ok && "step" in one && allowed.has(one.step),
  );
  if (end === null) {
    // The tape is gone after a moment, and the user may not have looked at it.
    const line = endLine(session, app);
    attempt(() => deps.notice(hasDoneAllowed ? `${STEP_DONE_LINE} ${line}` : line));
    return null;
  }
  const line = hasDoneAllowed ? STOPPED_AFTER_STEP_LINE : endLine(session, app);
  attempt(() => deps.speak(line, turnId));
  attempt(() => deps.notice(line));
  attempt(() => deps.ended({ task, app, outcome: "aborted", reason: end, progress }));
  return null;
}

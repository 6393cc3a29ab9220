/**
 * NAME     step-loop: sends a job's steps until the engine is done or the user must answer
 * PURPOSE  Every answer is saved before the next step, so that a quit loses nothing that was paid for.
 * SCOPE    pump, for a launch
 */
import { sleep } from "#main/shared/async.ts";
import { isCount, isNumber, isRecord } from "#main/shared/values.ts";
import type { Facts, Need, StepRequest } from "#main/shared/video-wire.ts";
import { keepUnsent, type Launch, type Runner, savePending, tagsIn } from "../context.ts";
import { eventsBetween } from "../events.ts";
import { capsNow } from "../needs/caps.ts";
import { answerNeeds } from "../needs/index.ts";
import { askBudget } from "../planning/budget-question.ts";
import { allowMore, countUse, keepRun } from "../planning/metered-runs.ts";
import { readSummary } from "../read-summary.ts";
import type { LaunchEnd, StepAnswer } from "../types.ts";
import { MAX_WAIT_MS } from "./retrying.ts";
import { sendStep } from "./send-step.ts";
import { type ChosenFacts, nextFacts } from "./step-facts.ts";

const MAX_STEPS = 5000;
const BUSY_WAIT_MS = 5000;
const MAX_REASON = 300;
const STOPPED: LaunchEnd = { status: "stopped", reason: "stopped" };

export async function pump(runner: Runner, launch: Launch): Promise<LaunchEnd> {
  const { record, signal } = launch;
  const { summary } = record;
  runner.emit({
    type: "job-start",
    jobId: record.id,
    title: summary.title ?? record.title,
    total: summary.stages?.length ?? 0,
    done: summary.done ?? 0,
    eta: summary.eta ?? null,
    budget: record.approved?.credits ?? 0,
    spent: summary.spent ?? 0,
  });
  let saved = record.pending && resent(record.pending);
  for (let step = 0; step < MAX_STEPS; step++) {
    if (signal.aborted) return STOPPED;
    await keepRun(runner, launch);
    const chosen: ChosenFacts = saved ? { facts: saved, tags: tagsIn(saved) } : nextFacts(launch);
    saved = null;
    const answer = await takeStep(
      runner,
      launch,
      bodyOf(runner, launch, step === 0, chosen.facts),
      chosen,
    );
    const end = await follow(runner, launch, answer);
    if (end) return signal.aborted && end.status === "stopped" ? STOPPED : end;
  }
  return { status: "failed", reason: "the job took too many steps" };
}

/** The pieces of a half-received file are gone with the process, so it must come whole again. */
function resent(facts: Facts): Facts {
  const { written } = facts;
  return written ? { ...facts, written: { ...written, next: { ...written.next, at: 0 } } } : facts;
}

function bodyOf(
  runner: Runner,
  launch: Launch,
  isFirst: boolean,
  facts: Facts | null,
): StepRequest {
  const { record, run, approve, revise, answers } = launch;
  const caps = capsNow(runner);
  return {
    state: record.state,
    ...(isFirst && { restart: true }),
    ...(run && { run_id: run.id, run_room: Math.max(0, run.budget - run.used) }),
    ...(approve && { approve }),
    ...(isFirst && revise && { revise }),
    ...(answers.size > 0 && { answers: Object.fromEntries(answers) }),
    ...(caps.length > 0 && { caps }),
    render_spec: runner.renderSpec,
    ...(facts && { facts }),
  };
}

async function takeStep(
  runner: Runner,
  launch: Launch,
  body: StepRequest,
  { facts, tags }: ChosenFacts,
): Promise<StepAnswer> {
  const { record } = launch;
  if (facts) {
    keepUnsent(launch, facts);
    await savePending(runner, launch).catch(() => {}); // the step goes all the same
  }
  const answer = readAnswer(await sendStep(runner, launch, body));
  if (!answer) throw new Error("the engine answered without the job");
  countUse(launch, answer);
  if (launch.approve) record.isApprovalTaken = true;
  launch.approve = null;
  launch.answers.clear();
  if (facts?.written) launch.written = null;
  launch.queue = launch.queue.filter((tag) => !tags.includes(tag));

  const before = record.summary;
  record.state = answer.state;
  if (answer.summary) record.summary = answer.summary;
  keepUnsent(launch);
  // The launch's own last save can fail, and a restart would then take the edit for one cut short.
  if (answer.status === "done") record.status = "done";
  await savePending(runner, launch);
  const changes = eventsBetween(record.id, before, record.summary, runner.clock.now());
  for (const event of changes) runner.emit(event);
  return answer;
}

function readAnswer(given: unknown): StepAnswer | null {
  if (!isRecord(given) || typeof given["state"] !== "string" || given["state"] === "") return null;
  const { state, summary, status, reason, needs, calls, messages, retry_after_s } = given;
  return {
    state,
    ...(isRecord(summary) && { summary: readSummary(summary) }),
    status: typeof status === "string" ? status : "",
    ...(typeof reason === "string" && reason && { reason: reason.slice(0, MAX_REASON) }),
    needs: Array.isArray(needs) ? needs.filter(isNeed) : [],
    calls: isCount(calls) ? calls : 0,
    messages: isCount(messages) ? messages : null,
    retry_after_s: isNumber(retry_after_s) ? retry_after_s : null,
  };
}

/** Each need's fields are checked by the code that answers it. */
const isNeed = (need: unknown): need is Need => isRecord(need) && typeof need["kind"] === "string";

/** Returns the end, or null to step on. */
async function follow(
  runner: Runner,
  launch: Launch,
  answer: StepAnswer,
): Promise<LaunchEnd | null> {
  const { status, reason, needs } = answer;
  switch (status) {
    case "working":
      if (reason === "busy") {
        const ms = answer.retry_after_s === null ? BUSY_WAIT_MS : answer.retry_after_s * 1000;
        await sleep(runner.clock, Math.min(ms, MAX_WAIT_MS), launch.signal).catch(() => {});
      }
      return null;
    case "done":
      return { status: "done" };
    case "failed":
    case "invalid":
      return { status: "failed", reason: reason ?? "failed" };
    case "stopped":
      if (reason === "budget") return askForMore(runner, launch, needs);
      return { status: "stopped", reason: reason ?? "stopped" };
    case "need":
      if (needs.length === 0) throw new Error("the engine asked for nothing");
      return answerNeeds(runner, launch, needs);
    default:
      throw new Error("the engine answered a status this app does not know");
  }
}

async function askForMore(
  runner: Runner,
  launch: Launch,
  needs: readonly Need[],
): Promise<LaunchEnd | null> {
  const asked = needs.find((need) => need.kind === "approve");
  const yes = await askBudget(runner, launch, { total: asked?.credits });
  if (!yes) return { status: "stopped", reason: "budget" };
  allowMore(launch, yes);
  return null;
}

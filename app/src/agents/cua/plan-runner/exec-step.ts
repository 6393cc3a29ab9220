/**
 * NAME     exec-step: takes one step: judges it, asks if need be, shows it, acts and looks at the result
 * PURPOSE  All steps of all lanes pass the same checks in the same order.
 * SCOPE    execStep, for the run in index.ts
 */
import { CONTROL_ROLES } from "#main/agents/gates/element-roles.ts";
import { stepAsks } from "#main/agents/gates/common-sense/index.ts";
import { stepNeedsYou } from "#main/agents/gates/needs-you/index.ts";
import { isBrowser } from "#main/agents/gates/platform-browsers.ts";
import { helperDeadline } from "#main/platform/io.ts";
import type { AxFrontmostRead, AxTarget } from "#main/screen/ax/reader/types.ts";
import { sleep } from "#main/shared/async.ts";
import { attempt } from "#main/shared/errors.ts";
import { judgeStep } from "../agent-policy/index.ts";
import type { PlanStep } from "../plans/plan-step.ts";
import type { ActInfo } from "../progress/act-layer.ts";
import { post } from "./post-step.ts";
import { type Center, resolveCenterFrom } from "./resolve-center.ts";
import type { RunState } from "./run-state.ts";
import type { RunStepResult } from "./types.ts";
import { changed, labelPresent, type StepVerdict, verifyStep } from "./verify-step.ts";

/** How long an app may take to show what a step did. */
const SETTLE_MS = 250;
/** How long an app may take to open the window that a step of ours calls for. */
const OPEN_WAIT_MS = 5000;
/** How long the user's app may take to come back to the front after a card was answered. */
const FRONT_WAIT_MS = 1500;
const FRONT_POLL_MS = 250;
/** How long the app in front may stay unknown, as after one read that ran out of time. */
const UNREAD_WAIT_MS = 5000;
/** How long a browser may take to start and to show the page that a step has opened. */
const PAGE_WAIT_MS = 10_000;
/** These send no input, so it doesn't matter which app would get it. */
const SENDS_NOTHING: ReadonlySet<PlanStep["verb"]> = new Set(["wait", "open_url", "open_app"]);

type Outcome = Omit<RunStepResult, "step" | "replanned">;

export interface Taken {
  result: Outcome;
  /** A declared change did not come. The rest of the plan was made for another screen. */
  needsPlan?: string | undefined;
}

const ABORTED: Outcome = { ok: false, reason: "aborted" };

export async function execStep(step: PlanStep, run: RunState): Promise<Taken> {
  const { signal, stepGate } = run.options;
  if (stepGate) await untilStop(stepGate(), signal);
  if (signal.aborted) return { result: ABORTED };
  const { prev } = run;
  run.prev = step;
  // Screen control looks at the screen itself.
  const isPlanned = run.options.pointVerbs !== true;
  if (isPlanned && !(await readTargetApp(step, run))) return { result: failed("front-changed") };
  const judged = await judge(step, prev, run);
  if (signal.aborted) return { result: ABORTED };
  if (judged.refusal) return { result: judged.refusal };
  if (isPlanned && judged.wasAsked && !(await readTargetApp(step, run)))
    return { result: failed("front-changed") };
  if (step.verb === "press" && step.unless && !(await isAbsent(step.unless, run)))
    return { result: failed("unexpected-screen") };

  const before = run.front;
  const values =
    isPlanned && !judged.wasAsked && mayRepeat(step, run) ? await readValues(run) : null;
  // The editor's main window can hold the words of the dialog that a compiled step opens.
  const held = run.options.isCompiled ? await awaitedTexts(step, run) : [];
  const result = await act(step, run);
  if (step.verb === "open_url" || step.verb === "open_app") {
    // Two pages in a row: the browser may still not have come for the first one.
    if (run.pid !== null || !run.left)
      run.left = { pid: run.pid, targets: before?.targets ?? null };
    run.pid = null;
  }
  if (!result.ok || run.options.verify === false) return { result };
  if (step.verb === "wait") return { result: { ...result, verify: "unconfirmed", attempts: 1 } };

  let attempts = 1;
  let seen = await look(step, { before, held }, run);
  if (seen.verdict === "mismatch" && !seen.hard && values && values === (await readValues(run))) {
    // Nothing at all has changed in the window, so the app has missed the click.
    const again = await act(step, run);
    attempts = 2;
    if (!again.ok) return { result: { ...again, attempts } };
    seen = await look(step, { before, held }, run);
  }
  const verify = seen.verdict === "mismatch" && !seen.hard ? "unconfirmed" : seen.verdict;
  return {
    result: { ...result, verify, attempts },
    needsPlan: seen.hard && seen.reason,
  };
}

/** An app may take a second click on a field or a row for a double-click. */
const mayRepeat = (step: PlanStep, run: RunState): boolean =>
  step.verb === "click" &&
  CONTROL_ROLES.has(findCenter(step.target, step.targetRole, run)?.role ?? "");

const failed = (reason: string, detail?: unknown): Outcome => ({
  ok: false,
  reason,
  ...(detail !== undefined && { detail }),
});

// ---- reading --------------------------------------------------------------------------------------------------------

/**
 * Reads the app in front, and waits for the one that the run works in. Returns false if that doesn't come, or if input
 * would go to an app that can't be told.
 */
async function readTargetApp({ verb }: PlanStep, run: RunState): Promise<boolean> {
  const { clock } = run.deps;
  const { signal } = run.options;
  const beganAt = clock.monotonic();
  for (;;) {
    run.front = await readObs(run);
    const pid = run.front?.pid ?? (await readFrontPid(run));
    // Our own window can be in front right after a card was answered.
    if (pid !== null && pid !== process.pid && hasLeft(pid, run)) run.pid ??= pid;
    if (pid !== null && pid === run.pid) return true;
    const isOpening = run.pid === null && run.left !== null;
    if (SENDS_NOTHING.has(verb) && (pid === null || isOpening)) return true;
    const waitMs = isOpening ? PAGE_WAIT_MS : pid === null ? UNREAD_WAIT_MS : FRONT_WAIT_MS;
    if (signal.aborted || clock.monotonic() - beganAt >= helperDeadline(waitMs)) return false;
    await pause(run, FRONT_POLL_MS);
  }
}

/** The app that was in front stays there until the browser comes. A browser that was in front shows its old page. */
function hasLeft(pid: number, { left, front }: RunState): boolean {
  if (!left || (left.pid !== null && left.pid !== pid)) return true;
  return isBrowser(front?.app) && changed(left.targets, front?.targets);
}

/** A busy app can be told when its window can't be read. */
async function readFrontPid({ deps, options }: RunState): Promise<number | null> {
  const front = await deps.ax.readFront({ signal: options.signal }).catch(() => null);
  return front?.available ? front.pid : null;
}

async function readObs({ deps, options }: RunState): Promise<AxFrontmostRead | null> {
  const front = await deps.ax.readFrontmost({ signal: options.signal }).catch(() => null);
  return front?.available && front.granted ? front : null;
}

/** Returns what every element holds, or null if that cannot be read. */
async function readValues({ deps, pid }: RunState): Promise<string | null> {
  const scene = await deps.ax.readFrontmostScene({ menus: false }).catch(() => null);
  if (!scene?.available || !scene.granted || scene.pid !== pid) return null;
  return JSON.stringify(
    scene.targets.map(({ key, value, selected, focused }) => [key, value, selected, focused]),
  );
}

async function look(
  step: PlanStep,
  { before, held }: { before: AxFrontmostRead | null; held: readonly string[] },
  run: RunState,
): Promise<StepVerdict> {
  const { clock } = run.deps;
  const { isCompiled = false, signal } = run.options;
  const { appears = "" } = ("expect" in step && step.expect) || {};
  // A label that was there already tells nothing.
  const judged = isCompiled && labelPresent(before?.targets, appears) ? without(step) : step;
  const beganAt = clock.monotonic();
  for (;;) {
    await pause(run, SETTLE_MS);
    const after = await readObs(run);
    run.front = after ?? run.front;
    const seen = verifyStep(judged, before?.targets, after?.targets);
    const isAwaited = seen.reason === "verify-appear";
    const texts = isAwaited ? await awaitedTexts(step, run) : [];
    if (texts.some((text) => !held.includes(text))) return { verdict: "confirmed" };
    const isOver = signal.aborted || clock.monotonic() - beganAt >= helperDeadline(OPEN_WAIT_MS);
    if (!isAwaited || !isCompiled || isOver) return seen;
  }
}

const without = (step: PlanStep): PlanStep =>
  "expect" in step ? { ...step, expect: undefined } : step;

/**
 * Returns the elements that hold what the step makes appear. The read of the front window has controls only, and this is
 * often a plain text.
 */
async function awaitedTexts(step: PlanStep, run: RunState): Promise<string[]> {
  const { appears = "" } = ("expect" in step && step.expect) || {};
  const targets = appears === "" ? null : await readElements(run);
  return (targets ?? [])
    .filter((target) => holds(target, appears))
    .map(({ key, value }) => `${key} ${value}`);
}

/** False if it can't be read. */
async function isAbsent(words: string, run: RunState): Promise<boolean> {
  const targets = await readElements(run);
  const hasText = targets?.some(({ label, value }) => label || value) === true;
  return hasText && !targets.some((target) => holds(target, words));
}

const holds = ({ label, value }: AxTarget, words: string): boolean =>
  [label, value].some((text) => text.toLowerCase().includes(words.toLowerCase()));

/** Returns all elements of the run's app, or null if they can't be read. */
async function readElements({ deps, pid }: RunState): Promise<readonly AxTarget[] | null> {
  const options = { menus: false, allRoles: true };
  const scene = await deps.ax.readFrontmostScene(options).catch(() => null);
  return scene?.available && scene.granted && scene.pid === pid ? scene.targets : null;
}

/** Ends early at a Stop. */
const pause = ({ deps: { clock }, options: { signal } }: RunState, ms: number): Promise<void> =>
  sleep(clock, ms, signal).catch(() => {});

function untilStop<T>(work: Promise<T>, signal: AbortSignal): Promise<T | null> {
  return new Promise((resolve) => {
    if (signal.aborted) return resolve(null);
    const onStop = (): void => resolve(null);
    signal.addEventListener("abort", onStop, { once: true });
    void work
      .then(resolve, () => resolve(null))
      .finally(() => signal.removeEventListener("abort", onStop));
  });
}

// ---- judging --------------------------------------------------------------------------------------------------------

async function judge(
  step: PlanStep,
  prev: PlanStep | null,
  run: RunState,
): Promise<{ refusal: Outcome | null; wasAsked: boolean }> {
  const { policy, confirmStep, pointVerbs, signal, task, isCompiled } = run.options;
  const refuse = (reason: string, detail?: unknown) => ({
    refusal: failed(reason, detail),
    wasAsked: false,
  });
  // The app's own steps type names of the user's files, which can look like a secret.
  const judged = isCompiled && step.verb === "type" ? { ...step, text: "" } : step;
  const decision = judgeStep(policy, judged, run.front);
  if (decision.decision === "deny") return refuse("policy-denied", decision.rule);

  const observation = run.front;
  if (observation) {
    const { app, targets } = observation;
    const focused = targets.find((target) => target.focused) ?? null;
    const user = stepNeedsYou(judged, { app, targets, focused, task });
    if (user.needsYou) return refuse("needs-you", user.why);
  }
  // Before the user is asked about it:
  const center = step.verb === "click" && findCenter(step.target, step.targetRole, run);
  if (center === null) return refuse("target-not-found");
  if (center && "ambiguous" in center) return { refusal: ambiguous(center), wasAsked: false };
  const { app, url } = observation ?? {};
  const ask = stepAsks(step, { app, bundle: app, url, prev, observation });
  if (!pointVerbs && !ask && decision.decision === "allow")
    return { refusal: null, wasAsked: false };
  const question = { ask, isReplanned: run.isReplanned };
  const isAllowed = await untilStop(confirmStep(step, question), signal);
  return isAllowed === true ? { refusal: null, wasAsked: true } : refuse("policy-unconfirmed");
}

// ---- acting ---------------------------------------------------------------------------------------------------------

async function act(step: PlanStep, run: RunState): Promise<Outcome> {
  const { options, deps } = run;
  const { actionHoldMs = 0, signal } = options;
  const center = step.verb === "click" ? findCenter(step.target, step.targetRole, run) : null;
  if (center && "ambiguous" in center) return ambiguous(center);

  if (step.verb !== "wait") await announce(center ?? pointOf(step), run);
  if (actionHoldMs > 0) await pause(run, actionHoldMs);
  if (signal.aborted) return ABORTED;
  // The window may have moved while the character was on its way.
  const now = center && options.onAction ? await resolveCenter(step, center, run) : center;
  if (center && !now) return failed("target-not-found");
  const done = await post(step, now?.at ?? null, { run, launcher: deps.launcher });
  await show({ phase: "after" }, run);
  return { ...done, ...(center && { identity: identityOf(center) }) };
}

type Found = Exclude<Center, { ambiguous: true }>;

const ambiguous = (center: Center): Outcome => ({
  ...failed("ambiguous-target"),
  identity: identityOf(center),
});

const identityOf = ({ candidates, role }: Center) => ({ candidates, role });

function findCenter(label: string, targetRole: string | undefined, run: RunState): Center | null {
  const { targets = [], windowBounds } = run.front ?? {};
  const { strictIdentity } = run.options;
  return resolveCenterFrom(label, targets, { strictIdentity, targetRole, view: windowBounds });
}

/** Finds the control once more, in a fresh read. */
async function resolveCenter(step: PlanStep, center: Found, run: RunState): Promise<Found | null> {
  const front = await readObs(run);
  if (!front || step.verb !== "click") return center;
  if (front.pid !== run.pid) return null; // another app may have a control of the same name
  run.front = front;
  const now = findCenter(step.target, step.targetRole, run);
  return now && !("ambiguous" in now) ? now : null;
}

const pointOf = (step: PlanStep) => ("x" in step ? { at: { x: step.x, y: step.y } } : null);

function announce(
  center: (Pick<Found, "at"> & Partial<Pick<Found, "bounds">>) | null,
  run: RunState,
): Promise<unknown> {
  const { bounds } = center ?? {};
  return show({ phase: "before", ...center?.at, ...(bounds && { bounds }) }, run);
}

const show = async (info: ActInfo, { options }: RunState): Promise<unknown> =>
  untilStop(attempt(() => options.onAction?.(info)) ?? Promise.resolve(null), options.signal);

/**
 * NAME     computer-run: starts a screen-control run in the app in front
 * PURPOSE  A page only asks. The main process reads the target, holds the consent, meters the run and tells its end.
 * SCOPE    computerRun, for `cua:computer-run`
 */
import type { ExecSessionSnapshot } from "#main/agents/cua/exec-session/index.ts";
import { appName, cleanFragment } from "#main/agents/cua/screen-control/computer-cards.ts";
import { pointerCapable } from "#main/agents/cua/screen-control/computer-members.ts";
import type { LaneReadiness } from "#main/agents/cua/screen-control/lane-readiness.ts";
import { askNeedsYou } from "#main/agents/gates/needs-you/index.ts";
import { sameApp } from "#main/agents/gates/open-target/index.ts";
import type { RunPlace } from "#main/moxel/routing/tasks/run-approvals.ts";
import { attempt } from "#main/shared/errors.ts";
import { TASK_MAX_LENGTH } from "#main/shared/task-length.ts";
import { isRecord } from "#main/shared/values.ts";
import {
  type CuaRefusal,
  type GateDeps,
  gateTask,
  leavesBrowser,
  refuse,
  runRefused,
} from "../gates.ts";
import { type ComputerTarget, computerTarget } from "./computer-target.ts";
import { consentToJob, type JobConsentDeps, jobSpec } from "./job-spec.ts";
import { type RunSessionDeps, startRun } from "./run-session.ts";

const CONSENT_MS = 60_000;

export interface ComputerRunDeps
  extends Pick<GateDeps, "settings">, RunSessionDeps, JobConsentDeps {
  /** What the installed input helper can do. */
  readCaps: () => Promise<readonly string[]>;
  readiness: () => Promise<LaneReadiness>;
  /** Whether the user's hand would be seen on the real pointer. */
  pointerReady: () => boolean;
  /** Spends the note that the user's own words left for this run. */
  takeRunItApproval: (run: RunPlace) => boolean;
  /** Whether the user has stopped this task since asking for it. */
  takeWithdrawal: (run: { task: string }) => boolean;
  /** Asks on a card. */
  askConsent: (text: string, timeoutMs: number) => Promise<boolean>;
  cuaSyncEnv: () => void;
}

/** What a page may add to its request. */
interface Asked {
  pid?: unknown;
  app?: unknown;
  displayId?: unknown;
  turnId?: unknown;
  job?: unknown;
}

export type Started = { ok: true; session: ExecSessionSnapshot };

/** Answers as soon as the run has started. */
export async function computerRun(
  words: unknown,
  consent: unknown,
  options: unknown,
  deps: ComputerRunDeps,
): Promise<Started | CuaRefusal> {
  const gate = (): { task: string } | CuaRefusal =>
    gateTask({ task: words, consent }, ["computerUse", "computer-use-disabled"], deps);
  const { clock } = deps.hands;
  const gated = gate();
  if ("ok" in gated) return gated;
  const { task } = gated;
  const theirs = askNeedsYou(task);
  if (theirs.needsYou) return refuse("needs-you", { why: theirs.why });
  const ready = await deps.readiness();
  if (!ready.available) return refuse(ready.unavailable);

  const asked: Asked = isRecord(options) ? options : {};
  const caps = await deps.readCaps();
  const hid = pointerMode(caps, deps);
  const target = await startIn(task, hid, deps);
  if ("error" in target) {
    // The reader answers the same when it cannot run.
    const isOff = target.error === "ax-ungranted" && deps.hands.accessibilityOff();
    return refuse(isOff ? "accessibility-off" : target.error);
  }
  if (!isAsAsked(target, asked)) return refuse("target-changed");

  if (deps.takeWithdrawal({ task })) return refuse("not-approved");
  const permit = deps.openPermitFor(task, target.bundle);
  const spec = jobSpec({ task, target, asked: asked.job }, { journal: deps.journal, permit });
  if (spec && "error" in spec) return refuse(spec.error);
  const { pid, displayId } = target;
  const worksIn = permit?.needsOpen ? permit.app : target.app;
  const isApproved = deps.takeRunItApproval({ task, pid, displayId });
  const job = spec && (await consentToJob({ task, target, spec }, deps, () => clock.now()));
  if (spec ? !job : !isApproved && !(await askConsent(task, worksIn, deps))) {
    deps.takeWithdrawal({ task }); // a stop took the card down, and the same task may be asked for again
    return refuse("not-approved");
  }
  // The user can have switched the agent off, or started something else, while the card was up.
  const again = gate();
  if ("ok" in again) return again;
  deps.cuaSyncEnv();

  const meter = deps.meter();
  let runId: string;
  try {
    runId = (await meter.runId()) ?? "";
  } catch (error) {
    return runRefused(error);
  }
  // The user can have stopped the task while the gateway was opening the run.
  if (deps.takeWithdrawal({ task })) {
    await meter.settle("rejected", 0);
    return refuse("not-approved");
  }
  const turnId = typeof asked.turnId === "string" ? asked.turnId : null;
  const start = { task, target, hid, caps, permit, runId, turnId, meter, job };
  const session = startRun(start, deps);
  if (session) return { ok: true, session };
  await meter.settle("rejected", 0);
  return refuse("agent-busy");
}

/** A run without the pointer cannot work in some browsers, but it can begin there to open the task's own app. */
async function startIn(
  task: string,
  pointer: boolean,
  { target, openPermitFor }: ComputerRunDeps,
): ReturnType<typeof computerTarget> {
  const front = await computerTarget({ pointer }, target);
  if (!("error" in front) || front.error !== "browser-unsupported") return front;
  const browser = await computerTarget({ pointer: true }, target);
  const isLeft = !("error" in browser) && leavesBrowser(openPermitFor(task, browser.bundle));
  return isLeft ? browser : front;
}

async function askConsent(
  task: string,
  app: string,
  deps: Pick<ComputerRunDeps, "askConsent">,
): Promise<boolean> {
  const card = `Want me to do this in ${appName(app)}?\n“${cleanFragment(task, TASK_MAX_LENGTH)}”`;
  return deps.askConsent(card, CONSENT_MS).catch(() => false);
}

/** Whether a run takes the real pointer. Only then can it act in a browser's pages. */
export function pointerMode(
  caps: readonly string[],
  { settings, pointerReady }: Pick<ComputerRunDeps, "settings" | "pointerReady">,
): boolean {
  return settings().cua.pointer && pointerCapable(caps) && attempt(pointerReady) === true;
}

function isAsAsked(target: ComputerTarget, { pid, app, displayId }: Asked): boolean {
  const isSameId = (given: unknown, own: number) =>
    [undefined, null, own, String(own)].some((known) => known === given);
  const isSameName =
    typeof app !== "string" || !app || sameApp(target.bundle, app) || sameApp(target.app, app);
  return isSameId(pid, target.pid) && isSameId(displayId, target.displayId) && isSameName;
}

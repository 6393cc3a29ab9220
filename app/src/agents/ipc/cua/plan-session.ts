/**
 * NAME     plan-session: runs planned steps as one session that can be stopped
 * PURPOSE  Every plan passes the same checks, shows the same tape, is charged once, and leaves its end in the log.
 * SCOPE    startPlanSession, for every channel that runs steps
 */
import type { PolicyEvaluator } from "#main/agents/cua/agent-policy/index.ts";
import { planToTape, stepLabel } from "#main/agents/cua/action-planner/index.ts";
import type { ComputerAudit } from "#main/agents/cua/audit/computer-audit.ts";
import type { ExecSession, ExecSessions } from "#main/agents/cua/exec-session/index.ts";
import type { PlanRunner, PlanRunOptions } from "#main/agents/cua/plan-runner/index.ts";
import type { PlanStep } from "#main/agents/cua/plans/plan-step.ts";
import type { ActionTape } from "#main/agents/cua/progress/action-tape.ts";
import { endSpeech } from "#main/agents/cua/screen-control/computer-cards.ts";
import type { EndedTask } from "#main/agents/cua/screen-control/run-telling.ts";
import { endedNeedingYou } from "#main/agents/gates/needs-you/index.ts";
import type { TalkHold } from "#main/agents/cua/interruptions/talk-hold.ts";
import type { RunMeter } from "#main/agents/cua/run-meter.ts";
import type { Settings } from "#main/services/settings/types.ts";
import { attempt } from "#main/shared/errors.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { meterSession, outcomeOf, stepsDone } from "./metering.ts";

const TITLE_MAX = 80;

export interface PlanSessionDeps {
  settings: () => Pick<Settings, "cua">;
  sessions: Pick<ExecSessions, "inputBusy" | "startSession">;
  runner: PlanRunner;
  verbs: PlanRunOptions["verbs"];
  onAction: PlanRunOptions["onAction"];
  tape: Pick<ActionTape, "followSession">;
  /** No step begins while the user talks: the words may be "stop". */
  holdWait: TalkHold["wait"];
  audit: Pick<ComputerAudit, "write">;
  remember: (ended: EndedTask) => void;
}

export interface PlanSessionStart extends Pick<
  PlanRunOptions,
  "confirmStep" | "replan" | "isCompiled" | "maxSteps" | "task" | "pid"
> {
  steps: readonly PlanStep[];
  title: string;
  /** The app in front. */
  app: string;
  policy: PolicyEvaluator;
  meter: RunMeter;
  /** Tells the user. Returns "handed-over" for a task that screen control goes on with. */
  onEnd?: (session: ExecSession, deeds: readonly string[]) => Promise<"handed-over" | null>;
}

/** Returns null if another run has taken the input. The meter is then still open. */
export function startPlanSession(
  { steps, title, app, meter, onEnd, ...options }: PlanSessionStart,
  { settings, sessions, runner, verbs, onAction, tape, holdWait, audit, remember }: PlanSessionDeps,
): ExecSession | null {
  const staysInApp = Boolean(options.pid) && !steps.some(opensApp);
  let deeds: readonly string[] = [];
  const session = sessions.startSession(
    steps,
    planToTape(steps),
    async (plan, controls) => {
      if (!(await meter.started())) return { ok: false, reason: "run-not-started" };
      const ended = await runner.run(plan, {
        ...options,
        ...controls,
        consent: true,
        verbs,
        onAction,
        stepGate: async () => holdWait(controls.signal),
        strictIdentity: settings().cua.strictIdentity,
      });
      deeds = ended.results.flatMap(({ ok, step }) => (ok ? [deedOf(step)] : []));
      return ended;
    },
    { kind: "plan", title, worksIn: (pid) => !staysInApp || pid === null || pid === options.pid },
  );
  if (!session) return null;
  tape.followSession(session, () => ({ title: shortTitle(title) }));
  meterSession(meter, session);
  void session.done().then(async () => {
    const [outcome, actions] = [outcomeOf(session), stepsDone(session)];
    const handedOver = await onEnd?.(session, deeds).catch(() => null);
    const reason = handedOver ?? reasonOf(session);
    attempt(() => audit.write({ type: "end", member: "plan", app, outcome, reason, actions }));
    if (!handedOver) attempt(() => remember({ task: title, told: endLine(session, app), deeds }));
  });
  return session;
}

/** A label shows only the beginning of a typed text. */
const deedOf = (step: PlanStep): string =>
  step.verb === "type" ? `Type “${step.text}”` : stepLabel(step);

/** What the user is told at the end. */
export function endLine(session: Pick<ExecSession, "status" | "result">, app: string): string {
  const { status, result } = session;
  const failure = endedNeedingYou(result) ? "needs-you" : "failed";
  return endSpeech(status === "done" ? "succeeded" : (endedByUser(session) ?? failure), app);
}

const opensApp = ({ verb }: PlanStep): boolean => verb === "open_app" || verb === "open_url";

/** The user has ended the run, or refused a step of it. */
export function endedByUser({
  status,
  result,
}: Pick<ExecSession, "status" | "result">): "stopped" | "declined" | null {
  if (status === "vetoed") return "stopped";
  return result?.results?.at(-1)?.reason === "policy-unconfirmed" ? "declined" : null;
}

function reasonOf(session: ExecSession): string {
  const { status, result } = session;
  if (status === "done") return "done";
  const failure = result?.results?.at(-1)?.reason ?? result?.reason;
  return endedByUser(session) ?? failure ?? "failed";
}

/** Its first sentence, where the whole is too long for the tape. */
function shortTitle(title: string): string {
  if (title.length <= TITLE_MAX) return title;
  const [first] = /^.{1,78}?[.!?](?=\s)/.exec(title) ?? [];
  return first ?? `${cutText(title, TITLE_MAX - 1).trimEnd()}…`;
}

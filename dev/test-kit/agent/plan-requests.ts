/**
 * NAME     plan-requests: what the channels that plan and run steps work with, in an app of the simulated desktop
 * PURPOSE  A test asks for a plan as a page does, and sees what is shown, asked, done, charged and told.
 * SCOPE    preparePlanRequests; SAVE, the steps that its model plans by default, and TASK, which they are for
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { makeEvaluator } from "#main/agents/cua/agent-policy/index.ts";
import { createExecSessions } from "#main/agents/cua/exec-session/index.ts";
import { HELPER_CAPS } from "#main/agents/cua/input-helper/caps.ts";
import { createPlanApprovals, planKey } from "#main/agents/cua/plan-approval/index.ts";
import { createRunMeter } from "#main/agents/cua/run-meter.ts";
import type { HandOver } from "#main/agents/cua/screen-control/hand-over.ts";
import type { EndedTask } from "#main/agents/cua/screen-control/run-telling.ts";
import type { ActuatePointDeps } from "#main/agents/ipc/cua/direct-actions/actuate-point.ts";
import type { BackgroundRunDeps } from "#main/agents/ipc/cua/plans/background-run.ts";
import type { PlanPreviewDeps } from "#main/agents/ipc/cua/plans/plan-preview.ts";
import type { TaskEnd } from "#main/moxel/routing/tasks/agent.ts";
import type { ProviderHandle, StreamParams } from "#main/providers/types.ts";
import { preparePlanRun } from "./plan-run.ts";
import { meteredRuns } from "./run-deps.ts";
import { CUA_ON } from "./screen-run.ts";

/**
 * Sent as JSON text when a test gives no `reply` of its own, so it has the form in which a model
 * would write the plan.
 */
export const SAVE = [
  { verb: "click", target: "E-mail" },
  { verb: "type", text: "ada@example.org" },
  { verb: "click", target: "Save" },
];
export const TASK = "put ada@example.org into the e-mail field and save";

/** `reply`: the model's. `answer`: to every card. */
export function preparePlanRequests({
  app = "Accounts",
  reply = JSON.stringify(SAVE),
  answer = true,
} = {}) {
  // Mail and Chrome are looked up in the morning scene, any other app in the evening one.
  // preparePlanRun throws if the chosen scene doesn't show the app.
  const rig = preparePlanRun({
    app,
    scene: ["Mail", "Chrome"].includes(app) ? "morning" : "evening",
  });
  const { clock, desktop, ax, runner, verbs, events } = rig;
  const sessions = createExecSessions({ clock, stopTyping: () => 0 });
  // The overrides come after the spread, so they win over whatever CUA_ON holds for these two
  // keys. The same object is returned, and `settings` hands it out on each call, so a test can
  // change it midway.
  const cua = { ...CUA_ON, computerUse: false, pointer: true };
  const shown: string[] = [];
  const notices: string[] = [];
  const cards: string[] = [];
  const ended: TaskEnd[] = [];
  const remembered: EndedTask[] = [];
  const asked: unknown[] = [];
  const asking: (string | null)[] = [];
  const handedOver: HandOver[] = [];
  const logged: object[] = [];
  const approvals = createPlanApprovals(() => clock.monotonic());
  // Takes an offer through the same stages as a card: offered, shown, then answered. The key is
  // made from the task and the steps together, so a request must bring the same two to match this
  // approval.
  const approve = (plan: readonly object[], task = TASK) => {
    const offer = approvals.offer(planKey(task, plan));
    approvals.shown(offer);
    approvals.answer(offer, "agent-approve");
  };
  const { runs, settled } = meteredRuns();
  const provider = {
    ready: true,
    // Records what the model was asked, then delivers the reply both ways: as a single token and
    // as the result. Only `ready` and `stream` exist on this provider, hence the cast below.
    stream: async ({ onToken, prompt }: StreamParams) => {
      asked.push(prompt?.input);
      onToken?.(reply);
      return reply;
    },
  } as unknown as ProviderHandle;
  // Keeps only a card's first line, so tests compare headings and not the full text. Each card
  // gets the same answer, fixed when the rig is prepared.
  const ask = async (card: string) => {
    cards.push(card.split("\n")[0] ?? "");
    return answer;
  };
  // One object serves three sets of dependencies, so a plan preview, a background run and a direct
  // action share the clock, the approvals and the sessions.
  const deps: BackgroundRunDeps & PlanPreviewDeps & Pick<ActuatePointDeps, "sessions"> = {
    clock,
    settings: () => ({ cua }),
    sessions,
    runner,
    verbs,
    onAction: null,
    helper: verbs,
    axReader: ax,
    ownPids: () => [99],
    isSelfApp: () => false,
    holdsSecureInput: async () => false,
    displayOf: () => ({ id: 1 }),
    readiness: async () => ({ available: true }),
    readFront: () => ax.readFrontmost(),
    provider: () => provider,
    openPermitFor: () => null,
    readCaps: async () => HELPER_CAPS,
    pointerReady: () => true,
    ixoLane: async () => null,
    approvals,
    accessibilityOff: () => false,
    cuaSyncEnv() {},
    // Both meters charge to the same `runs`, and `kind` tells a request that only plans from one
    // that acts.
    planMeter: () => createRunMeter(runs, { kind: "plan_only", clock }),
    runMeter: () => createRunMeter(runs, { kind: "run", clock }),
    policy: () => makeEvaluator({ allowTools: ["click", "type_text"] }),
    cards: {
      askAgentCard: (card) => ask(typeof card === "string" ? card : card.text),
      confirmAgentPlan: ({ title }) => ask(`steps of ${title}`),
      confirmAgentReplanStep: () => ask("another step"),
    },
    tape: {
      // One entry per call, with the step labels joined by commas. Spoken lines go into the same
      // list, so their order relative to the steps can be checked.
      driveTape: (steps) => void shown.push(steps.map(({ label }) => label).join(", ")),
      followSession: () => () => {},
    },
    takeRunItApproval: () => true,
    takeWithdrawal: () => false,
    holdWait: () => null,
    audit: { write: (record) => logged.push(record) > 0 },
    handOver: (given) => void handedOver.push(given),
    speak: (line) => void shown.push(line),
    notice: (line) => void notices.push(line),
    ended: (end) => void ended.push(end),
    remember: (one) => void remembered.push(one),
    // A null is recorded as null, so `asking` shows when a question was withdrawn as well as which
    // task it was for. The parameter hides the outer `asked` list here.
    planAsks: (asked) => void asking.push(asked && asked.task),
    takeProgress: () => undefined,
    keepProgress() {},
  };
  /** Time passes until the request is answered and its run has ended. */
  async function finish<T>(request: Promise<T>): Promise<T> {
    // An answer alone doesn't end the wait, because a request may be answered while its run still
    // holds the input. `finally` sets the flag on failure too, so a rejected request leaves the
    // loop and reaches the caller through `answered`.
    let isAnswered = false;
    const answered = request.finally(() => (isAnswered = true));
    while (!isAnswered || sessions.inputBusy()) {
      // The real turn lets pending promises settle, and only then does the test clock move by 50.
      // Advancing first could pass a wait that has not been set up yet.
      await nextTurn();
      await clock.advance(50);
    }
    // One more turn for callbacks that the last step left pending.
    await nextTurn();
    return answered;
  }
  const told = { cards, shown, notices, ended, remembered, handedOver, logged };
  const seen = { ...told, events, settled, asked, asking };
  return { deps, desktop, sessions, ...seen, approve, finish, cua };
}

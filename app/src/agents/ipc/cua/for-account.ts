/**
 * NAME     for-account: ties a request to the account that made it
 * PURPOSE  A task takes time to plan, to approve and to run. Once the account has changed, nothing of it may start, ask,
 *          speak or be saved.
 * SCOPE    plansForAccount and runsForAccount, applied to the dependencies of each request
 * NOTES    The agent's wire stops the runs that are under way.
 */
import type { ExecSessions } from "#main/agents/cua/exec-session/index.ts";
import type { ActuatePointDeps } from "./direct-actions/actuate-point.ts";
import type { BackgroundRunDeps } from "./plans/background-run.ts";
import type { PlanPreviewDeps } from "./plans/plan-preview.ts";
import type { ComputerRunDeps } from "./screen-control/computer-run.ts";

/** `isCurrent`: false once the account has changed since the request came in. */
export function plansForAccount<
  Deps extends BackgroundRunDeps & PlanPreviewDeps & Pick<ActuatePointDeps, "sessions">,
>(deps: Deps, isCurrent: () => boolean): Deps {
  const { sessions, cards, tape } = deps;
  const { only, ask } = guards(isCurrent);
  return {
    ...deps,
    sessions: {
      ...sessions,
      startSession: starts(sessions, isCurrent),
      claimInput: (tag) => (isCurrent() ? sessions.claimInput(tag) : null),
    },
    cards: {
      askAgentCard: ask(cards.askAgentCard),
      confirmAgentPlan: ask(cards.confirmAgentPlan),
      confirmAgentReplanStep: ask(cards.confirmAgentReplanStep),
    },
    tape: { ...tape, driveTape: only(tape.driveTape) },
    speak: only(deps.speak),
    notice: only(deps.notice),
    ended: only(deps.ended),
    remember: only(deps.remember),
    handOver: only(deps.handOver),
  };
}

export function runsForAccount(deps: ComputerRunDeps, isCurrent: () => boolean): ComputerRunDeps {
  const { sessions, telling, journal } = deps;
  const { only, ask } = guards(isCurrent);
  return {
    ...deps,
    sessions: { ...sessions, startSession: starts(sessions, isCurrent) },
    askConsent: ask(deps.askConsent),
    askJobCard: async (...card) =>
      isCurrent() ? deps.askJobCard(...card) : { yes: false, permits: [] },
    askJob: ask(deps.askJob),
    telling: { tellEnd: only(telling.tellEnd) },
    notice: only(deps.notice),
    ended: only(deps.ended),
    // The job's last record stays with its own account, which can pick it up again.
    journal: {
      ...journal,
      save: (job) => (isCurrent() ? journal.save(job) : { ok: false, why: "no-account" }),
    },
  };
}

function guards(isCurrent: () => boolean) {
  return {
    only:
      <Args extends unknown[]>(act: (...args: Args) => void) =>
      (...args: Args): void => {
        if (isCurrent()) act(...args);
      },
    ask:
      <Args extends unknown[]>(show: (...args: Args) => Promise<boolean>) =>
      async (...args: Args): Promise<boolean> =>
        isCurrent() && (await show(...args)) && isCurrent(),
  };
}

function starts(
  { startSession }: Pick<ExecSessions, "startSession">,
  isCurrent: () => boolean,
): ExecSessions["startSession"] {
  return (plan, tape, run, options) =>
    isCurrent() ? startSession(plan, tape, run, options) : null;
}

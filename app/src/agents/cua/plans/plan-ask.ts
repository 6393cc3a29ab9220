/**
 * NAME     plan-ask: asks the model for a plan on labels that the screen really holds
 * PURPOSE  The gateway writes the prompt. The app sends data only: the task, the labels and the account.
 * SCOPE    createPlanAsk for the planner; setAgentInputSource, called once by main
 * NOTES    Holds no gate. Create an ask once every gate has passed and the metered run is open.
 */
import { abortError } from "#main/providers/human-error.ts";
import type { Effort, ProviderHandle } from "#main/providers/types.ts";
import { boundsOf } from "#main/screen/ax/reader/normalize.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { isNumber, isRecord, toText } from "#main/shared/values.ts";
import { type Box, clamp } from "#page/lib/common/geometry.ts";

export const AGENT_PLAN_FEATURE = "agent-plan";
export const AGENT_REPLAN_FEATURE = "agent-replan";
const AGENT_PLAN_EFFORT = "medium";
const AGENT_REPLAN_EFFORT = "medium";
export const AGENT_PLAN_BUDGET_MS = 25_000;
export const AGENT_REPLAN_BUDGET_MS = 20_000;
const MIN_PLAN_BUDGET_MS = 1000;
const MAX_PLAN_BUDGET_MS = 30_000;
export const AGENT_PLAN_MAX_TOKENS = 4096;
export const PLAN_EFFORTS: readonly Effort[] = ["low", "medium", "high"];

export type PlanFeature = typeof AGENT_PLAN_FEATURE | typeof AGENT_REPLAN_FEATURE;

const LANES: ReadonlyMap<string, { effort: Effort; budgetMs: number }> = new Map([
  [AGENT_PLAN_FEATURE, { effort: AGENT_PLAN_EFFORT, budgetMs: AGENT_PLAN_BUDGET_MS }],
  [AGENT_REPLAN_FEATURE, { effort: AGENT_REPLAN_EFFORT, budgetMs: AGENT_REPLAN_BUDGET_MS }],
]);

/** The gateway's limit. */
const TARGETS_MAX = 2000;

// ---- what is sent ---------------------------------------------------------------------------------------------------

/** A read of the app in front. */
export interface PlanObservation {
  targets?: readonly unknown[] | null | undefined;
  app?: string | undefined;
  url?: string | null | undefined;
}

export interface PlanRequest {
  task?: string | undefined;
  observation?: PlanObservation | null | undefined;
  /** The region that the user circled, in global points. */
  regionBox?: Box | null | undefined;
}

/** What the account adds to a plan: who the user is, and the skills that apply to this read. */
export interface PlanAccount {
  profile: Readonly<Record<string, unknown>>;
  skills: Readonly<Record<string, unknown>>;
}

type AccountSource = (read: PlanObservation) => PlanAccount;

let accountSource: AccountSource | null = null;

/** Null removes the source. */
export function setAgentInputSource(source: AccountSource | null): void {
  accountSource = source;
}

export function agentPlanInput(plan: PlanRequest | null): Record<string, unknown> | null {
  if (!plan) return null;
  const { observation, regionBox } = plan;
  const account = attempt(() => accountSource?.(observation ?? {}));
  const region = boundsOf(regionBox);
  return {
    task: toText(plan.task),
    targets: (observation?.targets ?? []).flatMap(targetFrom).slice(0, TARGETS_MAX),
    profile: account?.profile ?? {},
    skills: account?.skills ?? { active: [] },
    ...(region && { regionBox: region }),
  };
}

function targetFrom(target: unknown): { label: string; bounds?: Box }[] {
  const { label: named, bounds } = isRecord(target) ? target : { label: target, bounds: null };
  const label = toText(named);
  const box = boundsOf(bounds);
  return label === "" ? [] : [{ label, ...(box && { bounds: box }) }];
}

// ---- the call -------------------------------------------------------------------------------------------------------

export interface PlanAsk {
  /** Resolves with the model's whole reply. */
  (request: PlanRequest | null): Promise<string>;
  /** How the latest call went, which tells a failed call from an empty plan. */
  readonly last: {
    /** The call's own budget ended it. */
    timedOut: boolean;
    error: unknown;
  };
}

export interface PlanAskOptions {
  feature: PlanFeature;
  /** The metered run. */
  runId?: string | null | undefined;
  effort?: string | null | undefined;
  budgetMs?: unknown;
  maxTokens?: unknown;
  /** The run's stop. */
  signal?: AbortSignal | undefined;
  clock?: Clock;
}

export function createPlanAsk(
  provider: Pick<ProviderHandle, "stream">,
  options: PlanAskOptions,
): PlanAsk {
  const { feature, runId, signal, clock = systemClock } = options;
  const lane = LANES.get(feature);
  if (!lane) throw new Error("plan ask: feature must be agent-plan or agent-replan");
  const effort = PLAN_EFFORTS.find((one) => one === options.effort) ?? lane.effort;
  const budgetMs = isNumber(options.budgetMs)
    ? clamp(Math.round(options.budgetMs), MIN_PLAN_BUDGET_MS, MAX_PLAN_BUDGET_MS)
    : lane.budgetMs;
  const cap = isNumber(options.maxTokens) ? Math.floor(options.maxTokens) : 0;
  const maxTokens = cap >= 1 ? cap : AGENT_PLAN_MAX_TOKENS;
  const last: PlanAsk["last"] = { timedOut: false, error: null };

  async function ask(request: PlanRequest | null): Promise<string> {
    Object.assign(last, { timedOut: false, error: null });
    const input = agentPlanInput(request ?? {}) ?? {};
    const budget = new AbortController();
    const stop = signal ? AbortSignal.any([signal, budget.signal]) : budget.signal;
    const cancelBudget = clock.after(budgetMs, () => {
      last.timedOut = !stop.aborted;
      budget.abort();
    });
    try {
      return await untilStopped(stop, async () => {
        let reply = "";
        await provider.stream({
          feature,
          ...(runId && { runId }),
          prompt: { id: "agent.plan", input },
          effort,
          webSearch: false,
          maxTokens,
          signal: stop,
          onToken: (token) => (reply += token),
        });
        return reply;
      });
    } catch (error) {
      last.error = error;
      throw error;
    } finally {
      cancelBudget();
    }
  }
  return Object.assign(ask, { last });
}

/** Rejects as soon as the signal is aborted, even if the work has not noticed yet. */
function untilStopped<T>(stop: AbortSignal, work: () => Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const onStop = (): void => reject(abortError());
    if (stop.aborted) {
      onStop();
      return;
    }
    stop.addEventListener("abort", onStop, { once: true });
    void work()
      .then(resolve, reject)
      .finally(() => stop.removeEventListener("abort", onStop));
  });
}

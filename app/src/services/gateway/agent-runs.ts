/**
 * NAME     agent-runs: opens, extends and settles the metered runs of the agent and of video jobs
 * PURPOSE  Each run is settled once, as the account that opened it, even after a crash or an outage.
 * SCOPE    createHostAgentRuns for the main process; createAgentRuns, the plain lane over one client.
 * NOTES    Metering only: consent and approval happen earlier, and nothing here starts or stops input.
 */
import type { GatewayClient } from "./client.ts";
import { GatewayError } from "./errors.ts";
import { createMeteredLanes, type RunKind, type RunOutcome, type Via } from "./lanes.ts";
import type { PendingSettles } from "./pending-settles.ts";

/** Only reached if runs are never settled. */
export const HOST_RUNS_MAX = 32;

export interface RunEnding {
  outcome: RunOutcome;
  steps?: number;
}

export interface AgentRuns {
  /** Returns the run's id. */
  open(options?: { kind?: RunKind }): Promise<string>;
  /** Reports that the approved plan has started. */
  start(runId: string): Promise<unknown>;
  settle(runId: string, ending: RunEnding): Promise<unknown>;
  /** Reports that the user chose to continue. */
  extend(runId: string, via: Via): Promise<unknown>;
}

/** Null when signed out. */
export function createAgentRuns({ gateway }: { gateway: GatewayClient | null }): AgentRuns | null {
  if (!gateway) return null;
  const { runs } = createMeteredLanes(gateway);
  return {
    open: async ({ kind = "run" } = {}) => (await runs.open({ kind })).runId,
    start: (runId) => runs.start(runId),
    settle: (runId, { outcome, steps = 0 }) => runs.settle(runId, outcome, steps),
    extend: (runId, via) => runs.extend(runId, via),
  };
}

export interface HostAgentRunsDeps {
  /** The signed-in client; null when signed out. */
  gateway: () => GatewayClient | null;
  accountId: () => Promise<string | null>;
  pending: PendingSettles;
}

export interface HostAgentRuns extends AgentRuns {
  /** Sends the signed-in account's pending settles. */
  flushPending(): Promise<void>;
  /** Settles all open runs at quit. Settles that fail are kept for the next start. */
  settleAll(): Promise<void>;
}

export function createHostAgentRuns(deps: HostAgentRunsDeps): HostAgentRuns {
  const { gateway, accountId, pending } = deps;
  /** Unsettled runs, oldest first. */
  const opened = new Map<string, { account: string; started: boolean }>();
  /** Runs with a settle in flight, which a flush skips. */
  const settling = new Set<string>();
  let flushing: Promise<void> | null = null;

  function lane(): AgentRuns {
    const runs = createAgentRuns({ gateway: gateway() });
    if (!runs) throw new GatewayError(401, "auth_required", "Sign in to continue.");
    return runs;
  }

  function remember(runId: string, account: string): void {
    opened.set(runId, { account, started: false });
    const [oldest] = opened.keys();
    if (opened.size > HOST_RUNS_MAX && oldest !== undefined) opened.delete(oldest);
  }

  /** Keeps the settle pending unless it succeeded or was refused permanently. */
  async function send(runs: AgentRuns, runId: string, ending: RunEnding): Promise<unknown> {
    try {
      const answer = await runs.settle(runId, ending);
      pending.remove(runId);
      return answer;
    } catch (error) {
      if (settleRefusedForGood(error)) pending.remove(runId);
      throw error;
    }
  }

  async function flush(): Promise<void> {
    if (pending.all().length === 0) return;
    const client = gateway();
    const runs = createAgentRuns({ gateway: client });
    const account = await accountId();
    // Check again: the client may belong to the previous account.
    if (!runs || !account || gateway() !== client) return;
    const isOwed = (runId: string) =>
      !settling.has(runId) && pending.all().some((it) => it.runId === runId);
    for (const { runId, outcome, steps } of pending.forAccount(account)) {
      if (!isOwed(runId)) continue; // It was sent while an earlier one was in flight.
      try {
        await send(runs, runId, { outcome, steps });
      } catch (error) {
        if (error instanceof GatewayError && error.status === 0) return; // The network is down, so stop here.
      }
    }
  }

  async function settle(runId: string, ending: RunEnding): Promise<unknown> {
    // On a retry after a temporary refusal, the pending settle still records the run's account.
    const owner = (opened.get(runId) ?? pending.all().find((it) => it.runId === runId))?.account;
    opened.delete(runId);
    // Stored before sending, so that a crash loses nothing. The gateway ignores a duplicate.
    if (owner) pending.put({ runId, account: owner, ...ending });
    settling.add(runId);
    try {
      const client = gateway();
      const runs = createAgentRuns({ gateway: client });
      const account = await accountId();
      const isOwn = !owner || owner === account;
      if (!runs || !isOwn || gateway() !== client) return { held: true };
      return await send(runs, runId, ending);
    } finally {
      settling.delete(runId);
    }
  }

  return {
    async open(options) {
      const runs = lane();
      const account = await accountId();
      const runId = await runs.open(options);
      if (account) remember(runId, account);
      return runId;
    },
    async start(runId) {
      const run = opened.get(runId);
      if (run) run.started = true;
      return lane().start(runId);
    },
    extend: async (runId, via) => lane().extend(runId, via),
    settle,

    async settleAll() {
      await Promise.allSettled(
        [...opened].map(([runId, { started }]) =>
          settle(runId, { outcome: started ? "aborted" : "rejected" }),
        ),
      );
    },

    flushPending() {
      flushing ??= flush().finally(() => {
        flushing = null;
      });
      return flushing;
    },
  };
}

/** True if retrying the settle cannot succeed. */
export function settleRefusedForGood(error: unknown): boolean {
  if (!(error instanceof GatewayError)) return false;
  const { status, code } = error;
  if (status === 409) return code !== "agent_step_in_flight";
  if (status === 401) return code === "not_provisioned";
  return status === 400 || status === 403 || status === 404;
}

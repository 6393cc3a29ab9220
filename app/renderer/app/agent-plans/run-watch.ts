/**
 * NAME     run-watch: follows a run of the agent to its end
 * PURPOSE  A run goes on in the main process, and its result is read from its session.
 * SCOPE    watchExecSession, RunResult
 */
import { sleep } from "#page/lib/dom/sleep.ts";

export type RunResult = { ok: true } | { ok: false; reason: string };

/** The fields that are read of a session's state. */
interface Snapshot {
  status?: string;
  needsYou?: boolean;
  unsure?: boolean;
}

const EXEC_POLL_MS = 500;
/** Longer than any plan takes. */
const EXEC_WATCH_MS = 30 * 60_000;

const ENDED: ReadonlySet<unknown> = new Set(["done", "failed", "vetoed"]);

export async function watchExecSession(id: string): Promise<RunResult> {
  const until = performance.now() + EXEC_WATCH_MS;
  while (performance.now() < until) {
    const state = await readState(id);
    if (state && !state.ok) return { ok: false, reason: state.reason ?? "session-lost" };
    if (state && !state.session) return { ok: false, reason: "session-lost" };
    if (state?.session && ENDED.has(state.session.status)) return execSnapResult(state.session);
    await sleep(EXEC_POLL_MS);
  }
  return { ok: false, reason: "still-running" };
}

type State = { ok: boolean; reason?: string; session?: Snapshot };

/** Returns null if the request fails. The next one may work. */
async function readState(id: string): Promise<State | null> {
  try {
    return Object(await window.cua.execState(id));
  } catch {
    return null;
  }
}

function execSnapResult({ status = "failed", needsYou, unsure }: Snapshot): RunResult {
  if (status === "done") return { ok: true };
  if (needsYou) return { ok: false, reason: "needs-you" };
  if (unsure) return { ok: false, reason: "unsure" };
  return { ok: false, reason: status === "vetoed" ? "stopped" : status };
}

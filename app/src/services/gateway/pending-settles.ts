/**
 * NAME     pending-settles: stores run settles until the gateway has received them
 * PURPOSE  A run that ended offline or at quit is settled later, as its own account.
 * SCOPE    createPendingSettles. One `agent-settles.json` in the user data folder serves all accounts.
 * NOTES    Stores ids, outcomes and step counts only, never tokens or user text. Never throws.
 */
import { attempt } from "#main/shared/errors.ts";
import { isRecord, parseRecord } from "#main/shared/values.ts";
import { readTextIfExists, writeFileAtomicSync } from "#main/shared/files.ts";
import type { RunOutcome } from "./lanes.ts";

export const PENDING_MAX = 32;
/** By then the gateway has settled the run by itself. */
export const PENDING_TTL_MS = 86_400_000;
const MAX_STEPS = 10_000;
const OUTCOMES: readonly RunOutcome[] = ["succeeded", "rejected", "failed", "aborted"];

export interface HeldSettle {
  runId: string;
  /** The account that opened the run. */
  account: string;
  outcome: RunOutcome;
  steps: number;
  /** When it was first stored; wall clock, ms. */
  at: number;
}

/** Unvalidated input. Invalid fields are corrected, or the whole settle is refused. */
export interface SettleToHold {
  runId: unknown;
  account: unknown;
  outcome: unknown;
  steps?: unknown;
}

export interface PendingSettles {
  /** Returns false if the settle is invalid. */
  put(settle: SettleToHold): boolean;
  /** Returns true if it existed. */
  remove(runId: string): boolean;
  /** Oldest first. */
  forAccount(account: string): HeldSettle[];
  all(): HeldSettle[];
}

export interface PendingSettlesOptions {
  file: string;
  now: () => number;
  max?: number;
  ttlMs?: number;
}

export function createPendingSettles(options: PendingSettlesOptions): PendingSettles {
  const { file, now, max = PENDING_MAX, ttlMs = PENDING_TTL_MS } = options;
  let held: HeldSettle[] = [];
  /** Until the file has been read, new settles stay in memory so that they do not overwrite it. */
  let isLoaded = false;

  const isFresh = ({ at }: HeldSettle): boolean => now() - at < ttlMs;

  /** Returns the cached list without expired entries. */
  function list(): HeldSettle[] {
    if (!isLoaded) mergeFile();
    held = held.filter(isFresh).slice(-max);
    return held;
  }

  function mergeFile(): void {
    const stored = attempt(() => load(file));
    if (!stored) return;
    isLoaded = true;
    const unsaved = held;
    held = [...stored.filter((it) => !unsaved.some(({ runId }) => runId === it.runId)), ...unsaved];
    if (unsaved.length > 0) save(held);
  }

  function save(next: HeldSettle[]): void {
    held = next;
    if (!isLoaded) return;
    try {
      writeFileAtomicSync(file, JSON.stringify({ v: 1, settles: next }));
    } catch {
      // it stays in memory
    }
  }

  return {
    put(settle) {
      const current = list();
      const place = current.findIndex(({ runId }) => runId === settle.runId);
      const entry = read({ ...settle, at: current[place]?.at ?? now() });
      if (!entry) return false;
      const next = place < 0 ? [...current, entry] : current.with(place, entry);
      save(next.slice(-max));
      return true;
    },
    remove(runId) {
      const before = isLoaded ? held : list();
      const after = before.filter((it) => it.runId !== runId);
      if (after.length === before.length) return false;
      save(after);
      return true;
    },
    forAccount: (account) => copies(list().filter((it) => it.account === account.toLowerCase())),
    all: () => copies(list()),
  };
}

function copies(settles: HeldSettle[]): HeldSettle[] {
  return settles.map((it) => ({ ...it }));
}

/** Throws if the file exists and cannot be read. */
function load(file: string): HeldSettle[] {
  const settles = parseRecord(readTextIfExists(file) ?? "")?.["settles"];
  const byRun = new Map<string, HeldSettle>();
  for (const item of Array.isArray(settles) ? settles : []) {
    const entry = isRecord(item) ? read(item) : null;
    if (!entry) continue;
    byRun.delete(entry.runId); // The later entry wins, and keeps the later position.
    byRun.set(entry.runId, entry);
  }
  return [...byRun.values()];
}

function read(entry: Partial<Record<keyof HeldSettle, unknown>>): HeldSettle | null {
  const { runId, account, outcome, steps, at } = entry;
  if (typeof runId !== "string" || !/^[A-Za-z0-9-]{8,64}$/.test(runId)) return null;
  if (typeof account !== "string" || !/^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i.test(account)) {
    return null;
  }
  if (typeof at !== "number" || !Number.isFinite(at)) return null;
  return {
    runId,
    account: account.toLowerCase(),
    outcome: OUTCOMES.find((it) => it === outcome) ?? "failed",
    steps: Number.isInteger(steps) ? Math.min(Math.max(Number(steps), 0), MAX_STEPS) : 0,
    at,
  };
}

/**
 * NAME     resume: remembers the step at which first run was left
 * PURPOSE  A user who has to restart, for a permission perhaps, continues where they were.
 * SCOPE    FirstRunResume. The caller passes the storage, the steps and the time.
 * NOTES    Only the step's name is stored, nothing that the user typed. Every failure starts at the first step.
 */
import { attempt } from "../common/attempt.ts";

type Store = Pick<Storage, "getItem" | "setItem" | "removeItem"> | null | undefined;

const KEY = "ottervale.firstRun.step";
const MAX_AGE_MS = 24 * 60 * 60 * 1000;
/** A record from further ahead was written before the clock was set back. */
const MAX_AHEAD_MS = 60_000;

function save(storage: Store, step: unknown, now: number): void {
  if (typeof step === "string")
    attempt(() => storage?.setItem(KEY, JSON.stringify({ step, at: now })));
}

function clear(storage: Store): void {
  attempt(() => storage?.removeItem(KEY));
}

function saved(storage: Store, now: number): string | null {
  const record = attempt((): unknown => JSON.parse(storage?.getItem(KEY) ?? "null"));
  if (typeof record !== "object" || record === null) return null;
  const { step, at }: { step?: unknown; at?: unknown } = record;
  if (typeof step !== "string" || typeof at !== "number") return null;
  const age = now - at;
  return age <= MAX_AGE_MS && age >= -MAX_AHEAD_MS ? step : null;
}

/** Every step after the account step needs an account. */
function resumeIndex(options: {
  storage: Store;
  steps: readonly string[];
  now: number;
  signedIn: unknown;
  accountStep?: string;
}): number {
  const { storage, steps, now, signedIn, accountStep = "answers" } = options;
  const at = steps.indexOf(saved(storage, now) ?? "");
  const account = steps.indexOf(accountStep);
  if (at <= 0) return 0;
  return signedIn !== true && account >= 0 ? Math.min(at, account) : at;
}

export const FirstRunResume = Object.freeze({
  KEY,
  MAX_AGE_MS,
  save,
  clear,
  saved,
  resumeIndex,
});

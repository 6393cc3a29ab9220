/**
 * NAME     cloud-prefs: syncs an account's preferences between its computers
 * PURPOSE  Profile, appearance and voice follow the user, and an older remote value never overwrites a local change.
 * SCOPE    createCloudPrefs, wired to the account, the settings and the baseline by the composition root.
 * NOTES    Never throws. Nothing is uploaded before the account's first read on this computer, or an empty local
 *          profile would blank the account's.
 */
import type { GatewayClient } from "#main/services/gateway/client.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { withTimeout } from "#main/shared/async.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { CLOUD_PREF_KEYS, keepUnsendable, projectCloudPrefs } from "./cloud-projection.ts";
import type { PrefsBaseline } from "./prefs-baseline.ts";
import { validateSettingsPatch } from "./schema/index.ts";

export { CLOUD_PREF_KEYS, projectCloudPrefs } from "./cloud-projection.ts";

export const PREFS_PATH = "/v1/me/preferences";
/** Retry delays after a failed read. The last one repeats. */
export const PULL_RETRY_MS: readonly number[] = [5_000, 30_000, 120_000, 300_000];
const DEBOUNCE_MS = 1_500;
const REQUEST_MS = 5_000;
const SIGN_OUT_MS = 2_000;

export interface CloudPrefsDeps {
  /** Called for each request. */
  client: () => GatewayClient | null;
  /** True if an account is signed in and its folder is current. */
  signedIn: () => boolean;
  /** Returns null while the store only has placeholder values. */
  read: () => object | null;
  /** Saves a validated patch from the account and applies its live effects. Throws if the save failed. */
  adopt: (clean: UnknownRecord) => unknown;
  /** This account's preferences were read on this computer before. */
  wasSynced: () => boolean;
  markSynced: () => void;
  baseline: PrefsBaseline;
  accountScoped: (key: string) => boolean;
  clock: Pick<Clock, "after">;
}

export interface SyncFailure {
  ok: false;
  status: number;
  error: string;
}
export type Uploaded = { ok: true; sent: string[] } | (SyncFailure & { sent: [] });
export type Pulled = { ok: true; adopted: string[]; kept?: string[] } | SyncFailure;

export interface CloudPrefs {
  /** Records keys that the user changed. Returns whether an upload was scheduled. */
  noteChange(keys: Iterable<string>): boolean;
  flush(): Promise<Uploaded>;
  pull(): Promise<Pulled>;
  /** Tries one upload of the pending keys, with a timeout. Keys that fail stay pending. */
  settle(options?: { timeoutMs?: number }): Promise<Uploaded>;
  /** Runs `settle`, then `reset`. */
  signOut(options?: { timeoutMs?: number }): Promise<Uploaded>;
  /** Call when the account changes. Responses for the previous account are dropped. */
  reset(): void;
  pending(): string[];
}

export function createCloudPrefs(deps: CloudPrefsDeps): CloudPrefs {
  const { baseline, clock } = deps;
  /** Maps each key to the number of its last change, to detect changes made during an upload. */
  const pending = new Map<string, number>();
  let changes = 0;
  let identity = 0;
  let uploadsLanded = 0;
  let failedReads = 0;
  let stopDebounce: (() => void) | null = null;
  let stopRetry: (() => void) | null = null;
  let patching: Promise<unknown> | null = null;

  const signedIn = () => attempt(deps.signedIn) === true;
  const read = () => attempt(deps.read) ?? null;
  const mark = (key: string) => void pending.set(key, (changes += 1));

  function uploadSoon(): void {
    stopDebounce?.();
    stopDebounce = clock.after(DEBOUNCE_MS, () => void flush());
  }

  function noteChange(keys: Iterable<string>): boolean {
    const settings = read();
    const synced = [...keys].filter((key) => CLOUD_PREF_KEYS.includes(key));
    if (!settings || synced.length === 0) return false;
    const isIn = signedIn();
    const values = projectCloudPrefs(settings, synced);
    for (const key of synced) {
      attempt(() => baseline.pick(key, values[key])); // also offline, when the upload has to wait
      if (isIn) mark(key);
    }
    if (isIn) uploadSoon();
    return isIn;
  }

  // ---- up -----------------------------------------------------------------------------------------------------------

  async function flush(): Promise<Uploaded> {
    stopDebounce?.();
    stopDebounce = null;
    if (patching) {
      await patching;
      return pending.size > 0 ? flush() : { ok: true, sent: [] };
    }
    if (pending.size === 0) return { ok: true, sent: [] };
    const client = signedIn() ? deps.client() : null;
    if (!client) return notSent(401, "signed_out");
    if (attempt(deps.wasSynced) !== true) return notSent(0, "not_synced");
    const settings = read();
    if (!settings) return notSent(0, "settings_unreadable");

    const marks = new Map(pending);
    const preferences = projectCloudPrefs(settings, marks.keys());
    const sent = Object.keys(preferences);
    for (const key of marks.keys()) if (!Object.hasOwn(preferences, key)) pending.delete(key);
    if (sent.length === 0) return { ok: true, sent };

    const upload = patch(client, preferences, marks);
    const running = upload.finally(() => {
      if (patching === running) patching = null;
    });
    patching = running;
    return upload;
  }

  async function patch(
    client: GatewayClient,
    preferences: UnknownRecord,
    marks: ReadonlyMap<string, number>,
  ): Promise<Uploaded> {
    const own = identity;
    try {
      const signal = AbortSignal.timeout(REQUEST_MS);
      await client.send(PREFS_PATH, { method: "PATCH", json: () => ({ preferences }), signal });
    } catch (error) {
      return { ...failureOf(error), sent: [] };
    }
    const sent = Object.keys(preferences);
    if (own !== identity) return { ok: true, sent };
    uploadsLanded += 1;
    const settled = sent.filter((key) => pending.get(key) === marks.get(key));
    for (const key of settled) pending.delete(key);
    attempt(() => baseline.agree(settled.map((key) => [key, preferences[key]])));
    return { ok: true, sent };
  }

  // ---- down ---------------------------------------------------------------------------------------------------------

  async function pull(): Promise<Pulled> {
    const client = signedIn() ? deps.client() : null;
    if (!client) return failure(401, "signed_out");
    const own = identity;
    const landedBefore = uploadsLanded;
    let answer: unknown;
    try {
      answer = await client.get(PREFS_PATH, { signal: AbortSignal.timeout(REQUEST_MS) });
    } catch (error) {
      if (own === identity) readAgainLater();
      return failureOf(error);
    }
    if (own !== identity) return failure(401, "signed_out");
    // An upload completed meanwhile, so this response is stale and would undo it.
    if (landedBefore !== uploadsLanded) return pull();
    const settings = read();
    const compared = settings && compare(preferencesIn(answer), settings);
    if (!compared) {
      readAgainLater();
      return failure(0, "settings_unreadable");
    }
    const { adopt, agreed, kept } = compared;
    const { clean } = validateSettingsPatch(adopt, CLOUD_PREF_KEYS);
    const adopted = Object.keys(clean);
    if (adopted.length > 0) {
      try {
        await deps.adopt(clean);
      } catch {
        readAgainLater(); // Nothing is uploaded until this account's first read has succeeded.
        return failure(0, "adopt_failed");
      }
      if (own !== identity) return failure(401, "signed_out");
      const now = projectCloudPrefs(read(), adopted);
      for (const key of adopted) {
        pending.delete(key);
        agreed.set(key, now[key]);
      }
    }
    stopRetry?.();
    stopRetry = null;
    failedReads = 0;
    attempt(() => deps.markSynced());
    attempt(() => baseline.agree(agreed));
    if (pending.size > 0) uploadSoon();
    return { ok: true, adopted, ...(kept.length > 0 && { kept }) };
  }

  /**
   * Decides per key whether the local or the remote value wins. Local winners become pending. Returns null while the
   * baseline is unreadable, because a local change would then look like an old value.
   */
  function compare(theirs: UnknownRecord, settings: object) {
    const isFirstRead = attempt(deps.wasSynced) !== true;
    const adopt = projectCloudPrefs(theirs);
    const local = projectCloudPrefs(settings);
    const agreed = new Map<string, unknown>();
    for (const key of Object.keys(adopt)) {
      if (JSON.stringify(adopt[key]) !== JSON.stringify(local[key])) continue;
      agreed.set(key, local[key]);
      delete adopt[key];
    }
    keepUnsendable(adopt, { ...settings });
    const kept: string[] = [];
    for (const key of CLOUD_PREF_KEYS) {
      const yields = isFirstRead && deps.accountScoped(key); // the profile here may still be empty
      if (yields || agreed.has(key) || !Object.hasOwn(local, key)) continue;
      const state = attempt(() => baseline.state(key, local[key]));
      if (state === "unreadable") return null;
      if (!pending.has(key) && state !== "picked" && state !== "changed") continue;
      delete adopt[key];
      if (!pending.has(key)) mark(key);
      kept.push(key);
    }
    return { adopt, agreed, kept };
  }

  function readAgainLater(): void {
    if (stopRetry) return;
    const waitMs = PULL_RETRY_MS[Math.min(failedReads, PULL_RETRY_MS.length - 1)] ?? 0;
    failedReads += 1;
    stopRetry = clock.after(waitMs, () => {
      stopRetry = null;
      if (signedIn()) void pull();
    });
  }

  // ---- the end of a session -----------------------------------------------------------------------------------------

  async function settle({ timeoutMs = SIGN_OUT_MS } = {}): Promise<Uploaded> {
    if (pending.size === 0 || !signedIn() || attempt(deps.wasSynced) !== true) {
      return { ok: true, sent: [] };
    }
    return (await withTimeout(clock, timeoutMs, flush())) ?? notSent(0, "timeout");
  }

  function reset(): void {
    identity += 1;
    stopDebounce?.();
    stopRetry?.();
    stopDebounce = null;
    stopRetry = null;
    patching = null;
    failedReads = 0;
    pending.clear();
  }

  return {
    noteChange,
    flush,
    pull,
    settle,
    async signOut(options) {
      const settled = await settle(options);
      reset();
      return settled;
    },
    reset,
    pending: () => [...pending.keys()],
  };
}

function preferencesIn(answer: unknown): UnknownRecord {
  if (!isRecord(answer)) return {};
  const { preferences } = answer;
  if (preferences === undefined) return answer;
  return isRecord(preferences) ? preferences : {};
}

function failure(status: number, error: string): SyncFailure {
  return { ok: false, status, error };
}

function notSent(status: number, error: string): Uploaded {
  return { ...failure(status, error), sent: [] };
}

function failureOf(error: unknown): SyncFailure {
  return error instanceof GatewayError ? failure(error.status, error.code) : failure(0, "failed");
}

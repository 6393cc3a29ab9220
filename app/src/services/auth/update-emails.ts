/**
 * NAME     update-emails: delivers the sign-up opt-out from update e-mails
 * PURPOSE  An opt-out reaches the gateway even after a failure, and never for another account.
 * SCOPE    createUpdateEmails (created once by the composition root) and markFile, which stores pending opt-outs.
 * NOTES    Only "off" is ever sent, so an account that opted out stays opted out.
 */
import { rmSync } from "node:fs";
import type { UpdateEmailsAnswer } from "#bridge/types/account.ts";
import { sleep } from "#main/shared/async.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import { parseRecord } from "#main/shared/values.ts";
import { readTextIfExists, writeFileAtomicSync } from "#main/shared/files.ts";

const log = createLog("auth");

/** Delays before the second and third try. */
const WAITS_MS: readonly number[] = [2_000, 5_000];
/** Most accounts with a pending opt-out. */
const MAX_PENDING = 8;

export interface UpdateEmailsMark {
  list(): string[];
  add(key: string): void;
  remove(key: string): void;
}

export interface UpdateEmailsDeps {
  /** Sets the account's switch at the gateway. */
  send: (on: boolean) => Promise<{ ok: boolean }>;
  /** The current account's folder key; null when the signed-in account has none on this computer. */
  accountKey: () => string | null;
  mark: UpdateEmailsMark;
  signedIn: () => boolean;
  clock: Pick<Clock, "after">;
}

export interface UpdateEmails {
  choose(on: boolean): Promise<UpdateEmailsAnswer>;
  /** Sends the current account's pending opt-out. Call at start and on every account change. */
  resume(): Promise<{ ok: boolean; sent: boolean }>;
}

export function createUpdateEmails(deps: UpdateEmailsDeps): UpdateEmails {
  const { send, mark, clock } = deps;
  /** One run for each account key. */
  const runs = new Map<string, Promise<boolean>>();

  const currentKey = () => attempt(deps.accountKey) || null;

  function tryMark(key: string): boolean {
    const isMarked = attempt(() => {
      mark.add(key);
      return true;
    });
    return isMarked === true;
  }

  async function turnOff(): Promise<boolean> {
    try {
      return (await send(false)).ok === true;
    } catch {
      return false;
    }
  }

  async function tryInTurn(key: string): Promise<boolean> {
    for (const wait of [0, ...WAITS_MS]) {
      if (wait > 0) await sleep(clock, wait);
      if (currentKey() !== key) return false; // the mark stays for its own account
      if (await turnOff()) return true;
    }
    return false;
  }

  async function deliver(key: string): Promise<boolean> {
    const isDelivered = await tryInTurn(key);
    if (isDelivered) attempt(() => mark.remove(key));
    log.debug(
      isDelivered
        ? "update emails: off at the gateway"
        : "update emails: off kept for the next start",
    );
    return isDelivered;
  }

  function deliverOnce(key: string): Promise<boolean> {
    const running = runs.get(key);
    if (running) return running;
    const run = deliver(key).finally(() => runs.delete(key));
    runs.set(key, run);
    return run;
  }

  return {
    async choose(on) {
      const key = currentKey();
      if (!key) {
        if (!deps.signedIn()) return { ok: false, sent: false, error: "signed_out" };
        if (on) return { ok: true, sent: false };
        // Try once only: without a folder key, a stored mark could later be sent as another account.
        return (await turnOff())
          ? { ok: true, sent: true }
          : { ok: false, sent: false, error: "no-folder" };
      }
      if (on) {
        attempt(() => mark.remove(key));
        return { ok: true, sent: false };
      }
      const isMarked = tryMark(key);
      if (await deliverOnce(key)) return { ok: true, sent: true };
      if (!isMarked) tryMark(key);
      return { ok: false, sent: false, pending: true };
    },
    async resume() {
      const key = currentKey();
      if (!key || !attempt(() => mark.list())?.includes(key)) return { ok: true, sent: false };
      const sent = await deliverOnce(key);
      return { ok: sent, sent };
    },
  };
}

/** A small file that lists folder keys, the most recent last. Every method throws while it is unreadable. */
export function markFile(file: string): UpdateEmailsMark {
  function list(): string[] {
    const pending = parseRecord(readTextIfExists(file) ?? "")?.["pending"];
    const keys = (Array.isArray(pending) ? pending : []).filter(
      (key): key is string => typeof key === "string" && key !== "",
    );
    return [...new Set(keys)].slice(-MAX_PENDING);
  }
  function write(keys: string[]): void {
    if (keys.length === 0) rmSync(file, { force: true });
    else writeFileAtomicSync(file, JSON.stringify({ pending: keys.slice(-MAX_PENDING) }));
  }
  return {
    list,
    add: (key) => write([...list().filter((it) => it !== key), key]),
    remove: (key) => write(list().filter((it) => it !== key)),
  };
}

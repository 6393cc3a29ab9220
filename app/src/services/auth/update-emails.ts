/**
 * NAME     update-emails: the sign-up choice about e-mails on updates
 * PURPOSE  a "no" reaches the gateway, also when it could not be reached then, and never for another account
 * SCOPE    createUpdateEmails, made once by the composition root; markFile, the choices still owed
 * NOTES    only "off" is ever sent: an account that turned its e-mails off stays off
 */
import { readFileSync, rmSync } from "node:fs";
import type { UpdateEmailsAnswer } from "#bridge/types/account.ts";
import { sleep } from "#main/shared/async.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import { parseRecord } from "#main/shared/values.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";

const log = createLog("auth");

/** Before the second and the third try. */
export const WAITS_MS: readonly number[] = [2_000, 5_000];
/** Accounts that wait at once. */
export const MAX_PENDING = 8;

export interface UpdateEmailsMark {
  list(): string[];
  add(key: string): void;
  remove(key: string): void;
}

export interface UpdateEmailsDeps {
  /** The account's own switch at the gateway. */
  send: (on: boolean) => Promise<{ ok: boolean }>;
  /** The current account's folder key; null when the signed-in account has none on this computer. */
  accountKey: () => string | null;
  mark: UpdateEmailsMark;
  signedIn: () => boolean;
  clock: Pick<Clock, "after">;
}

export interface UpdateEmails {
  choose(on: boolean): Promise<UpdateEmailsAnswer>;
  /** At start and at every change of account: sends what this account still owes. */
  resume(): Promise<{ ok: boolean; sent: boolean }>;
}

export function createUpdateEmails(deps: UpdateEmailsDeps): UpdateEmails {
  const { send, mark, clock } = deps;
  /** One run for each account key. */
  const runs = new Map<string, Promise<boolean>>();

  const currentKey = () => attempt(deps.accountKey) || null;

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
    log.info(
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
        // Now or never: a mark without a folder of its own could go out later as somebody else.
        return (await turnOff())
          ? { ok: true, sent: true }
          : { ok: false, sent: false, error: "no-folder" };
      }
      if (on) {
        attempt(() => mark.remove(key));
        return { ok: true, sent: false };
      }
      attempt(() => mark.add(key));
      return (await deliverOnce(key))
        ? { ok: true, sent: true }
        : { ok: false, sent: false, pending: true };
    },
    async resume() {
      const key = currentKey();
      if (!key || !mark.list().includes(key)) return { ok: true, sent: false };
      const sent = await deliverOnce(key);
      return { ok: sent, sent };
    },
  };
}

/** A small file that lists folder keys, the most recent last; unreadable is empty. */
export function markFile(file: string): UpdateEmailsMark {
  function list(): string[] {
    let pending: unknown;
    try {
      pending = parseRecord(readFileSync(file, "utf8"))?.["pending"];
    } catch {
      return [];
    }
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

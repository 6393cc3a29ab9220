/**
 * NAME     index: the Delete account flow, from confirmation to restart
 * PURPOSE  Deletes exactly the confirmed account at the gateway, even if the app quits midway.
 * SCOPE    createAccountDelete. The composition root supplies the cards, the account and the restart.
 * NOTES    Removes nothing locally except the request's mark.
 */
import type { AccountAnswer } from "#bridge/types/account.ts";
import type { Clock } from "#main/shared/clock.ts";
import { sleep, withTimeout } from "#main/shared/async.ts";
import { createLog } from "#main/shared/log.ts";
import { mayHaveArrived, type Verdict, verdict } from "./verdict.ts";
import { CARD_IDS, cardText, DELETING, RESULT_CARDS } from "./words.ts";

const log = createLog("account");

const MAX_TRIES = 3;
const RETRY_WAITS_MS = [2_000, 5_000];
/** Longest wait for the connectors to be marked disconnected. */
const DISCONNECT_MAX_MS = 5_000;
/** Longest wait for the tool servers before restarting. */
const REVOKE_MAX_MS = 15_000;
/** Long enough to read the last card before everything closes. */
const READ_MS = 4_000;

/** The account that was signed in at confirmation. It never refers to an account that signs in later. */
export interface DeletableAccount {
  /** The account's folder key. */
  readonly key: string;
  /** False after a sign-out or any new sign-in. Stays true if the gateway ended the session. */
  stands(): boolean;
  requestDeletion(): Promise<AccountAnswer>;
  /** Marks the connectors disconnected. Returns a function that asks their servers to revoke their tokens. */
  disconnect(): Promise<() => Promise<unknown>>;
  signOut(): Promise<unknown>;
}

export interface QuestionCard {
  text: string;
  actions: { id: string; label: string; tone?: "danger" }[];
}

export interface AccountDeleteDeps {
  clock: Pick<Clock, "after">;
  platform: "mac" | "windows";
  /** Returns the id of the chosen answer, or null. */
  ask(card: QuestionCard): Promise<string | null>;
  /** Replaces the previous card. */
  tell(text: string, kind: "progress" | "done" | "error"): void;
  mark: { write(key: string): void; clear(): void };
  restart(): void;
}

export interface AccountDelete {
  /** Runs the flow from the confirmation card for the account that `find` returns. Never rejects. */
  start(find: () => Promise<DeletableAccount | null>): Promise<void>;
  /** Resumes a deletion interrupted by a quit. The request may already have reached the gateway. */
  resume(account: DeletableAccount): Promise<void>;
  /** True while a confirmation or a request is pending. */
  busy(): boolean;
}

export function createAccountDelete(deps: AccountDeleteDeps): AccountDelete {
  const { clock, mark } = deps;
  let isBusy = false;

  const atMost = (ms: number, work: Promise<unknown>) => withTimeout(clock, ms, work.catch(report));

  async function alone(work: () => Promise<void>): Promise<void> {
    if (isBusy) return;
    isBusy = true;
    try {
      await work();
    } catch (error) {
      report(error);
    } finally {
      isBusy = false;
    }
  }

  async function request(account: DeletableAccount, before: { sent: boolean }): Promise<Verdict> {
    let { sent } = before;
    for (let tries = 1; ; tries += 1) {
      const answer = await account.requestDeletion();
      const stands = account.stands();
      const result = verdict(answer, sent && stands);
      if (result === "done") return result;
      if (!stands) return "failed"; // The current account did not confirm this deletion.
      if (result !== "retry" || tries === MAX_TRIES) return result;
      sent ||= mayHaveArrived(answer);
      await sleep(clock, RETRY_WAITS_MS[tries - 1] ?? 0);
      if (!account.stands()) return "failed";
    }
  }

  async function remove(account: DeletableAccount, before: { sent: boolean }): Promise<void> {
    deps.tell(DELETING, "progress");
    const result = await request(account, before);
    if (result === "done") return finish(account);
    // Cleared before the user reads that the account stands: only a new yes may begin again.
    mark.clear();
    deps.tell(RESULT_CARDS[result === "retry" ? "failed" : result], "error");
  }

  async function finish(account: DeletableAccount): Promise<void> {
    deps.tell(RESULT_CARDS.done, "done");
    const read = sleep(clock, READ_MS);
    let revoked: Promise<unknown> = Promise.resolve();
    const disconnected = account.disconnect().then((revoke) => {
      revoked = revoke();
    });
    await atMost(DISCONNECT_MAX_MS, disconnected);
    if (account.stands()) await account.signOut().catch(report);
    mark.clear();
    await atMost(REVOKE_MAX_MS, revoked);
    await read;
    deps.restart();
  }

  return {
    busy: () => isBusy,
    start: (find) =>
      alone(async () => {
        const account = await find();
        if (!account) return deps.tell(RESULT_CARDS.failed, "error");
        const answer = await deps.ask({
          text: cardText(deps.platform),
          actions: [
            { id: CARD_IDS.confirm, label: "Delete my account", tone: "danger" },
            { id: CARD_IDS.keep, label: "Keep my account" },
          ],
        });
        if (answer !== CARD_IDS.confirm || !account.stands()) return;
        mark.write(account.key);
        await remove(account, { sent: false });
      }),
    resume: (account) => alone(() => remove(account, { sent: true })),
  };
}

function report(error: unknown): void {
  log.error("a step of Delete account failed:", error);
}

/**
 * NAME     index: Delete account, from the question to the restart
 * PURPOSE  the account that its owner confirmed is deleted at the gateway, and no other, also when a quit comes between
 * SCOPE    createAccountDelete; the composition root brings the cards, the account and the restart
 * NOTES    nothing on this computer is removed but the mark of the request
 */
import type { AccountAnswer } from "#bridge/types/account.ts";
import type { Clock } from "#main/shared/clock.ts";
import { sleep, withTimeout } from "#main/shared/async.ts";
import { createLog } from "#main/shared/log.ts";
import { mayHaveArrived, type Verdict, verdict } from "./verdict.ts";
import { CARD_IDS, cardText, DELETING, RESULT_CARDS } from "./words.ts";

const log = createLog("account");

export const MAX_TRIES = 3;
const RETRY_WAITS_MS = [2_000, 5_000];
/** The last steps wait no longer for the connectors to be marked disconnected. */
const DISCONNECT_MAX_MS = 5_000;
/** The restart waits no longer for the tool servers. */
const REVOKE_MAX_MS = 15_000;
/** Long enough to read the last card before everything closes. */
const READ_MS = 4_000;

/** The account that is signed in as its owner confirms. Another that signs in later is not reached by it. */
export interface DeletableAccount {
  /** Names its folder. */
  readonly key: string;
  /** False once its owner signed out, or anybody signed in. A session that the gateway ended still counts. */
  stands(): boolean;
  requestDeletion(): Promise<AccountAnswer>;
  /** Answers how to ask the marked connectors' servers to revoke what they gave. */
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
  /** The tapped answer's id; null for none. */
  ask(card: QuestionCard): Promise<string | null>;
  /** In place of the one before. */
  tell(text: string, kind: "progress" | "done" | "error"): void;
  mark: { write(key: string): void; clear(): void };
  restart(): void;
}

export interface AccountDelete {
  /** From the question on; `find` answers who is asked. Ends when there is nothing more to do, and never fails. */
  start(find: () => Promise<DeletableAccount | null>): Promise<void>;
  /** What a quit cut short: the request may have reached the gateway. */
  resume(account: DeletableAccount): Promise<void>;
  /** A question or a request is out. */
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
      if (!stands) return "failed"; // whoever is signed in now has confirmed nothing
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

/**
 * NAME     left-question: gives back a typed question that a sign-out left unanswered
 * PURPOSE  Often it is a question that finds the session ended, and the user should not have to type it again.
 * SCOPE    keepLeftQuestion, for home/wire.ts and answer/wire.ts.
 * NOTES    In memory only, and only for the account that asked it.
 */
import { isAccountKey } from "#main/services/settings/namespaces.ts";
import type { Core } from "../core/contract.ts";

interface Deps<Question> extends Pick<Core, "onAccountMove"> {
  settings: Pick<Core["settings"], "currentAccountNamespace">;
  /** The question whose answer has not begun. "" or null if there is none. */
  unanswered: () => Question | null;
  /** Makes `unanswered` return none. The search for its answer may still run, and the next account must not get it. */
  forget: () => void;
  giveBack: (question: Question) => void;
}

export function keepLeftQuestion<Question extends string | object>(deps: Deps<Question>): void {
  const { settings, onAccountMove } = deps;
  let left: { account: string; question: Question | null } | null = null;

  onAccountMove("leaving", () => {
    const account = settings.currentAccountNamespace();
    if (isAccountKey(account)) left = { account, question: deps.unanswered() };
  });
  onAccountMove("forget", deps.forget);
  onAccountMove("enter", () => {
    const account = settings.currentAccountNamespace();
    if (!isAccountKey(account)) return;
    const question = left?.account === account && left.question;
    left = null;
    if (question) deps.giveBack(question);
  });
}

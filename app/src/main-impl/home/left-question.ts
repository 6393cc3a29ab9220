/**
 * NAME     left-question: gives back a typed question that a sign-out left unanswered
 * PURPOSE  Often it is a question that finds the session ended, and the user should not have to type it again.
 * SCOPE    keepLeftQuestion, for home/wire.ts and answer/wire.ts.
 * NOTES    In memory only, and only for the account that asked it.
 */
import { isAccountKey } from "#main/services/settings/namespaces.ts";
import type { Core } from "../core/contract.ts";

interface Deps extends Pick<Core, "onAccountMove"> {
  settings: Pick<Core["settings"], "currentAccountNamespace">;
  /** The question whose answer has not begun, or "". */
  unanswered: () => string;
  giveBack: (question: string) => void;
}

export function keepLeftQuestion(deps: Deps): void {
  const { settings, onAccountMove } = deps;
  let left = { account: "", question: "" };

  onAccountMove("leaving", () => {
    const account = settings.currentAccountNamespace();
    if (isAccountKey(account)) left = { account, question: deps.unanswered() };
  });
  onAccountMove("enter", () => {
    const account = settings.currentAccountNamespace();
    if (!isAccountKey(account)) return;
    const { question } = left;
    const isSame = account === left.account;
    left = { account: "", question: "" };
    if (isSame && question) deps.giveBack(question);
  });
}

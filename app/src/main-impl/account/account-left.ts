/**
 * NAME     account-left: tells features when the user's account is left
 * PURPOSE  Running work must not go on for the next person. The sign-in itself, after which the account's folder
 *          opens, ends none.
 * SCOPE    onAccountLeft, for every wire whose work runs on or shows the user's words
 */
import { LOCAL } from "#main/services/settings/namespaces.ts";
import type { Core } from "../core/contract.ts";

type Needs = Pick<Core, "onAccountMove"> & {
  settings: Pick<Core["settings"], "currentAccountNamespace">;
};

/** Calls `step` at every sign-out and change of account. */
export function onAccountLeft({ settings, onAccountMove }: Needs, step: () => unknown): void {
  let before = settings.currentAccountNamespace();
  onAccountMove("asks", () => {
    const now = settings.currentAccountNamespace();
    const hasSignedIn = isSignedOut(before) && !isSignedOut(now);
    before = now;
    return hasSignedIn ? undefined : step();
  });
}

/** Null until the first sign-in on this computer. */
const isSignedOut = (account: string | null): boolean => account === null || account === LOCAL;

/**
 * NAME     account: starts the Account and Usage pages
 * PURPOSE  A refused request anywhere in the window leads here to sign in. Changing account clears the
 *          previous conversation.
 * SCOPE    startAccount; actionFor, for code that shows a refusal
 */
import { UsageView } from "#page/lib/account/usage-view/index.ts";
import { byId, field } from "../elements.ts";
import { forgetConversation } from "../exchanges.ts";
import { pageState } from "../page-state.ts";
import { showSettingsPage } from "../settings-window/pages.ts";
import type { NoticeAction } from "../status.ts";
import { clearTalkPage } from "../talk-page.ts";
import { bindDeleteAccount } from "./delete-account.ts";
import { paintAccount, readStatus, refreshAccount } from "./page.ts";
import { bindSignIn, startSignIn } from "./sign-in.ts";
import { startUpdates, UPDATE } from "./updates.ts";

/** Typed, but not sent or added. What was typed before signing in stays. */
const DRAFTS = ["ask", "skill-text", "vocab-add-input", "snippet-trigger", "snippet-expansion"];
const SIGN_IN: NoticeAction = { label: "Sign in", run: signInOnAccountPage };

export function startAccount(): void {
  byId("page-usage").append(UsageView.createRoot(document));
  bindSignIn();
  bindDeleteAccount();
  startUpdates();
  byId("usage-sign-in").addEventListener("click", () => void signInOnAccountPage());
  for (const id of ["usage-retry", "usage-refresh"])
    byId(id).addEventListener("click", () => void refreshAccount());
  paintAccount();
  void readStatus(); // or the window would open with "Not signed in" for a moment
  window.ov.on("auth:changed", () => {
    forgetConversation();
    clearTalkPage();
    pageState.asked = null; // its answer won't start any more
    if (pageState.auth?.signedIn) for (const id of DRAFTS) field(id).value = "";
  });
}

export function actionFor(action: string | null | undefined): NoticeAction | undefined {
  if (action === "sign-in") return SIGN_IN;
  return action === "update" ? UPDATE : undefined;
}

export async function signInOnAccountPage(): Promise<void> {
  showSettingsPage("profile");
  await startSignIn();
}

/**
 * NAME     account: signing in and out, and the actions offered after a gateway refusal
 * PURPOSE  A refusal's notice carries its Sign in or Update button. Changing account clears the
 *          previous conversation.
 * SCOPE    startAccount, refreshAccount, signIn, signOut; actionFor, for code that shows a refusal
 */
import { createLog } from "#page/lib/common/log.ts";
import { paintFooter } from "./appearance.ts";
import { byId, field, rowOf } from "./elements.ts";
import { forgetConversation } from "./exchanges.ts";
import { pageState } from "./page-state.ts";
import { flushCommits } from "./saving/index.ts";
import { readSettingsAgain } from "./settings-pages/fill.ts";
import { clearNotice, type NoticeAction, paintNotice } from "./status.ts";
import { clearTalkPage } from "./talk-page.ts";

const log = createLog("account");

const WORDS = {
  signOutFailed: "Couldn’t sign you out. Try again.",
  signedOut: "Sign in to continue.",
  inBrowser: (code: string) => `Finish in your browser. Check that it shows ${code}.`,
  signedIn: (email: string | null) =>
    email ? `You’re signed in as ${email}.` : "You’re signed in.",
  signInFailed: "Couldn’t sign you in. Try again.",
  tooOld: "This version of Ottervale is too old to sign in. Update it to go on.",
  updateComing: "The update is on its way.",
  updateFailed: "Couldn’t get the update just now. Try again in a moment.",
  updateReady: "An update is ready. Restart to use it.",
};
/** Refusals that signing in again does not fix. */
const FINAL_REFUSALS: ReadonlyMap<string, string> = new Map([
  ["region_unavailable", "Ottervale isn’t available in your country yet."],
  ["account_suspended", "This account is suspended."],
  ["account_closed", "This account is being deleted."],
]);

/**
 * `signIn` and `update` are function declarations further down, so they are hoisted and can be
 * named here while the module is still loading.
 */
const SIGN_IN: NoticeAction = { label: "Sign in", run: signIn };
const UPDATE: NoticeAction = { label: "Update", run: update };

/** Incremented by every read of the account, so that only the latest answer is shown. */
let reading = 0;

/**
 * Paints first from what `pageState.auth` already holds, then subscribes. It doesn't read the
 * account itself: with `auth` still null the row says "Not signed in" until `refreshAccount` has
 * an answer.
 */
export function startAccount(): void {
  const { ov } = window;
  // One listener serves both labels, because it looks at `pageState.auth` when pressed. A null
  // `auth` counts as signed out and leads to `signIn`.
  byId("account-action").addEventListener(
    "click",
    () => void (pageState.auth?.signedIn ? signOut() : signIn()),
  );
  paintAccount();
  // Only drops the old conversation. The account row is repainted by `refreshAccount`, which
  // `signIn` and `signOut` call once they have their answer.
  ov.on("auth:changed", () => {
    forgetConversation();
    clearTalkPage();
  });
  // Arrives while `signIn` still awaits `authSignIn`. Cancel doesn't settle that wait itself:
  // `signIn` ends when its answer comes back as `sign_in_cancelled`.
  ov.on("auth:pending", ({ confirmCode }) =>
    showNotice(WORDS.inBrowser(confirmCode), "info", { label: "Cancel", run: cancelSignIn }),
  );
  ov.on("nativeBar:openSettings", ({ page }) => {
    if (page === "profile") void offerSignIn();
  });
  // An update error is shown only if the gateway requires the update; without `required` it passes
  // silently here.
  ov.on("update:state", ({ status, required }) => {
    if (status === "error" && required) showNotice(WORDS.updateFailed, "warning", UPDATE);
    if (status !== "ready") return;
    showNotice(WORDS.updateReady, "info", { label: "Restart now", run: update });
  });
}

/**
 * Null, undefined and unknown actions give undefined, so the notice has no button.
 */
export function actionFor(action: string | null | undefined): NoticeAction | undefined {
  if (action === "sign-in") return SIGN_IN;
  return action === "update" ? UPDATE : undefined;
}

/** Never rejects. After a failure the page keeps what it shows. */
export async function refreshAccount(): Promise<void> {
  // With two reads under way, numbered 1 and 2, `reading` is 2, so answer 1 is dropped even if it
  // comes last. It is also dropped if read 2 failed.
  const mine = ++reading;
  try {
    const auth = await window.ov.authStatus();
    if (mine !== reading) return;
    pageState.auth = auth;
    paintAccount();
  } catch (error) {
    log.warn("status failed:", error);
  }
}

function paintAccount(): void {
  const { signedIn = false, email } = pageState.auth ?? {};
  byId("account-state").textContent = signedIn ? "Signed in" : "Not signed in";
  byId("account-action").textContent = signedIn ? "Sign Out" : "Sign In…";
  byId("account-action").classList.toggle("is-primary", !signedIn);
  field("pf-email").value = signedIn ? (email ?? "") : "";
  // Hidden only when the account is known to be signed out. While `auth` is null the comparison
  // gives false, and the row stays, empty.
  rowOf("pf-email").hidden = pageState.auth?.signedIn === false;
  paintFooter();
}

function showNotice(message: string, kind?: string, action?: NoticeAction): void {
  paintNotice(message, { sticky: true, kind, action });
}

/**
 * Waiting edits are flushed before the account changes, while the one they belong to is still in
 * use.
 */
export async function signOut(): Promise<void> {
  await flushCommits();
  const { ok } = await window.ov.authSignOut();
  if (ok) clearNotice();
  else showNotice(WORDS.signOutFailed, "error");
  // Runs after a refusal too, so the page shows the account and settings as they now are, whatever
  // the answer was.
  await Promise.all([refreshAccount(), readSettingsAgain()]);
}

/**
 * Asks the main process afresh, since `pageState.auth` may still be null or out of date when the
 * native bar opens the page.
 */
async function offerSignIn(): Promise<void> {
  const { signedIn } = await window.ov.authStatus();
  if (!signedIn) showNotice(WORDS.signedOut, "warning", SIGN_IN);
}

export async function signIn(): Promise<void> {
  await flushCommits();
  const answer = await window.ov.authSignIn();
  if (answer.ok) {
    showNotice(WORDS.signedIn(answer.email));
    await Promise.all([refreshAccount(), readSettingsAgain()]);
    return;
  }
  const { error } = answer;
  if (error === "sign_in_cancelled") return; // cancelled by the user, or by a newer sign-in whose code is now showing
  if (error === "client_update_required") return showNotice(WORDS.tooOld, "error", UPDATE);
  // For example, `account_suspended` finds its own sentence and gets no button, while an unlisted
  // `sign_in_timeout` falls back to the general sentence with Sign in.
  const final = FINAL_REFUSALS.get(error);
  showNotice(final ?? WORDS.signInFailed, "error", final ? undefined : SIGN_IN);
}

function cancelSignIn(): Promise<void> {
  return window.ov.authCancelSignIn();
}

/**
 * Stands behind both Update and Restart now: the main process picks the step. Only "download" and
 * "wait" are announced; other successful steps add no notice. A failure keeps the Update button
 * for another try.
 */
async function update(): Promise<void> {
  const { ok, step, line } = await window.ov.updateRunRequired();
  if (!ok) return showNotice(line ?? WORDS.updateFailed, "warning", UPDATE);
  if (step === "download" || step === "wait") showNotice(WORDS.updateComing);
}

/**
 * NAME     sign-in: signs in by browser or emailed code, and signs out
 * PURPOSE  Edits are saved first, because they belong to the account that is being left.
 * SCOPE    bindSignIn, startSignIn, signOutAccount, SIGN_IN_NOTICE
 */
import { createEmailSignIn, FORM_CLASSES } from "#page/lib/account/email-sign-in.ts";
import { createLog } from "#page/lib/common/log.ts";
import { onSinglePress } from "#page/lib/dom/single-press.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { byId } from "../elements.ts";
import { STOP_NOTES_NOTICE } from "../listening/index.ts";
import { flushCommits, hasUnsaved } from "../saving/index.ts";
import { readSettingsAgain } from "../settings-pages/fill.ts";
import { clearNotice, showStatus } from "../status.ts";
import { accountView, paintAccount, refreshAccount } from "./page.ts";
import { UPDATE, update } from "./updates.ts";

const log = createLog("account");

/** The notice of a request that was refused because nobody is signed in. */
export const SIGN_IN_NOTICE = "sign-in";
const NOTES_RUNNING = "Stop taking notes before you sign out.";
const UNSAVED = "Your latest notes or changes couldn’t be saved, and would be lost.";
const UNSAVED_NOTICE = "unsaved";
const SIGN_OUT_FAILED = "Couldn’t sign you out. Try again.";

type EmailForm = ReturnType<typeof createEmailSignIn>;

let refusal: ReturnType<typeof SettingsNav.signInLine> | null = null;
const emailForms = new Set<EmailForm>();

export function bindSignIn(): void {
  refusal = SettingsNav.signInLine(byId("managed-signed-out-line"));
  // Cancel takes the place of the button that begins a sign-in, and would get the rest of a double-click.
  onSinglePress(byId("managed-sign-in"), () => void startSignIn());
  onSinglePress(byId("managed-cancel"), () => void cancelSignIn());
  byId("managed-sign-out").addEventListener("click", () => void signOutAccount());
  mountEmailSignIn("managed-email-form", "account");
  mountEmailSignIn("usage-email-form", "usage");
  window.ov.on("auth:pending", ({ confirmCode }) => {
    byId("auth-code").textContent = confirmCode;
  });
}

/** The refusal of a browser sign-in stays until the next one, or until the user leaves the page. */
export function clearRefusal(): void {
  refusal?.clear();
}

/**
 * Cancels the sign-in that is waiting, if there is one. Show the Account page first: it has the code to compare, and
 * Cancel.
 */
export async function startSignIn(): Promise<void> {
  if (accountView.signingIn) return cancelSignIn();
  clearRefusal();
  paintSignInPending(true);
  await flushCommits();
  const answer = await window.ov.authSignIn().catch((error: unknown) => {
    log.warn("sign-in failed:", error);
    return { ok: false, error: "sign_in_failed" } as const;
  });
  paintSignInPending(false);
  if (answer.ok) return followSignIn();
  if (answer.error === "client_update_required")
    showStatus(SettingsNav.signInErrorText(answer.error), { kind: "warning", action: UPDATE });
  else refusal?.show(answer.error); // a cancelled sign-in has no text
}

/** The waiting sign-in is then answered as cancelled. */
function cancelSignIn(): Promise<void> {
  return window.ov
    .authCancelSignIn()
    .catch((error: unknown) => log.warn("the sign-in was not cancelled:", error));
}

function paintSignInPending(pending: boolean): void {
  accountView.signingIn = pending;
  byId("auth-code").textContent = "";
  paintAccount();
  if (pending) byId("managed-cancel").focus();
}

export async function signOutAccount(): Promise<void> {
  // A recording that has just ended belongs to this account, to its last word.
  const haveArrived = await window.ov.lastWords().catch((error: unknown) => {
    log.warn("the last words were not awaited:", error);
    return true;
  });
  await flushCommits();
  if (haveArrived && !hasUnsaved()) return leaveAccount();
  const action = { label: "Sign Out", run: leaveAccount };
  showStatus(UNSAVED, { kind: "warning", action, key: UNSAVED_NOTICE });
}

async function leaveAccount(): Promise<void> {
  const answer = await window.ov.authSignOut().catch((error: unknown) => {
    log.warn("sign-out failed:", error);
    return { ok: false, error: "failed" } as const;
  });
  if (!answer.ok) {
    const isRecording = answer.error === "notes_running";
    showStatus(isRecording ? NOTES_RUNNING : SIGN_OUT_FAILED, {
      sticky: true,
      kind: "warning",
      ...(isRecording && { key: STOP_NOTES_NOTICE }),
    });
    return refreshAccount();
  }
  clearNotice(UNSAVED_NOTICE);
  await readAccountAgain();
}

function mountEmailSignIn(hostId: string, idPrefix: string): void {
  const { ov } = window;
  const form: EmailForm = createEmailSignIn({
    doc: document,
    idPrefix,
    classes: { ...FORM_CLASSES, primary: FORM_CLASSES.secondary }, // "Continue with Google" is the primary one
    hiddenEmailLabel: true,
    api: {
      start: (address) => ov.authEmailStart(address),
      verify: (address, code) => flushCommits().then(() => ov.authEmailVerify(address, code)),
    },
    errorText: SettingsNav.signInErrorText,
    fallback: (code) => code === "client_update_required",
    fallbackLabel: SettingsNav.signInFallbackLabel,
    onFallback: () => void update(),
    onSignedIn: () => followSignIn(form),
  });
  emailForms.add(form);
  byId(hostId).append(form.el);
}

/** `used` goes back to its first step by itself, once the page shows the account. */
function followSignIn(used?: EmailForm): Promise<void> {
  // The other ways in would show their refusal, or the address that a code went to, after the next sign-out.
  clearRefusal();
  clearNotice(SIGN_IN_NOTICE);
  for (const form of emailForms) if (form !== used) form.reset();
  return readAccountAgain();
}

/** The account's own preferences have been loaded by the time a sign-in is answered. */
async function readAccountAgain(): Promise<void> {
  await Promise.all([refreshAccount(), readSettingsAgain()]);
}

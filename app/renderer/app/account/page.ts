/**
 * NAME     page: reads who is signed in, and paints the Account and Usage pages
 * PURPOSE  Every place that shows the account follows the latest answer about it.
 * SCOPE    refreshAccount, readStatus, paintAccount, and accountView, the state that sign-in.ts changes
 */
import type { AccountAnswer } from "#bridge/types/account.ts";
import { UsageView } from "#page/lib/account/usage-view/index.ts";
import { createLog } from "#page/lib/common/log.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { paintFooter } from "../appearance.ts";
import { byId, field, rowOf } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { readGate } from "../settings-pages/video.ts";
import { showStatus } from "../status.ts";

const log = createLog("account");

export const accountView = {
  /** A browser sign-in is waiting for the user. */
  signingIn: false,
  /** The Usage page was opened since its figures last played in. */
  revealUsage: false,
  /** Null while signed out and until the first answer. */
  usage: null as AccountAnswer | null,
};

/** Incremented by every read, so that only the latest answer is shown. */
let reading = 0;

/** Never rejects. A status that cannot be read keeps what the page shows. */
export async function refreshAccount(): Promise<void> {
  const mine = await readStatus();
  if (mine === null || !pageState.auth?.signedIn) return;
  const usage = await readUsage();
  if (mine !== reading) return;
  accountView.usage = usage;
  renderUsagePage();
  // The same answer can change what is offered.
  void readGate();
  if (!pageState.auth.canDelete) await readStatus();
}

/** Reads who is signed in. Returns this read's number; null if it failed or a later one has begun. */
export async function readStatus(): Promise<number | null> {
  const mine = ++reading;
  try {
    const auth = await window.ov.authStatus();
    if (mine !== reading) return null;
    if (SettingsNav.identityChanged(SettingsNav.identityOf(pageState.auth), auth))
      accountView.usage = null;
    pageState.auth = auth;
    paintAccount();
    return mine;
  } catch (error) {
    log.warn("status failed:", error);
    return null;
  }
}

async function readUsage(): Promise<AccountAnswer> {
  try {
    return await window.ov.authUsage();
  } catch (error) {
    log.warn("usage failed:", error);
    return { ok: false, error: "failed" };
  }
}

export function paintAccount(): void {
  const { signedIn = false, email, canDelete } = pageState.auth ?? {};
  const { signingIn } = accountView;
  const focused = document.activeElement;
  byId("acct-lede").hidden = signedIn || signingIn;
  byId("managed-signed-out").hidden = signedIn || signingIn;
  byId("managed-email-row").hidden = signedIn || signingIn;
  byId("managed-pending").hidden = !signingIn;
  byId("managed-signed-in").hidden = !signedIn;
  byId("managed-delete-row").hidden = !signedIn || canDelete !== true;
  byId("managed-email").textContent = email || "Signed in";
  paintProfileEmail();
  paintVoiceSignIn(signedIn);
  paintAccountOrder();
  keepFocus(focused);
  paintFooter();
  renderUsagePage();
}

function paintProfileEmail(): void {
  const { signedIn, email = "" } = pageState.auth ?? {};
  field("pf-email").value = signedIn ? (email ?? "") : "";
  rowOf("pf-email").hidden = signedIn === false; // shown until the first answer
}

/**
 * Moves the section in the document itself, so that the Tab key follows what is seen. The page then begins at its top,
 * or a scrolled one would cut its new first card.
 */
function paintAccountOrder(): void {
  const [section, profile] = [byId("acct-row"), byId("profile-row")];
  const leads = SettingsNav.accountOrder(pageState.auth)[0] === "account";
  if (leads === (section.nextElementSibling === profile)) return;
  if (leads) profile.before(section);
  else profile.after(section);
  if (!byId("page-profile").hidden) byId("set-body").scrollTop = 0;
}

/**
 * A button that disappears with its row hands the focus to the section's next one. After a sign-in that is Sign Out, and
 * the Return that ends a typed code would press it, so the row itself takes the focus.
 */
function keepFocus(focused: Element | null): void {
  const section = byId("acct-row");
  if (!(focused instanceof HTMLElement) || !section.contains(focused)) return;
  const isHidden = (element: Element) => element.closest("[hidden]") !== null;
  if (!isHidden(focused)) return focused.focus();
  const next = [...section.querySelectorAll("button")].find((button) => !isHidden(button));
  (next?.id === "managed-sign-out" ? byId("managed-signed-in") : next)?.focus();
}

function paintVoiceSignIn(signedIn: boolean): void {
  byId("voice-signin-note").hidden = signedIn;
  const voice = byId("tts-provider").querySelector('option[value="managed"]');
  if (voice) voice.textContent = signedIn ? "Ottervale voice" : "Ottervale voice (sign-in)";
}

function renderUsagePage(): void {
  const { auth } = pageState;
  const { usage, revealUsage } = accountView;
  const result = auth?.signedIn === false ? { signedOut: true } : usage;
  const reveal = revealUsage && usage?.ok === true;
  try {
    UsageView.render(byId("usage-root"), result, document, { reveal });
    if (reveal) accountView.revealUsage = false;
  } catch (error) {
    log.error("usage was not shown:", error);
    const reason = error instanceof Error ? error.message : "unknown error";
    showStatus(`Couldn’t show your usage (${reason}).`);
  }
}

/**
 * NAME     notch-consent: asks for the user's approval of a plan on Moxel's card
 * PURPOSE  The main process writes the card and records the answer. Here it only starts what was approved.
 * SCOPE    agentNotchConsent, agentNotchConsentInTurn, agentNotchConsentClear; startNotchConsent
 */
import type { StatedStep } from "#page/lib/common/step-words.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import { sleep } from "#page/lib/dom/sleep.ts";

export interface NotchPlan {
  kind: "review" | "restaged" | "lane" | "countdown";
  task: string;
  steps: readonly StatedStep[];
  /** Only a countdown has them. */
  seconds?: number;
  /** The card takes no other question's place. An edit's steps always wait. */
  waits?: true;
}

export interface NotchConsent {
  plan: NotchPlan;
  actions: readonly { id: "agent-approve" | "agent-now" | "agent-cancel"; label: string }[];
  onApprove: () => unknown;
  onCancel?: () => unknown;
  /** The card was taken down without an answer. */
  onDismiss?: () => unknown;
  /** Another question took the card's place. */
  onCovered?: () => unknown;
}

/** The main process counts from the moment at which the card is visible, a little after it was sent. */
const PAINT_MS = 1_000;
/** Another card can be in the way. */
const SHOW_AGAIN_MS = 5000;
/** Ten minutes. For the steps of an edit, the main process waits no longer for an answer. */
const MAX_TRIES = 120;

let pending: NotchConsent | null = null;

export function startNotchConsent(): void {
  window.ov.on("agent:card-action", ({ id }) => {
    const consent = pending;
    pending = null;
    if (id === "agent-approve" || id === "agent-now") attempt(() => consent?.onApprove());
    if (id === "agent-cancel") attempt(() => consent?.onCancel?.());
    if (id === "agent-covered") attempt(() => consent?.onCovered?.());
  });
}

/** Replaces an earlier question. Resolves false if the card was not shown. */
export async function agentNotchConsent(consent: NotchConsent): Promise<boolean> {
  agentNotchConsentClear();
  pending = consent;
  const { plan, actions } = consent;
  const shown = await window.ov.agentNotchCard({ plan, actions }).catch(() => null);
  if (!shown?.ok) {
    if (pending === consent) pending = null;
    return false;
  }
  const { seconds } = plan;
  if (shown.countdown && seconds) {
    window.setTimeout(() => void approveByCountdown(consent), seconds * 1000 + PAINT_MS);
  }
  return true;
}

/**
 * Shows the card of a plan that waits once no other question is on screen. Gives up when `isWanted` returns false.
 * Resolves false if it took too long. `onWait`: called once if the card has to wait.
 */
export async function agentNotchConsentInTurn(
  consent: NotchConsent,
  isWanted: () => boolean,
  onWait: () => void = () => {},
): Promise<boolean> {
  for (let tries = 0; tries < MAX_TRIES; tries += 1) {
    // A plan that the user is reading keeps the card.
    const isShown = !isAskingConsent() && (await agentNotchConsent(consent));
    if (isShown || !isWanted()) return true;
    if (tries === 0) onWait();
    await sleep(SHOW_AGAIN_MS);
    if (!isWanted()) return true;
  }
  return false;
}

export const isAskingConsent = (): boolean => pending !== null;

/** Takes the card down, or only the card of `own`. Its question stays unanswered. */
export function agentNotchConsentClear(own?: NotchConsent): void {
  const consent = pending;
  if (!consent || (own && own !== consent)) return;
  pending = null;
  void takeCardDown();
  attempt(() => consent.onDismiss?.());
}

async function approveByCountdown(consent: NotchConsent): Promise<void> {
  if (pending !== consent) return;
  await takeCardDown();
  if (pending !== consent) return; // a last press on Cancel
  pending = null;
  attempt(consent.onApprove);
}

const takeCardDown = () => window.ov.agentNotchCardClear().catch(() => {});

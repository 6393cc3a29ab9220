/**
 * NAME     refusal-action: picks the button on a gateway refusal's card
 * PURPOSE  The remedy is one tap away, and the card's text does not repeat it.
 * SCOPE    refusalAction, TYPE_KEPT_SPEECH, isRefusalButton, refusalCardText
 */
import { isRecord, toText } from "#main/shared/values.ts";

export interface RefusalButton {
  id: string;
  label: string;
  /** A page of Settings, or the update step. */
  target: "account" | "update";
}

const BUTTONS: ReadonlyMap<unknown, RefusalButton> = new Map([
  ["sign-in", { id: "refusal-sign-in", label: "Sign in", target: "account" }],
  ["update", { id: "refusal-update", label: "Update", target: "update" }],
]);
/** On the card for a dictation that the gateway could not take. */
export const TYPE_KEPT_SPEECH = { id: "refusal-type-kept", label: "Type them now" };
const SENT_TO_SETTINGS = /([.!?])\s+See Settings\b[^.!?]*[.!?]?\s*$/;

/** Returns null for a refusal that has no action. */
export function refusalAction(payload: unknown): RefusalButton | null {
  const button = isRecord(payload) ? BUTTONS.get(payload["action"]) : undefined;
  return button ? { ...button } : null;
}

/** True if the card with this button may be replaced by the outcome of a later request. */
export function isRefusalButton(id: string): boolean {
  return [...BUTTONS.values(), TYPE_KEPT_SPEECH].some((button) => button.id === id);
}

/** The shortened text shown beside the button. Other surfaces show the full message. */
export function refusalCardText(message: unknown): string {
  const whole = toText(message);
  return whole.replace(SENT_TO_SETTINGS, "$1").trim() || whole;
}

/**
 * NAME     refusal-action: the one button on the card of a gateway refusal
 * PURPOSE  what the user can do about it is one tap away, and the words don't send them there as well
 * SCOPE    refusalAction, isRefusalButton, refusalCardText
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
const SENT_TO_SETTINGS = /([.!?])\s+See Settings\b[^.!?]*[.!?]?\s*$/;

/** Null for a refusal that only words can answer. */
export function refusalAction(payload: unknown): RefusalButton | null {
  const button = isRecord(payload) ? BUTTONS.get(payload["action"]) : undefined;
  return button ? { ...button } : null;
}

export function isRefusalButton(id: string): boolean {
  return [...BUTTONS.values()].some((button) => button.id === id);
}

/** What stands beside that button; everywhere else the whole sentence is said. */
export function refusalCardText(message: unknown): string {
  const whole = toText(message);
  return whole.replace(SENT_TO_SETTINGS, "$1").trim() || whole;
}

/**
 * NAME     offer: whether this build offers Delete account
 * PURPOSE  people see the row only where a deletion really happens at once
 * SCOPE    deleteOffered, createCloseGate; the composition root hands the gate every usage answer it reads
 */
import type { AccountAnswer } from "#bridge/types/account.ts";
import type { GatewayChannel } from "#main/services/gateway/config.ts";
import { isRecord } from "#main/shared/values.ts";

/** A production build may offer it, given the gateway's word. */
export const RELEASED = true;

export function deleteOffered(build: {
  packaged: boolean;
  channel: GatewayChannel;
  released?: boolean;
  /** The gateway has said that it closes a deleted account at once. */
  closes?: boolean;
}): boolean {
  const { packaged, channel, released = RELEASED, closes = false } = build;
  return !packaged || channel === "staging" || (released && closes);
}

export interface CloseGate {
  hear(usage: AccountAnswer): boolean;
  yes(): boolean;
}

/** One yes holds for the run: it is one switch for every account. */
export function createCloseGate(): CloseGate {
  let closes = false;
  return {
    hear: (usage) => (closes ||= closesAtOnce(usage)),
    yes: () => closes,
  };
}

export function closesAtOnce(usage: AccountAnswer): boolean {
  const features = usage.ok ? usage["features"] : null;
  return isRecord(features) && features["account_close"] === true;
}

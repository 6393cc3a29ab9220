/**
 * NAME     offer: decides whether this build offers Delete account
 * PURPOSE  The row is shown only when the gateway deletes accounts immediately.
 * SCOPE    deleteOffered, createCloseGate. The composition root passes every usage response to the gate.
 */
import type { AccountAnswer } from "#bridge/types/account.ts";
import type { GatewayChannel } from "#main/services/gateway/config.ts";
import { isRecord } from "#main/shared/values.ts";

/** Lets a production build offer it, if the gateway supports it. */
const RELEASED = true;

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

/** Stays open for the rest of the process once seen, because the gateway's switch applies to all accounts. */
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

/**
 * NAME     availability: whether the signed-in account is offered the Edit Studio
 * PURPOSE  Only the gateway's clear no withdraws it. A failed read, or an answer without a word about it, does not.
 * NOTES    Independent of the user's own switch, which must stay reachable after it was turned off.
 */
import type { AccountAnswer } from "#bridge/types/account.ts";
import { isRecord } from "#main/shared/values.ts";

export interface StudioAvailability {
  /** Takes every usage answer. */
  hear: (usage: AccountAnswer) => void;
  /** Another account has signed in. */
  reset: () => void;
  isOffered: () => boolean;
}

export function createStudioAvailability(): StudioAvailability {
  let isOffered = true;
  return {
    hear(usage) {
      if (!usage.ok) return;
      const features = usage["features"];
      isOffered = !(isRecord(features) && features["edit_studio"] === false);
    },
    reset: () => void (isOffered = true),
    isOffered: () => isOffered,
  };
}

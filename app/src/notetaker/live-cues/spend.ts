/**
 * NAME     spend: estimates what a recording's model calls have cost
 * PURPOSE  A faulty voice detector must not run up a bill.
 * SCOPE    createSpend and CUE_SESSION_SPEND_CAP_USD. Only providers that bill for each use count.
 * NOTES    Replies report tokens, not dollars, and the gateway does not name its model. So every token is priced at
 *          the rates of the largest model that these calls use.
 */
import type { ProviderHandle, UsageReport } from "#main/providers/types.ts";

export const CUE_SESSION_SPEND_CAP_USD = 5;

const USD_PER_TOKEN = { input: 3e-6, output: 15e-6, cacheRead: 0.3e-6, cacheWrite: 3.75e-6 };

export interface Spend {
  readonly usd: number;
  /** The latest provider bills for each use. */
  readonly isMetered: boolean;
  /** Returns the listener for one call's usage. */
  readonly noteCueSpend: (
    provider: Pick<ProviderHandle, "keyless">,
  ) => (report: UsageReport) => void;
}

export function createSpend(): Spend {
  let [usd, isMetered] = [0, false];
  return {
    get usd() {
      return usd;
    },
    get isMetered() {
      return isMetered;
    },
    noteCueSpend(provider) {
      isMetered = !provider.keyless;
      return (report) => {
        if (isMetered) usd += costOf(report);
      };
    },
  };
}

function costOf(report: UsageReport): number {
  if ("searches" in report) return 0;
  const { inputTokens = 0, outputTokens = 0, cacheReadTokens = 0, cacheWriteTokens = 0 } = report;
  return (
    inputTokens * USD_PER_TOKEN.input +
    outputTokens * USD_PER_TOKEN.output +
    cacheReadTokens * USD_PER_TOKEN.cacheRead +
    cacheWriteTokens * USD_PER_TOKEN.cacheWrite
  );
}

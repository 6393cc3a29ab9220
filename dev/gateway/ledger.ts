/**
 * NAME     ledger: each account's usage this month
 * PURPOSE  Work is charged once, however often its request is retried, and is reserved while it runs.
 * SCOPE    createLedger. Chat, speech and grants charge it; the usage route reads it.
 * NOTES    Amounts are micro-dollars, shown as whole credits. The ledger is not persisted.
 */
import { CREDIT_MICRO, type UsageArea, type UsageReply } from "#main/services/gateway/wire.ts";
import type { Clock } from "#main/shared/clock.ts";
import { Refused } from "./refusals.ts";

const AREAS = ["talk", "agent", "dictation", "meetings", "video"] as const satisfies UsageArea[];
const MONTH_LIMIT = 2000;
const DAY_LIMIT = 400;

export interface Charge {
  /** The idempotency key: a second charge with the same key is a retry. */
  key: string;
  account: string;
  area: UsageArea;
  micro: number;
}

export type Ledger = ReturnType<typeof createLedger>;

export function createLedger(clock: Clock) {
  const charges = new Map<string, Charge & { at: number }>();
  const holds = new Map<string, Charge>();
  const limits = new Map<string, number>();

  const sum = (entries: Iterable<Charge>, account: string, area?: UsageArea): number => {
    let micro = 0;
    for (const entry of entries) {
      if (entry.account === account && (!area || entry.area === area)) micro += entry.micro;
    }
    return micro;
  };
  const limitOf = (account: string): number => limits.get(account) ?? MONTH_LIMIT;
  const thisMonth = (): (Charge & { at: number })[] => {
    const start = monthStart(clock.now(), 0);
    return [...charges.values()].filter((it) => it.at >= start);
  };
  const today = (): (Charge & { at: number })[] => {
    const start = dayStart(clock.now(), 0);
    return [...charges.values()].filter((it) => it.at >= start);
  };

  /** Refuses a charge that exceeds the monthly limit, unless it is already held or charged. */
  function checkRoom(charge: Charge): void {
    const { key, account, micro } = charge;
    if (charges.has(key) || holds.has(key)) return;
    const taken = sum(thisMonth(), account) + sum(holds.values(), account);
    if (taken + micro <= limitOf(account) * CREDIT_MICRO) return;
    throw new Refused("credits_exhausted", {
      bucket: "credits",
      resets_at: isoDate(monthStart(clock.now(), 1)),
    });
  }

  return {
    checkRoom,

    /** A second hold under the same key changes how much is held. */
    hold(charge: Charge): void {
      checkRoom(charge);
      if (!charges.has(charge.key)) holds.set(charge.key, charge);
    },

    /** Replaces the hold with a charge. A zero charge only releases the hold. */
    settle(charge: Charge): void {
      holds.delete(charge.key);
      if (charge.micro <= 0 || charges.has(charge.key)) return;
      charges.set(charge.key, { ...charge, at: clock.now() });
    },

    release: (key: string): void => void holds.delete(key),
    setLimit: (account: string, credits: number): void => void limits.set(account, credits),
    isEmpty: (account: string): boolean =>
      sum(thisMonth(), account) + sum(holds.values(), account) >= limitOf(account) * CREDIT_MICRO,
    /** Exact micro-dollars by key, for tests. */
    charged: (account: string): Record<string, number> =>
      Object.fromEntries(
        [...charges.values()]
          .filter((it) => it.account === account)
          .map((it) => [it.key, it.micro]),
      ),

    usage(account: string): UsageReply {
      const now = clock.now();
      const month = thisMonth();
      const limit = limitOf(account);
      const used = toCredits(sum(month, account));
      const held = toCredits(sum(holds.values(), account));
      // Rounded along the running total, so that the areas add up to what is shown as used.
      let running = 0;
      const by = AREAS.map((area) => {
        const before = toCredits(running);
        running += sum(month, account, area);
        return [area, toCredits(running) - before] as const;
      });
      const resets = isoDate(monthStart(now, 1));
      return {
        period: { start: isoDate(monthStart(now, 0)), end: resets },
        resets_at: resets,
        credits: {
          limit,
          used,
          held,
          left: Math.max(0, limit - used - held),
          day: {
            limit: Math.min(limit, DAY_LIMIT),
            used: toCredits(sum(today(), account)),
            resets_at: isoDate(dayStart(now, 1)),
          },
          by: { talk: 0, agent: 0, dictation: 0, meetings: 0, video: 0, ...Object.fromEntries(by) },
        },
        features: { account_close: true },
      };
    },
  };
}

const toCredits = (micro: number): number => Math.ceil(micro / CREDIT_MICRO);
const isoDate = (ms: number): string => new Date(ms).toISOString();

function monthStart(now: number, months: number): number {
  const date = new Date(now);
  return Date.UTC(date.getUTCFullYear(), date.getUTCMonth() + months);
}

function dayStart(now: number, days: number): number {
  const date = new Date(now);
  return Date.UTC(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate() + days);
}

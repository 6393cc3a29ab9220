/**
 * NAME     offers: lets a price that the Studio's window shows be agreed to, once
 * PURPOSE  A Start counts only for the very plan that was on screen long enough to be read.
 * SCOPE    createOffers
 * NOTES    No caller yet. The window has no Start yet. The yes is given on the plan's card.
 */
import { randomBytes } from "node:crypto";

export const MIN_DWELL_MS = 400;
export const OFFER_TTL_MS = 30 * 60_000;
const PLAN_HASH = /^[0-9a-f]{64}$/;

export interface PricedPlan {
  runId: string;
  planHash: string;
  credits: number;
}

interface Offer extends PricedPlan {
  windowId: number;
  issuedAt: number;
  /** When the page first drew the price. */
  paintedAt: number | null;
  isStale: boolean;
}

/** The window that a request came from. */
export interface Asking {
  /** It is the Studio's own page. */
  frameOk: boolean;
  windowId: number;
  visible: boolean;
}

/** The lane's own record of the plan. */
export interface PlanNow {
  state: string;
  planHash: string | null;
  credits: number | null;
}

export type OfferRefusal =
  | "unknown-token"
  | "wrong-frame"
  | "wrong-window"
  | "hidden"
  | "unfocused"
  | "expired"
  | "stale"
  | "not-painted"
  | "too-soon"
  | "not-waiting"
  | "plan-changed";
type Refused = { ok: false; why: OfferRefusal };

export interface Offers {
  /** Returns a token, and ends earlier offers to the same window or of the same run. */
  issue(plan: PricedPlan & { windowId: number }): string;
  /** The page has drawn the price. */
  painted(token: string, asking: Asking): { ok: true } | Refused;
  /** A choice was changed after the price was made. */
  stale(runId: string): void;
  consume(
    token: string,
    asking: Asking & { focused: boolean; run: PlanNow | null },
  ): ({ ok: true } & PricedPlan) | Refused;
  pending(): number;
}

export function createOffers({ now }: { now: () => number }): Offers {
  const offers = new Map<string, Offer>();

  function whyNotHere(offer: Offer, { frameOk, windowId }: Asking): OfferRefusal | null {
    if (!frameOk) return "wrong-frame";
    return windowId === offer.windowId ? null : "wrong-window";
  }

  return {
    issue({ runId, planHash, credits, windowId }) {
      if (!runId) throw new TypeError("an offer needs its run");
      if (!PLAN_HASH.test(planHash)) throw new TypeError("an offer needs its plan hash");
      if (!Number.isFinite(credits) || credits < 0)
        throw new TypeError("an offer needs its credits");
      if (!Number.isInteger(windowId)) throw new TypeError("an offer needs its window");
      for (const [token, offer] of offers)
        if (offer.windowId === windowId || offer.runId === runId) offers.delete(token);
      const token = randomBytes(16).toString("hex");
      const plan = { runId, planHash, credits, windowId };
      offers.set(token, { ...plan, issuedAt: now(), paintedAt: null, isStale: false });
      return token;
    },
    painted(token, asking) {
      const offer = offers.get(token);
      const why = offer
        ? (whyNotHere(offer, asking) ?? (asking.visible ? null : "hidden"))
        : "unknown-token";
      if (!offer || why) return { ok: false, why: why ?? "unknown-token" };
      offer.paintedAt ??= now();
      return { ok: true };
    },
    stale(runId) {
      for (const offer of offers.values()) if (offer.runId === runId) offer.isStale = true;
    },
    consume(token, asking) {
      const offer = offers.get(token);
      if (!offer) return { ok: false, why: "unknown-token" };
      const why = whyNotHere(offer, asking) ?? whyNotNow(offer, asking, now());
      if (why === null || why === "expired") offers.delete(token);
      if (why) return { ok: false, why };
      const { runId, planHash, credits } = offer;
      return { ok: true, runId, planHash, credits };
    },
    pending: () => offers.size,
  };
}

function whyNotNow(
  offer: Offer,
  { visible, focused, run }: Parameters<Offers["consume"]>[1],
  time: number,
): OfferRefusal | null {
  if (time - offer.issuedAt > OFFER_TTL_MS) return "expired";
  if (offer.isStale) return "stale";
  if (!visible) return "hidden";
  if (!focused) return "unfocused";
  if (offer.paintedAt === null) return "not-painted";
  if (time - offer.paintedAt < MIN_DWELL_MS) return "too-soon";
  if (run?.state !== "awaiting-approval") return "not-waiting";
  const isSame = run.planHash === offer.planHash && run.credits === offer.credits;
  return isSame ? null : "plan-changed";
}

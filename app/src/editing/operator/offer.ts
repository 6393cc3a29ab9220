/**
 * NAME     offer: one plan on its review card, from the card to the end of its steps
 * PURPOSE  Only the user's tap starts a session. The session's own state ends it, never the card's word.
 * SCOPE    createOffers. At most one offer is live.
 */
import { sleep } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { checkPlan } from "../gates/operator/operator-scope.ts";
import { type AwakeTime, startAwakeTime } from "./awake-time.ts";
import { type Limits, NOT_RUN, type OfferStatus, SESSION_END } from "./limits.ts";

export type Surface = "card" | "notch";

export interface OfferResult {
  status: OfferStatus;
  why?: string;
  offerId: string | null;
  sessionId: string | null;
  /** Where the user tapped. */
  via: Surface | null;
  /** The card's own word for the end. */
  outcome: string | null;
  /** How the session ended, in its own word. */
  ended?: string;
  offeredAt: number;
}

export interface OfferDeps {
  clock: Clock;
  limits: Limits;
  newId: () => string;
  withdraw: (offer: { offerId: string }) => void;
  /** The session's own state, or null when it can't be read. */
  sessionStatus: (id: string) => string | null;
  vetoSession: (id: string) => void;
  audit: (entry: UnknownRecord) => void;
}

/** Puts the plan on the review card. Throws when there is no window for it. */
export type SendOffer = (offer: {
  offerId: string;
  task: string;
  plan: readonly unknown[];
}) => unknown;

interface Live {
  offerId: string;
  signal: AbortSignal;
  sessionId: string | null;
  via: Surface | null;
  ended: { outcome: string; reason: string | null } | null;
  offeredAt: number;
  /** For the tap. */
  time: AwakeTime;
  startedAt: number;
  /** When its session was first seen to have ended. */
  overAt: number | null;
}

const MAX_WORDS = 140;
const MAX_REASON = 64;

export function createOffers(deps: OfferDeps) {
  const { clock, limits } = deps;
  let live: Live | null = null;

  /** The signal takes the card down, or ends its steps. */
  async function offerPlan(
    plan: unknown,
    send: SendOffer,
    signal: AbortSignal,
  ): Promise<OfferResult> {
    const { recipe, task, steps } = isRecord(plan) ? plan : {};
    const notOffered = (why: string, outcome: string | null = null): OfferResult => ({
      status: "blocked",
      why,
      offerId: null,
      sessionId: null,
      via: null,
      outcome,
      offeredAt: clock.now(),
    });
    if (live) return notOffered("busy", "busy");
    if (!Array.isArray(steps) || steps.length === 0 || typeof task !== "string") {
      return notOffered("no-plan");
    }
    const scope = checkPlan(recipe, plan);
    if (!scope.ok) return notOffered(scope.why);

    const offer: Live = {
      offerId: deps.newId(),
      signal,
      sessionId: null,
      via: null,
      ended: null,
      offeredAt: clock.now(),
      time: startAwakeTime(clock, limits.offerMs),
      startedAt: 0,
      overAt: null,
    };
    const stop = () => takeDown(offer);
    signal.addEventListener("abort", stop);
    live = offer;
    const { offerId } = offer;
    deps.audit({ kind: "operator-offer", recipe, offerId, steps: steps.map(wordsOf) });
    let end: Pick<OfferResult, "status" | "why" | "ended"> | null = null;
    try {
      await send({ offerId, task, plan: steps });
    } catch {
      end = { status: "failed", why: "not-sent" };
    }
    while (!end) {
      end = look(offer);
      if (!end) await sleep(clock, limits.pollMs);
    }
    signal.removeEventListener("abort", stop);
    live = null;
    const { sessionId, via } = offer;
    const outcome = offer.ended?.outcome ?? null;
    deps.audit({ kind: "operator-outcome", offerId, sessionId, status: end.status, outcome });
    return { ...end, offerId, sessionId, via, outcome, offeredAt: offer.offeredAt };
  }

  /** Returns null while the offer goes on. */
  function look(offer: Live): Pick<OfferResult, "status" | "why" | "ended"> | null {
    const { offerId, sessionId, ended } = offer;
    const now = clock.now();
    if (offer.signal.aborted) {
      takeDown(offer); // its session may have started meanwhile
      return { status: "stopped" };
    }
    if (sessionId) {
      const state = deps.sessionStatus(sessionId);
      const status = SESSION_END.get(state);
      if (status && state) {
        // Until the window has seen the end too, it takes no other card.
        offer.overAt ??= now;
        const isHeard = ended !== null || now - offer.overAt >= limits.reportMs;
        return isHeard ? { status, ended: state } : null;
      }
      if (now - offer.startedAt >= limits.runMs) {
        deps.vetoSession(sessionId); // nothing goes on unwatched
        return { status: "timeout" };
      }
      return state === null && ended ? { status: "failed", why: "session-unread" } : null;
    }
    if (ended) {
      const { outcome } = ended;
      const status = NOT_RUN.get(outcome);
      return status ? { status } : { status: "failed", why: outcome };
    }
    if (!offer.time.isOver()) return null;
    deps.withdraw({ offerId });
    return { status: "timeout" };
  }

  /** The card reports the session that the tap started. */
  function started(given: unknown): boolean {
    const { offerId, sessionId, via } = isRecord(given) ? given : {};
    const isId =
      (typeof sessionId === "string" && sessionId !== "") || typeof sessionId === "number";
    if (!live || offerId !== live.offerId || live.sessionId || !isId) return false;
    live.sessionId = String(sessionId);
    live.via = via === "notch" ? "notch" : "card";
    live.startedAt = clock.now();
    deps.audit({
      kind: "operator-consent",
      offerId,
      via: live.via,
      trusted: true,
      sessionId: live.sessionId,
    });
    return true;
  }

  /** The card's word on the end. It proves nothing. */
  function ended(given: unknown): boolean {
    const { offerId, sessionId, outcome, reason, via } = isRecord(given) ? given : {};
    if (!live || offerId !== live.offerId || live.ended) return false;
    if (!live.sessionId && sessionId) started({ offerId, sessionId, via });
    live.ended = {
      outcome: typeof outcome === "string" ? outcome : "unknown",
      reason: typeof reason === "string" ? reason.slice(0, MAX_REASON) : null,
    };
    return true;
  }

  function takeDown({ offerId, sessionId }: Live): void {
    if (sessionId) deps.vetoSession(sessionId);
    deps.withdraw({ offerId });
  }

  return { offerPlan, started, ended, busy: () => live !== null };
}

function wordsOf(step: unknown): string {
  const { why, verb } = isRecord(step) ? step : {};
  const words = typeof why === "string" && why ? why : verb;
  return (typeof words === "string" ? words : "").slice(0, MAX_WORDS);
}

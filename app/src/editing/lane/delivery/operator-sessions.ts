/**
 * NAME     operator-sessions: puts steps inside an editor up on the Operator's card, and follows them
 * PURPOSE  Only the user's tap on that card starts anything. A stop takes the card down or ends the steps.
 * SCOPE    runOffer, withdrawOffer, and operatorStarted for a session that begins
 */
import type { Yes } from "#main/jobs/runner/types.ts";
import { refreshActivity } from "../cards/activity.ts";
import { answerOf, type Lane } from "../context.ts";
import type { OfferAnswer, OperatorHooks, OperatorNeed, StepEvidence } from "../operator.ts";
import type { EditRun } from "../run/run-record.ts";
import { persist, record, step } from "../run/run-steps.ts";

export interface OfferEnd {
  status: "ok" | "declined" | "failed" | "blocked" | "timeout" | "unverified";
  why: string | null;
  via: Yes | null;
  evidence: StepEvidence;
  /** Why nothing was offered, in English. */
  line: string | null;
  /** How many parts of the steps did not run. */
  left: number;
}

export interface Offer
  extends
    Pick<OperatorNeed, "recipe" | "args" | "post" | "expect">,
    Pick<OperatorHooks, "evidence" | "onRender"> {
  offerId: string;
  /** Called before the card goes up, once the offer is saved. */
  onSaved?: () => void;
  onOffered?: () => void;
  onSession?: () => void;
}

const SESSION_ID = /^[\w.:-]{1,128}$/;

/** `x` for a movie's export, `i` for an import, `n` for a feature of the editor. */
export function newOfferId(lane: Lane, run: EditRun, kind: "x" | "i" | "n"): string {
  return `${run.id}-${kind}${(lane.offers += 1)}`;
}

/**
 * The run must be waiting for the Operator. Returns null when it isn't any more: a stop has said it all.
 */
export async function runOffer(lane: Lane, run: EditRun, offer: Offer): Promise<OfferEnd | null> {
  const { operator } = lane.deps;
  const { offerId, recipe, args, post, expect, evidence, onRender } = offer;
  run.operator = { offerId, sessionId: null };
  record(lane, run, { type: "offer", recipe, offer_id: offerId });
  await persist(lane, run);
  if (!isOffered(run, offerId)) return null;
  offer.onSaved?.();
  const { id: runId, jobId, finalCut: bundleId } = run;
  const need = { runId, jobId, offerId, recipe, bundleId, args, post, expect };
  const answer = await answerOf(() =>
    operator?.offer(need, {
      onSession(sessionId) {
        const started = operatorStarted(lane, { offerId, sessionId });
        if (started.ok && !("vetoed" in started)) offer.onSession?.();
      },
      ...(offer.onOffered && { onOffered: offer.onOffered }),
      ...(evidence && { evidence }),
      ...(onRender && { onRender }),
    }),
  );
  const end = endOf(run, answer);
  const sessionId = run.operator?.offerId === offerId ? run.operator.sessionId : null;
  if (run.operator?.offerId === offerId) run.operator = null;
  const { status, via, why } = end;
  record(lane, run, {
    type: "session",
    offer_id: offerId,
    outcome: status,
    session: sessionId,
    via,
    why,
  });
  return run.state === "awaiting-operator" ? end : null;
}

/** Offers of one export whose steps never began. */
export const MAX_OFFERS = 3;

/** The tap came when the editor showed something else. Nothing was pressed, so the steps can be offered again. */
export const hasMissed = ({ status, why }: OfferEnd): boolean =>
  status === "blocked" && (why === "not-ready" || why === "plan-changed");

const isOffered = (run: EditRun, offerId: string): boolean =>
  run.state === "awaiting-operator" && run.operator?.offerId === offerId;

const FAILED: OfferAnswer = { status: "failed", why: "error", consent: null };

function endOf(run: EditRun, answer: OfferAnswer | null | undefined): OfferEnd {
  const { status, why, consent, evidence = {}, line = null, left = 0 } = answer ?? FAILED;
  const isSetAside = run.exportSetAside === true && (status === "stopped" || why === "stopped");
  const ended = status === "stopped" ? "failed" : status;
  // Without a tap nothing has reached the editor.
  const isUnrun = ended === "failed" && !consent && why !== "error";
  return {
    status: isSetAside ? "declined" : isUnrun ? "blocked" : ended,
    why,
    via: consent?.via ?? null,
    evidence,
    line,
    left,
  };
}

/** An import whose steps have begun is never offered again, also after a quit. */
export function noteBegun(lane: Lane, run: EditRun): void {
  const { import: offered } = run.delivery ?? {};
  if (offered) offered.hasBegun = true;
  void persist(lane, run);
}

/** A session that starts for a card that was taken down is stopped at once. */
export function operatorStarted(
  lane: Lane,
  { offerId, sessionId }: { offerId: unknown; sessionId: unknown },
): { ok: true; vetoed?: true } | { ok: false; error: "bad-session" | "no-offer" } {
  if (typeof offerId !== "string" || typeof sessionId !== "string" || !SESSION_ID.test(sessionId)) {
    return { ok: false, error: "bad-session" };
  }
  const run = [...lane.runs.values()].find(({ operator }) => operator?.offerId === offerId);
  if (!run?.operator) {
    if (!lane.withdrawn.has(offerId)) return { ok: false, error: "no-offer" };
    lane.deps.operator?.vetoSession(sessionId);
    return { ok: true, vetoed: true };
  }
  run.operator.sessionId = sessionId;
  record(lane, run, { type: "session", offer_id: offerId, session: sessionId });
  refreshActivity(lane);
  return { ok: true };
}

/** Takes the card down, or stops its steps. */
export function withdrawOffer(lane: Lane, run: EditRun): void {
  if (!run.operator) return;
  const { offerId, sessionId } = run.operator;
  const { operator } = lane.deps;
  run.operator = null;
  lane.withdrawn.add(offerId);
  if (sessionId) operator?.vetoSession(sessionId);
  void answerOf(() => operator?.withdraw(offerId));
  lane.deps.send({ type: "operator-stop", runId: run.id, offerId, sessionId });
}

/** Returns false when the run can't wait for the Operator now. */
export function beginOffer(lane: Lane, run: EditRun): boolean {
  return !lane.deps.operator?.isBusy() && step(lane, run, { type: "operate" }).ok;
}

/**
 * NAME     plan-approval: records which plans the user has approved
 * PURPOSE  A plan runs only after the user's own answer on its card, once, and within a minute.
 * SCOPE    createPlanApprovals and parseCardPlan. The card shows cardText; the run consumes an approval by planKey.
 * NOTES    Nothing here starts a run. A page that claims an approval has none.
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";

export { countdownAllowed } from "#page/lib/common/step-words.ts";
export { cardText, countdownSubline, laneSubline, SUBLINE } from "./card-text.ts";
export { planKey } from "./plan-key.ts";

const APPROVAL_MS = 60_000;
/** Absorbs the jitter of timers. The window's countdown never ends before ours. */
const COUNTDOWN_SLACK_MS = 400;
/** Only the latest plans can still be on a card. */
const PLANS_KEPT = 20;
const STEPS_MAX = 50;
const SECONDS_MAX = 30;

export const KINDS = ["review", "restaged", "lane", "countdown"] as const;

export interface CardPlan {
  kind: (typeof KINDS)[number];
  task: string;
  steps: readonly (UnknownRecord & { verb: string })[];
  /** Only a countdown has them. */
  seconds: number | null;
  /** Its card is shown only while there is no other question and no run. */
  waits: boolean;
}

/** Returns null for anything but a complete plan. */
export function parseCardPlan(request: unknown): CardPlan | null {
  if (!isRecord(request)) return null;
  const { task, steps } = request;
  const kind = KINDS.find((known) => known === request["kind"]);
  const seconds = kind === "countdown" ? secondsOf(request["seconds"]) : null;
  if (!kind || (kind === "countdown" && seconds === null)) return null;
  if (typeof task !== "string" || !task.trim()) return null;
  if (!Array.isArray(steps) || steps.length === 0 || steps.length > STEPS_MAX) return null;
  const waits = kind === "lane" || request["waits"] === true;
  return steps.every(isStep) ? { kind, task, steps, seconds, waits } : null;
}

const isStep = (step: unknown): step is UnknownRecord & { verb: string } =>
  isRecord(step) && typeof step["verb"] === "string";

function secondsOf(value: unknown): number | null {
  const isText = typeof value === "string" && value.trim() !== "";
  const seconds = isText || typeof value === "number" ? Number(value) : Number.NaN;
  return Number.isInteger(seconds) && seconds >= 1 && seconds <= SECONDS_MAX ? seconds : null;
}

/** The answers of a plan's card. */
export const PLAN_ANSWERS = ["agent-approve", "agent-now", "agent-cancel"] as const;
export type PlanAnswer = (typeof PLAN_ANSWERS)[number];

export interface PlanApprovals {
  /** A card for this plan was sent, and replaces any other. `countdownMs`: null if only a press can start it. */
  readonly offer: (key: string, countdownMs: number | null) => number;
  /** The user can see the card of this offer. Its countdown begins. */
  readonly shown: (offer: number) => void;
  /** The user can't cancel a countdown now. From here on only a press approves the plan. */
  readonly stopCountdown: () => void;
  /** Ends the offer. Returns true if it approved the plan. */
  readonly answer: (id: PlanAnswer) => boolean;
  /**
   * The card has gone without an answer. With `afterCountdown`, that approves the plan if the countdown has run out.
   * Returns true if it did.
   */
  readonly withdraw: (how?: { offer?: number; afterCountdown?: boolean }) => boolean;
  /** Uses up the approval of this plan. Returns false if there is none. */
  readonly consume: (key: string) => boolean;
  /** Notes the process of the app that a plan was made for. */
  readonly madeFor: (key: string, pid: number | null) => void;
  /** False if the plan was made for another process. A plan that was not made from the screen has none. */
  readonly isFor: (key: string, pid: number | null) => boolean;
  readonly revokeAll: () => void;
}

interface Offer {
  id: number;
  key: string;
  countdownMs: number | null;
  shownAt: number | null;
}

/** `now`: a clock that is never set back, in ms. */
export function createPlanApprovals(now: () => number): PlanApprovals {
  const approvedAt = new Map<string, number>();
  const madeIn = new Map<string, number | null>();
  let pending: Offer | null = null;
  let lastOffer = 0;

  function dropExpired(): void {
    for (const [key, at] of approvedAt) if (now() - at > APPROVAL_MS) approvedAt.delete(key);
  }

  function endOffer(isYes: (offer: Offer) => boolean): boolean {
    const offer = pending;
    pending = null;
    if (!offer || !isYes(offer)) return false;
    dropExpired();
    approvedAt.set(offer.key, now());
    return true;
  }

  return {
    offer(key, countdownMs) {
      pending = { id: ++lastOffer, key, countdownMs, shownAt: null };
      return pending.id;
    },
    shown(offer) {
      if (pending?.id === offer) pending.shownAt ??= now();
    },
    stopCountdown() {
      if (pending) pending.countdownMs = null;
    },
    answer: (id) => endOffer(({ shownAt }) => id !== "agent-cancel" && shownAt !== null),
    withdraw({ offer, afterCountdown = false } = {}) {
      if (offer !== undefined && pending?.id !== offer) return false;
      return endOffer(
        ({ countdownMs, shownAt }) =>
          afterCountdown &&
          countdownMs !== null &&
          shownAt !== null &&
          now() - shownAt >= countdownMs - COUNTDOWN_SLACK_MS,
      );
    },
    consume(key) {
      dropExpired();
      return approvedAt.delete(key);
    },
    madeFor(key, pid) {
      madeIn.delete(key);
      madeIn.set(key, pid);
      const [oldest] = madeIn.keys();
      if (madeIn.size > PLANS_KEPT && oldest !== undefined) madeIn.delete(oldest);
    },
    isFor: (key, pid) => !madeIn.has(key) || madeIn.get(key) === pid,
    revokeAll() {
      pending = null;
      approvedAt.clear();
    },
  };
}

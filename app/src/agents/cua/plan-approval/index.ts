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
  return steps.every(isStep) ? { kind, task, steps, seconds } : null;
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
  /** A card asks about this plan. Returns the offer's id. */
  readonly offer: (key: string) => number;
  /** The user can see the card of this offer. */
  readonly shown: (offer: number) => void;
  /** Ends the offer. Returns true if it approved the plan, which only an answer to the visible card does. */
  readonly answer: (offer: number, id: PlanAnswer) => boolean;
  /** The card has gone without an answer. */
  readonly withdraw: (offer: number) => void;
  /** Uses up the approval of this plan. Returns false if there is none. */
  readonly consume: (key: string) => boolean;
  /** Notes the process of the app that a plan was made for. */
  readonly madeFor: (key: string, pid: number | null) => void;
  /** False if the plan was made for another process. A plan that was not made from the screen has none. */
  readonly isFor: (key: string, pid: number | null) => boolean;
  readonly revokeAll: () => void;
}

/** `now`: a clock that is never set back, in ms. */
export function createPlanApprovals(now: () => number): PlanApprovals {
  const approvedAt = new Map<string, number>();
  const madeIn = new Map<string, number | null>();
  const offers = new Map<number, { key: string; isShown: boolean }>();
  let lastOffer = 0;

  function dropExpired(): void {
    for (const [key, at] of approvedAt) if (now() - at > APPROVAL_MS) approvedAt.delete(key);
  }

  return {
    offer(key) {
      offers.set(++lastOffer, { key, isShown: false });
      return lastOffer;
    },
    shown(id) {
      const offer = offers.get(id);
      if (offer) offer.isShown = true;
    },
    answer(id, answer) {
      const offer = offers.get(id);
      offers.delete(id);
      if (!offer?.isShown || answer === "agent-cancel") return false;
      dropExpired();
      approvedAt.set(offer.key, now());
      return true;
    },
    withdraw: (id) => void offers.delete(id),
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
      offers.clear();
      approvedAt.clear();
    },
  };
}

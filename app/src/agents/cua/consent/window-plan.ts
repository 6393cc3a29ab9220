/**
 * NAME     window-plan: the card on which the user approves a plan of the main window
 * PURPOSE  The window sends the plan. The card's words, and the record of the answer, are made here.
 * SCOPE    createWindowPlan, for the main window's channels
 */
import type { AnswerOf } from "#bridge/channels.ts";
import type { Settings } from "#bridge/types/settings.ts";
import { type CardGone, COVERED } from "#main/notch/notch-helper/card-owner.ts";
import type { CardWish } from "#main/notch/notch-helper/card-rules.ts";
import { attempt } from "#main/shared/errors.ts";
import { isRecord } from "#main/shared/values.ts";
import {
  type CardPlan,
  cardText,
  countdownAllowed,
  countdownSubline,
  parseCardPlan,
  PLAN_ANSWERS,
  type PlanAnswer,
  type PlanApprovals,
  planKey,
  laneSubline,
  SUBLINE,
} from "../plan-approval/index.ts";
import type { CardAskDeps, CardAsks } from "./card-ask.ts";

export const PLAN_OWNER = "agent-card";

export interface WindowPlan {
  /** `request`: the plan, and the card's answers with their labels. */
  readonly show: (request: unknown) => AnswerOf<"agent:notch-card">;
  /** The window takes the card down itself when its countdown ends. */
  readonly clear: () => void;
  /** A tap or a spoken answer. */
  readonly answer: (id: PlanAnswer, how?: { spoken: boolean }) => void;
  /** The card has left the screen without an answer. */
  readonly gone: (why: CardGone) => void;
  /** A run has begun. A press on the card of an edit's steps would bring their editor in its way. */
  readonly makeWay: () => void;
  /**
   * The window's page has crashed, so nobody would act on an answer. Returns true if a plan is lost by that. The steps of
   * an edit are offered again once the page is back.
   */
  readonly pageGone: () => boolean;
}

export interface WindowPlanDeps extends Pick<CardAskDeps, "voice" | "neighbours"> {
  cards: CardAskDeps["cards"] & {
    state: () => { card: { decision: boolean; owner: string | null } | null };
  };
  approvals: PlanApprovals;
  asks: Pick<CardAsks, "resolveAgentCardAsk" | "isOpen">;
  settings: () => Pick<Settings, "cua">;
  /** The user works with a screen reader, so nothing may start by itself. */
  assistive: () => boolean;
  /** A run is working in another app. */
  isRunLive: () => boolean;
  /** Nobody could cancel a countdown then. */
  isScreenLocked: () => boolean;
  /** Tells the window what the user answered, or that the card has to be shown again. */
  relay: (id: PlanAnswer | "agent-covered") => void;
}

export function createWindowPlan(deps: WindowPlanDeps): WindowPlan {
  const { cards, voice, approvals } = deps;
  let offer: number | null = null;
  /** The card is that of an edit's steps. */
  let isLane = false;

  function takeDown(): void {
    offer = null;
    voice.disarm();
    attempt(() => cards.cardOwner() === PLAN_OWNER && cards.cardClear(PLAN_OWNER));
  }

  /**
   * Whether a card that waits has to wait now. A typed task also leaves the question of another feature on screen, which
   * may have covered it. An edit can't go on without its steps, and such a question can stay for hours.
   */
  function mustWait({ kind, waits }: CardPlan): boolean {
    if (!waits) return false;
    const { card } = cards.state();
    const isOtherUp = card?.decision === true && card.owner !== PLAN_OWNER;
    return deps.asks.isOpen() || deps.isRunLive() || (kind !== "lane" && isOtherUp);
  }

  function sublineOf({ kind, seconds, task, steps }: CardPlan, countdownMs: number | null): string {
    if (kind === "lane") {
      return laneSubline(deps.neighbours.lanePlan?.(task, steps)?.editor ?? "Final Cut");
    }
    if (kind !== "countdown") return SUBLINE[kind];
    return countdownMs === null ? SUBLINE.waiting : countdownSubline(seconds ?? 0);
  }

  /** Returns how long the plan's countdown runs, or null if only a press may start it. */
  function countdownOf({ steps, seconds }: CardPlan): number | null {
    const mayRun = seconds !== null && countdownAllowed(deps.settings(), steps);
    return mayRun && !deps.assistive() && !deps.isScreenLocked() ? seconds * 1000 : null;
  }

  return {
    show(request) {
      const { plan: sent, actions } = isRecord(request) ? request : {};
      const plan = parseCardPlan(sent);
      if (plan && mustWait(plan)) return { ok: false, reason: "not-shown" };
      deps.asks.resolveAgentCardAsk(false);
      if (!plan) return { ok: false, reason: "bad-plan" };
      const answers = answersOf(actions);
      if (answers.length === 0) return { ok: false, reason: "no-answers" };

      const countdownMs = countdownOf(plan);
      const card: CardWish = {
        icon: "hand.raised.fill",
        text: cardText(plan.task, sublineOf(plan, countdownMs), plan.steps),
        actions: answers,
        timeoutMs: 0,
        owner: PLAN_OWNER,
      };
      const shown = approvals.offer(planKey(plan.task, plan.steps), countdownMs);
      if (!attempt(() => cards.card(card))) {
        approvals.withdraw({ offer: shown });
        takeDown();
        return { ok: false, reason: "not-shown" };
      }
      offer = shown;
      isLane = plan.kind === "lane";
      voice.armVoiceOnPaint(
        answers.map(({ id }) => id),
        { labels: labelsOf(answers), verb: "run" },
        () => approvals.shown(shown),
      );
      return { ok: true, countdown: countdownMs !== null };
    },
    clear() {
      deps.asks.resolveAgentCardAsk(false);
      approvals.withdraw({ afterCountdown: true });
      takeDown();
      attempt(deps.neighbours.freeLaneCards);
    },
    answer(id, { spoken } = { spoken: false }) {
      approvals.answer(id);
      if (spoken) takeDown();
      offer = null;
      voice.disarm();
      deps.relay(id);
      attempt(deps.neighbours.freeLaneCards);
    },
    gone(why) {
      if (offer === null) return;
      approvals.withdraw({ offer });
      offer = null;
      voice.disarm();
      const isCovered = isLane ? COVERED.has(why) : why === "replaced";
      deps.relay(isCovered ? "agent-covered" : "agent-cancel");
      attempt(deps.neighbours.freeLaneCards);
    },
    makeWay() {
      if (offer === null || !isLane) return;
      approvals.withdraw({ offer });
      takeDown();
      deps.relay("agent-covered");
      attempt(deps.neighbours.freeLaneCards);
    },
    pageGone() {
      if (offer === null) return false;
      approvals.withdraw({ offer });
      takeDown();
      deps.relay("agent-cancel");
      attempt(deps.neighbours.freeLaneCards);
      return !isLane;
    },
  };
}

type Answer = { id: PlanAnswer; label: string };

function answersOf(actions: unknown): Answer[] {
  return (Array.isArray(actions) ? actions : []).flatMap((action: unknown): Answer[] => {
    const { id, label } = isRecord(action) ? action : {};
    const known = PLAN_ANSWERS.find((answer) => answer === id);
    return known && typeof label === "string" ? [{ id: known, label }] : [];
  });
}

function labelsOf(answers: readonly Answer[]): { approve: string; deny: string } {
  const labelOf = (isYes: boolean) =>
    answers.find(({ id }) => (id !== "agent-cancel") === isYes)?.label ?? "";
  return { approve: labelOf(true), deny: labelOf(false) };
}

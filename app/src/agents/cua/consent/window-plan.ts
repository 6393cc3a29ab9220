/**
 * NAME     window-plan: the card on which the user approves a plan of the main window
 * PURPOSE  The window sends the plan. The card's words, and the record of the answer, are made here.
 * SCOPE    createWindowPlan, for the main window's channels
 */
import type { AnswerOf } from "#bridge/channels.ts";
import type { Settings } from "#bridge/types/settings.ts";
import type { ShownCard } from "#main/overlay/card-desk/contract.ts";
import type { CardDesk } from "#main/overlay/card-desk/index.ts";
import type { Clock } from "#main/shared/clock.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import {
  type CardPlan,
  cardText,
  countdownAllowed,
  countdownSubline,
  laneSubline,
  parseCardPlan,
  PLAN_ANSWERS,
  type PlanAnswer,
  type PlanApprovals,
  planKey,
  SUBLINE,
} from "../plan-approval/index.ts";
import { AGENT_CARD, type CardAskDeps, type CardAsks } from "./card-ask.ts";
import type { CardNeighbours } from "./neighbours.ts";

export interface WindowPlan {
  /** `request`: a name for the card, the plan, and the answers with their labels. Resolves once the card has ended. */
  readonly show: (request: unknown) => Promise<AnswerOf<"agent:notch-card">>;
  /** Takes the card with this name down, or all of them. Its plan is not approved. */
  readonly clear: (name?: unknown) => void;
  /** A spoken answer to the card on screen. */
  readonly answer: (id: PlanAnswer) => void;
  /** The user can't cancel a countdown now. From here on only a press approves a plan. */
  readonly stopCountdown: () => void;
  /**
   * The window's page has crashed, so nobody would act on an answer. Returns true if a plan is lost by that. The steps of
   * an edit are offered again once the page is back.
   */
  readonly pageGone: () => boolean;
  readonly isOpen: () => boolean;
}

export interface WindowPlanDeps {
  clock: Pick<Clock, "after">;
  cards: Pick<CardDesk, "ask" | "lookAgain">;
  prompts: CardAskDeps["prompts"];
  neighbours: Pick<CardNeighbours, "lanePlan">;
  approvals: PlanApprovals;
  asks: Pick<CardAsks, "resolveAgentCardAsk">;
  settings: () => Pick<Settings, "cua">;
  /** The user works with a screen reader, so nothing may start by itself. */
  assistive: () => boolean;
  /** A run is working in another app. */
  isRunLive: () => boolean;
  /** The screen is locked or asleep, so nobody could cancel a countdown. */
  isAway: () => boolean;
  /** The plan will not run. */
  cancelled: () => void;
}

type Answer = { id: PlanAnswer; label: string };

interface Open {
  name: string;
  plan: CardPlan;
  offer: number;
  shown: ShownCard | null;
  isUp: boolean;
  /** How long the card is up before its plan starts by itself. Null if only a press may start it. */
  countdownMs: number | null;
  endCountdown: () => void;
  /** Its words no longer hold, so it has to be shown anew. */
  isOutdated: boolean;
  settle: (answer: PlanAnswer) => void;
}

const WAITING = "A step of your edit needs your OK. Its card comes as soon as there is room.";

export function createWindowPlan(deps: WindowPlanDeps): WindowPlan {
  const { clock, cards, prompts, approvals } = deps;
  const open = new Set<Open>();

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
    return mayRun && !deps.assistive() && !deps.isAway() ? seconds * 1000 : null;
  }

  function ask(one: Open, answers: Answer[]): void {
    const { plan, offer } = one;
    const isLane = plan.kind === "lane";
    const words = { labels: labelsOf(answers), verb: "run" };
    const actionIds = answers.map(({ id }) => id);
    one.shown = cards
      .ask({
        owner: AGENT_CARD,
        rank: "question",
        card: () => ({
          icon: "hand.raised.fill",
          text: cardText(plan.task, sublineOf(plan, one.countdownMs), plan.steps),
          actions: answers,
        }),
        // A press on the card of an edit's steps would bring their editor in a run's way.
        isWanted: () => (one.isOutdated || (isLane && deps.isRunLive()) ? "later" : true),
        whileWaiting: isLane ? WAITING : undefined,
      })
      .onShown(() => {
        one.isUp = true;
        approvals.shown(offer);
        prompts.arm(AGENT_CARD, { ...words, actionIds });
        if (one.countdownMs === null) return;
        one.endCountdown = clock.after(one.countdownMs, () => {
          if (one.countdownMs !== null) end(one, "agent-now");
        });
      })
      .onCovered(() => {
        one.isUp = false;
        one.endCountdown();
        one.countdownMs = null;
        prompts.clear(AGENT_CARD);
      })
      .onAnswered(({ id }) => end(one, answers.find((answer) => answer.id === id)?.id))
      .onGone(() => end(one));
  }

  function end(one: Open, answer: PlanAnswer = "agent-cancel"): void {
    if (!open.delete(one)) return;
    one.endCountdown();
    if (one.isUp) prompts.clear(AGENT_CARD);
    const isApproved = approvals.answer(one.offer, answer);
    one.shown?.close();
    if (!isApproved) deps.cancelled();
    one.settle(isApproved ? answer : "agent-cancel");
  }

  return {
    async show(request) {
      const { name, plan: sent, actions } = isRecord(request) ? request : {};
      const plan = parseCardPlan(sent);
      if (!plan) return { ok: false, reason: "bad-plan" };
      const answers = answersOf(actions);
      if (answers.length === 0) return { ok: false, reason: "no-answers" };
      if (plan.kind !== "lane") deps.asks.resolveAgentCardAsk(false); // a question about the task before
      const answer = await new Promise<PlanAnswer>((settle) => {
        const offer = approvals.offer(planKey(plan.task, plan.steps));
        const one: Open = {
          name: toText(name),
          plan,
          offer,
          shown: null,
          isUp: false,
          countdownMs: countdownOf(plan),
          endCountdown() {},
          isOutdated: false,
          settle,
        };
        open.add(one);
        ask(one, answers);
      });
      return { ok: true, answer };
    },
    clear(name) {
      if (name === undefined) deps.asks.resolveAgentCardAsk(false);
      for (const one of open) if (name === undefined || one.name === name) end(one);
    },
    answer(id) {
      for (const one of open) if (one.isUp) end(one, id);
    },
    stopCountdown() {
      const counting = [...open].filter(({ countdownMs }) => countdownMs !== null);
      for (const isOutdated of [true, false]) {
        for (const one of counting) Object.assign(one, { isOutdated, countdownMs: null });
        cards.lookAgain();
      }
    },
    pageGone() {
      const isLost = [...open].some(({ plan }) => plan.kind !== "lane");
      for (const one of open) end(one);
      return isLost;
    },
    isOpen: () => open.size > 0,
  };
}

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

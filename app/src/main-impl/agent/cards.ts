/**
 * NAME     cards: connects the agent's questions to the card surface, to the user's voice and to the main window
 * PURPOSE  Every yes that the agent needs is given on a visible card, by a press or by voice.
 * SCOPE    wireAgentCards, for agent/wire.ts
 */
import { ASK_ANSWERS, createCardAsks } from "#main/agents/cua/consent/card-ask.ts";
import { createConsentPromptRegistry } from "#main/agents/cua/consent/consent-prompts.ts";
import type { CardNeighbours } from "#main/agents/cua/consent/neighbours.ts";
import { createPlanCards } from "#main/agents/cua/consent/plan-cards.ts";
import {
  matchCardAnswer,
  matchConsentPhrase,
  spokenAnswerCounts,
} from "#main/agents/cua/consent/spoken-consent.ts";
import { createWindowPlan } from "#main/agents/cua/consent/window-plan.ts";
import type { ExecSessions } from "#main/agents/cua/exec-session/index.ts";
import { LEFT_EVENTS } from "#main/agents/cua/interruptions/computer-vetoes.ts";
import type { TalkHold } from "#main/agents/cua/interruptions/talk-hold.ts";
import { createPlanApprovals, PLAN_ANSWERS } from "#main/agents/cua/plan-approval/index.ts";
import { registerAgentCardIpc } from "#main/agents/ipc/agent-cards.ts";
import { isConsentId } from "#main/overlay/gates/card-answer.ts";
import type { Core } from "../core/contract.ts";
import { onAccountLeft } from "../account/account-left.ts";
import type { Features } from "../wires.ts";
import type { AgentConsent } from "./contract.ts";

const CARD_LOST_LINE = "I couldn’t show you my question, so I won’t go on with that.";
const PLAN_LOST_LINE = "I lost that plan, so nothing ran. Ask me again.";

export function wireAgentCards(
  core: Core,
  {
    tts,
    sessions,
    talkHold,
    neighbours,
    onPlanCancelled,
  }: {
    tts: Features["tts"];
    sessions: Pick<ExecSessions, "onStart">;
    talkHold: Pick<TalkHold, "held">;
    neighbours: CardNeighbours;
    onPlanCancelled: () => void;
  },
): AgentConsent {
  const { cards, clock } = core;
  const { powerMonitor } = core.shell;
  const prompts = createConsentPromptRegistry(() => clock.now());
  const approvals = createPlanApprovals(() => clock.monotonic());
  const isAway = () => !cards.isUserHere() || powerMonitor.getSystemIdleState(1) === "locked";
  const notice = (message: string, kind?: "info" | "warning" | "error"): void =>
    core.send("notice", { message, ...(kind && { kind }) });
  const asks = createCardAsks({
    clock,
    cards,
    prompts,
    isAnswering: () => talkHold.held() || core.status.typingInWindow(),
    notice,
    sayCardLost() {
      const options = { language: "en", whenHeld: "keep" } as const;
      void tts.speech.playTtsForText(CARD_LOST_LINE, null, options);
    },
  });
  const plan = createWindowPlan({
    clock,
    cards,
    prompts,
    neighbours,
    approvals,
    asks,
    settings: () => core.settings.getSettings(),
    assistive: () => core.shell.app.isAccessibilitySupportEnabled(),
    isRunLive: core.busy.task,
    isAway,
    cancelled: onPlanCancelled,
  });

  for (const event of LEFT_EVENTS) powerMonitor.on(event, plan.stopCountdown);
  cards.onUserMoved(plan.stopCountdown); // the displays can sleep without a lock

  cards.parts.contribute({ voiceConsent: prompts });
  const watched = new WeakSet<object>();
  function showPlan(request: unknown): ReturnType<typeof plan.show> {
    const { win } = core.state;
    if (win && !watched.has(win)) {
      watched.add(win);
      win.webContents.on("render-process-gone", () => {
        if (!core.quitting() && plan.pageGone()) notice(PLAN_LOST_LINE, "warning");
      });
    }
    return plan.show(request);
  }
  registerAgentCardIpc({
    ...core,
    plan: { ...plan, show: showPlan },
    notice,
  });

  // A question of a run that has been stopped must not stay on screen.
  sessions.onStart((session) => {
    const { signal } = session;
    signal.addEventListener("abort", () => void asks.resolveAgentCardAsk(false), { once: true });
    void session.done().then(cards.lookAgain); // some cards wait for the end of the task
    cards.lookAgain(); // some cards keep out of the task's way
  });
  onAccountLeft(core, () => {
    asks.resolveAgentCardAsk(false);
    approvals.revokeAll();
    plan.clear();
  });

  return {
    ...asks,
    ...createPlanCards(asks, notice),
    approvals,
    isAsking: () =>
      asks.isOpen() ||
      plan.isOpen() ||
      prompts.pending() !== null ||
      neighbours.isRecordingAsking(),
    pending: prompts.pending,
    matchConsentPhrase,
    matchCardAnswer,
    spokenAnswerCounts,
    answer({ actionIds }, answer) {
      const isYes = answer === "approve";
      const id = actionIds.find((one) => isConsentId(one) === isYes);
      const planAnswer = PLAN_ANSWERS.find((known) => known === id);
      if (planAnswer) plan.answer(planAnswer);
      else if (id) asks.resolveAgentCardAsk(id === ASK_ANSWERS[0]);
    },
  };
}

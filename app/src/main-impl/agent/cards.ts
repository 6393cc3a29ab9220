/**
 * NAME     cards: connects the agent's questions to the card surface, to the user's voice and to the main window
 * PURPOSE  Every yes that the agent needs is given on a visible card, by a press or by voice.
 * SCOPE    wireAgentCards, for agent/wire.ts
 */
import { ASK_ANSWERS, ASK_OWNER, createCardAsks } from "#main/agents/cua/consent/card-ask.ts";
import { createConsentPromptRegistry } from "#main/agents/cua/consent/consent-prompts.ts";
import type { CardNeighbours } from "#main/agents/cua/consent/neighbours.ts";
import { createPlanCards } from "#main/agents/cua/consent/plan-cards.ts";
import {
  matchCardAnswer,
  matchConsentPhrase,
  spokenAnswerCounts,
} from "#main/agents/cua/consent/spoken-consent.ts";
import { createVoiceArm } from "#main/agents/cua/consent/voice-arm.ts";
import { createWindowPlan, PLAN_OWNER } from "#main/agents/cua/consent/window-plan.ts";
import type { ExecSessions } from "#main/agents/cua/exec-session/index.ts";
import { LEFT_EVENTS } from "#main/agents/cua/interruptions/computer-vetoes.ts";
import { createUserReturn } from "#main/agents/cua/interruptions/user-return.ts";
import { createPlanApprovals, PLAN_ANSWERS } from "#main/agents/cua/plan-approval/index.ts";
import { registerAgentCardIpc } from "#main/agents/ipc/agent-cards.ts";
import { isConsentId } from "#main/overlay/gates/card-answer.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Core } from "../core/contract.ts";
import { onAccountLeft } from "../account/account-left.ts";
import { warnNow } from "../answer/tell-now.ts";
import type { Features } from "../wires.ts";
import type { AgentConsent } from "./contract.ts";

const CARD_LOST_LINE = "I couldn’t show you my question, so I won’t go on with that.";
const PLAN_LOST_LINE = "I lost that plan, so nothing ran. Ask me again.";

export function wireAgentCards(
  core: Core,
  {
    tts,
    sessions,
    neighbours,
    onPlanCancelled,
  }: {
    tts: Features["tts"];
    sessions: Pick<ExecSessions, "onStart">;
    neighbours: CardNeighbours;
    onPlanCancelled: () => void;
  },
): AgentConsent {
  const { cards, clock } = core;
  const { powerMonitor } = core.shell;
  const prompts = createConsentPromptRegistry(() => clock.now());
  const voice = createVoiceArm(prompts);
  const approvals = createPlanApprovals(() => clock.monotonic());
  const isScreenLocked = () => powerMonitor.getSystemIdleState(1) === "locked";
  const notice = (message: string, kind?: "info" | "warning" | "error"): void =>
    core.send("notice", { message, ...(kind && { kind }) });
  const asks = createCardAsks({
    clock,
    cards,
    voice,
    neighbours,
    notice,
    overlayHeld: () => core.overlays.presenter.overlayHeld(),
    sayCardLost() {
      const options = { language: "en", whenHeld: "keep" } as const;
      void tts.speech.playTtsForText(CARD_LOST_LINE, null, options);
    },
  });
  const plan = createWindowPlan({
    cards,
    voice,
    neighbours,
    approvals,
    asks,
    settings: () => core.settings.getSettings(),
    assistive: () => core.shell.app.isAccessibilitySupportEnabled(),
    isRunLive: core.busy.task,
    isScreenLocked,
    relay(id) {
      if (id === "agent-cancel" || id === "agent-covered") onPlanCancelled();
      core.send("agent:card-action", { id });
    },
  });

  // The plan is then asked about again.
  for (const event of LEFT_EVENTS) powerMonitor.on(event, approvals.stopCountdown);

  const [approveId] = ASK_ANSWERS;
  cards.onCardAnswer(ASK_ANSWERS, ({ id, toggles }) => {
    asks.resolveAgentCardAsk(id === approveId, { gone: true, ticks: toggles });
  });
  for (const id of PLAN_ANSWERS) cards.onCardAnswer([id], () => plan.answer(id));
  cards.onCardPainted(voice.onCardPainted);
  cards.onCardGone((owner, why) => {
    if (owner === ASK_OWNER) asks.cardGone(why);
    if (owner === PLAN_OWNER) plan.gone(why);
  });
  cards.parts.contribute({
    voiceConsent: {
      pending: prompts.pending,
      clear: prompts.clear,
      waitsForPaint: voice.waitsForPaint,
      armOnPaint: (actionIds, words) => voice.armVoiceOnPaint(actionIds, words),
    },
  });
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
  let accountMoves = 0;
  const userReturn = createUserReturn(powerMonitor);
  registerAgentCardIpc({
    ...core,
    plan: { ...plan, show: showPlan },
    notice(message, kind) {
      const tell = () => (kind === "warning" ? warnNow(message, core) : notice(message, kind));
      if (!isScreenLocked()) return tell();
      // Nobody would see how a task ended that the lock has stopped.
      const asked = accountMoves;
      userReturn.whenHere(() => {
        if (asked === accountMoves) tell();
      });
    },
  });

  // A question of a run that has been stopped must not stay on screen.
  sessions.onStart(({ signal }) => {
    signal.addEventListener("abort", () => void asks.resolveAgentCardAsk(false), { once: true });
    plan.makeWay();
  });
  onAccountLeft(core, () => {
    accountMoves++;
    asks.resolveAgentCardAsk(false);
    approvals.revokeAll();
    voice.disarm();
  });

  return {
    ...asks,
    ...createPlanCards(asks, notice),
    approvals,
    isAsking: () =>
      asks.isOpen() ||
      voice.waitsForPaint() ||
      prompts.pending() !== null ||
      attempt(() => neighbours.recordingConsent?.holds()) === true,
    pending: prompts.pending,
    matchConsentPhrase,
    matchCardAnswer,
    spokenAnswerCounts,
    answer({ actionIds }, answer) {
      const isYes = answer === "approve";
      const id = actionIds.find((one) => isConsentId(one) === isYes);
      const planAnswer = PLAN_ANSWERS.find((known) => known === id);
      if (planAnswer) plan.answer(planAnswer, { spoken: true });
      else if (id) asks.resolveAgentCardAsk(id === approveId);
    },
  };
}

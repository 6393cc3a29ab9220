/**
 * NAME     stand-in-agent: a computer-use agent that only keeps track of its runs
 * PURPOSE  Tests offer, stop and change tasks without anything acting on the computer.
 * SCOPE    createStandInAgent. A test calls `begin` where the overlay would start a run.
 */
import {
  matchCardAnswer,
  matchConsentPhrase,
  spokenAnswerCounts,
} from "#main/agents/cua/consent/spoken-consent.ts";
import type { AskLabels } from "#main/agents/cua/consent/card-ask.ts";
import type { CardText } from "#main/agents/cua/screen-control/computer-cards.ts";
import { createExecSessions, type RunControls } from "#main/agents/cua/exec-session/index.ts";
import type { AgentCards } from "#main/moxel/routing/neighbours.ts";
import type { ComputerAgent, TaskEnd } from "#main/moxel/routing/tasks/agent.ts";
import { systemClock } from "#main/shared/clock.ts";

export function createStandInAgent(
  sessions = createExecSessions({ clock: systemClock, stopTyping() {} }),
) {
  const tasks = new Map<string, string>();
  const listeners: ((end: TaskEnd) => void)[] = [];
  /** The texts of the cards that were shown. */
  const asked: string[] = [];
  const activated: string[] = [];
  let answerCard: ((yes: boolean) => void) | null = null;
  let prompt: ReturnType<AgentCards["pending"]> = null;

  function ask(card: CardText | string, labels: AskLabels = {}): Promise<boolean> {
    if (answerCard) return Promise.resolve(false);
    const { text, act = "" }: CardText = typeof card === "string" ? { text: card } : card;
    asked.push(text);
    const { approve = "Allow", deny = "Not now" } = labels;
    prompt = {
      kind: "agent-card",
      actionIds: ["yes", "no"],
      labels: { approve, deny },
      verb: act,
      armedAt: 1, // long ago
    };
    return new Promise((resolve) => (answerCard = resolve));
  }
  function answer(yes: boolean): void {
    answerCard?.(yes);
    answerCard = null;
    prompt = null;
  }

  const agent: ComputerAgent = {
    cards: {
      askAgentCard: (card, _timeoutMs, labels) => ask(card, labels),
      askJobCard: async (text) => ({ yes: await ask(text), permits: ["type"] }),
      resolveAgentCardAsk: answer,
      isOpen: () => answerCard !== null,
      isAsking: () => answerCard !== null,
      pending: () => prompt,
      matchConsentPhrase,
      matchCardAnswer,
      spokenAnswerCounts,
      answer: (_prompt, said) => answer(said === "approve"),
      answerInWords: () => false,
    },
    apps: {
      resolveApp: async (name) => ({
        name,
        bundle: name === "Blender" ? null : `com.test.${name}`,
      }),
      activateApp: async (id) => activated.push(id) > 0,
      appIdsFor: () => null,
    },
    needsYouWait: {
      waiting: () => false,
      closesFor: () => false,
      close: async () => false,
      quietNext() {},
      keepsNote: () => true,
    },
    runHold: { hold() {}, keysUp() {}, typing() {}, release() {} },
    isStarting: () => false,
    unfinishedJob: () => null,
    onRunEnd: (listener) => void listeners.push(listener),
  };

  return {
    agent,
    asked,
    activated,
    sessions,
    /** Starts a run that goes on until it is stopped. */
    begin(task: string): void {
      const untilStopped = (_plan: unknown, { signal }: RunControls) =>
        new Promise<null>((resolve) => signal.addEventListener("abort", () => resolve(null)));
      const session = sessions.startSession([], [], untilStopped, {
        kind: "computer",
        title: task,
      });
      if (!session) throw new Error("Another run drives the input.");
      tasks.set(session.id, task);
      session.signal.addEventListener("abort", () => {
        for (const listener of listeners) listener({ task, outcome: "aborted", reason: "stopped" });
      });
    },
    running: () =>
      sessions
        .listSessions()
        .filter(({ status }) => sessions.canVeto(status))
        .flatMap(({ id }) => tasks.get(id) ?? []),
    answer,
  };
}

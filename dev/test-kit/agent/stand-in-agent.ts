/**
 * NAME     stand-in-agent: a computer-use agent that only keeps track of its runs
 * PURPOSE  Tests offer, stop and change tasks without anything acting on the computer.
 * SCOPE    createStandInAgent. A test calls `begin` where the overlay would start a run.
 */
import { createExecSessions, type RunControls } from "#main/agents/cua/exec-session/index.ts";
import type { RunEnd } from "#main/moxel/gates/after-stop/index.ts";
import type { ComputerAgent } from "#main/moxel/routing/tasks/agent.ts";
import { systemClock } from "#main/shared/clock.ts";

export function createStandInAgent(
  sessions = createExecSessions({ clock: systemClock, stopTyping() {} }),
) {
  const tasks = new Map<string, string>();
  const listeners: ((end: RunEnd) => void)[] = [];
  /** The texts of the cards that were shown. */
  const asked: string[] = [];
  const activated: string[] = [];
  let answerCard: ((yes: boolean) => void) | null = null;

  function ask(text: string): Promise<boolean> {
    if (answerCard) return Promise.resolve(false);
    asked.push(text);
    return new Promise((resolve) => (answerCard = resolve));
  }
  function answer(yes: boolean): void {
    answerCard?.(yes);
    answerCard = null;
  }

  const agent: ComputerAgent = {
    cards: {
      askAgentCard: ask,
      askJobCard: async (text) => ({ yes: await ask(text), permits: ["type"] }),
      resolveAgentCardAsk: answer,
      isAsking: () => answerCard !== null,
      pending: () => null,
      matchConsentPhrase: () => null,
      matchCardAnswer: () => null,
      spokenAnswerCounts: () => false,
      answer: () => {},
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
      keepsNote: () => true,
    },
    runHold: { hold() {}, keysUp() {}, release() {} },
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
      const session = sessions.startSession([], [], untilStopped, { kind: "computer" });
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

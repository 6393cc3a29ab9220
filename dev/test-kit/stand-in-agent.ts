/**
 * NAME     stand-in-agent: a computer-use agent that only keeps track of its runs
 * PURPOSE  Tests offer, stop and change tasks without anything acting on the computer.
 * SCOPE    createStandInAgent. A test calls `begin` where the overlay would start a run.
 */
import type { RunEnd } from "#main/moxel/gates/after-stop/index.ts";
import type { ComputerAgent } from "#main/moxel/routing/tasks/agent.ts";

/**
 * A run lives in `running` from `begin` until `vetoSession` takes it out; nothing here ends a run
 * by itself. Cards share one slot, `answerCard`, so one question can be open at a time.
 */
export function createStandInAgent() {
  const running = new Map<string, string>();
  const listeners: ((end: RunEnd) => void)[] = [];
  /** The texts of the cards that were shown. */
  const asked: string[] = [];
  const activated: string[] = [];
  let answerCard: ((yes: boolean) => void) | null = null;
  let runs = 0;

  function ask(text: string): Promise<boolean> {
    // While a card is open, a second question gets a no at once and its text is not added to
    // `asked`.
    if (answerCard) return Promise.resolve(false);
    asked.push(text);
    // The promise stays open until the test calls `answer`; the stored resolver is also what
    // `isAsking` looks at.
    return new Promise((resolve) => (answerCard = resolve));
  }

  const agent: ComputerAgent = {
    sessions: {
      listSessions: () =>
        [...running.keys()].map((id) => ({ id, kind: "plan", status: "running" })),
      canVeto: (status) => status === "running",
      inputBusy: () => running.size > 0,
      vetoSession(id) {
        const task = running.get(id);
        if (task === undefined) return false;
        running.delete(id);
        // The run is deleted before the listeners hear of its end, so a listener that reads
        // `inputBusy` or `listSessions` no longer finds it.
        for (const listener of listeners) listener({ task, outcome: "aborted", reason: "stopped" });
        return true;
      },
    },
    cards: {
      askAgentCard: ask,
      askJobCard: async (text) => ({ yes: await ask(text), permits: ["type"] }),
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
      // `push` returns the new length, so this is true for each app.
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
    // Ids count up as run-1, run-2, so the same task begun twice makes two runs.
    begin: (task: string) => void running.set(`run-${++runs}`, task),
    running: () => [...running.values()],
    answer(yes: boolean): void {
      // Code that awaits the card goes on after this method has returned, when the slot is already
      // free for another card.
      answerCard?.(yes);
      answerCard = null;
    },
  };
}

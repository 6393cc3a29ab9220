/**
 * NAME     task-delivery: sends an approved task or rewrite to the overlay that starts it
 * PURPOSE  That overlay's page may be loading, after a display change or a crash. What is sent then waits for it.
 * SCOPE    createTaskDelivery, for the tasks feature
 */
import type { VoiceTaskMessage } from "#bridge/types/say.ts";
import { helperDeadline } from "#main/platform/io.ts";
import type { Clock } from "#main/shared/clock.ts";

/** Shorter than an approval is valid, so that a task which had to wait does not ask again. */
export const PAGE_WAIT_MS = 20_000;
const PAGE_POLL_MS = 100;

export interface TaskDelivery {
  /** A task replaces whatever still waits. A rewrite replaces nothing. */
  readonly send: (message: VoiceTaskMessage) => void;
  /** Drops whatever still waits. */
  readonly clear: () => void;
}

export function createTaskDelivery(deps: {
  clock: Pick<Clock, "monotonic" | "after">;
  /** Returns false if the page could not receive it. */
  push: (message: VoiceTaskMessage) => boolean;
  /** Called for a task whose page did not load in time. A rewrite is then read out by its own timeout. */
  notStarted: () => void;
}): TaskDelivery {
  const { clock } = deps;
  const waiting = new Set<VoiceTaskMessage>();

  function deliver(message: VoiceTaskMessage, giveUpAt: number): void {
    if (!waiting.has(message)) return;
    const isSent = deps.push(message);
    if (!isSent && clock.monotonic() < giveUpAt) {
      clock.after(PAGE_POLL_MS, () => deliver(message, giveUpAt));
      return;
    }
    waiting.delete(message);
    if (!isSent && !message.typePayload) deps.notStarted();
  }

  return {
    send(message) {
      if (!message.typePayload) waiting.clear();
      waiting.add(message);
      deliver(message, clock.monotonic() + helperDeadline(PAGE_WAIT_MS));
    },
    clear: () => waiting.clear(),
  };
}

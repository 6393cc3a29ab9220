/**
 * NAME     field-changes: sends changed settings to the main process
 * PURPOSE  A change to a list starts from what the change before it left, even if that is not answered yet.
 * SCOPE    createFieldChanges
 */
import { valueAt } from "#page/lib/common/records.ts";
import { isOk, refusalIn } from "./answers.ts";
import type { StudioPage } from "./page-state.ts";

interface FieldChange {
  path: string;
  /** Works the new value out from the one before. */
  change: (value: unknown) => unknown;
  /** Null until it is sent. */
  answer: Promise<unknown> | null;
}

type FieldChanges = Pick<StudioPage, "setField" | "changeField" | "changesSent"> & {
  /** Sends what still waits, without the answers to the changes before it. */
  sendAll(): void;
};

export function createFieldChanges(page: StudioPage): FieldChanges {
  const { state, studio } = page;
  let lastChange: Promise<unknown> = Promise.resolve();
  /** Changes that wait for the answer to the one before. */
  const waiting = new Set<FieldChange>();
  /** By path: what was sent, until it is answered. */
  const unanswered = new Map<string, unknown>();

  async function setField(path: string, value: unknown): Promise<unknown> {
    unanswered.set(path, value);
    const answer = await page.send(studio.set(path, value));
    if (unanswered.get(path) === value) unanswered.delete(path);
    if (state.st && !isOk(answer)) page.say(refusalIn(answer) || "I couldn’t keep that choice");
    return answer;
  }

  function sendOnce(field: FieldChange): Promise<unknown> {
    if (field.answer) return field.answer;
    waiting.delete(field);
    const { path, change } = field;
    const before = unanswered.has(path)
      ? unanswered.get(path)
      : state.st && valueAt(state.st.spec, path);
    return (field.answer = setField(path, change(before)));
  }

  return {
    setField,
    changeField(path, change) {
      const field: FieldChange = { path, change, answer: null };
      waiting.add(field);
      const sent = lastChange.then(() => sendOnce(field));
      lastChange = sent.catch(() => null); // one that fails holds up neither the next one nor the window
      return sent;
    },
    changesSent: () => lastChange,
    sendAll() {
      for (const field of waiting) void sendOnce(field);
    },
  };
}

/**
 * NAME     confirm: asks the user before a job changes something of theirs
 * PURPOSE  Only a real yes allows the change. No answer is a no.
 * NOTES    An answer that a quit has cut off is asked for again.
 */
import { toText, type UnknownRecord } from "#main/shared/values.ts";
import { NEED_ID } from "#main/shared/video-wire.ts";
import type { Launch, Runner } from "../context.ts";
import { refused, type Refused, type Yes } from "../types.ts";
import { needId } from "./scope.ts";

const WAIT_MS = 10 * 60 * 1000;
const MAX_TEXT = 300;

export async function askFirst(
  { clock, emit, confirms }: Runner,
  { record, signal, answers }: Launch,
  need: UnknownRecord,
): Promise<void> {
  const id = needId(need, NEED_ID);
  const ask = toText(need["ask"]).trim();
  if (!ask) throw new Error("the engine asked a question without words");
  const stageId = toText(need["stage"]);
  const why = toText(need["why"]).slice(0, MAX_TEXT);
  const question = { id, ask: ask.slice(0, MAX_TEXT), why, stageId };
  const isYes = await new Promise<boolean>((resolve) => {
    const cancelTimer = clock.after(WAIT_MS, () => answer(false));
    const onStop = () => answer(false);
    signal.addEventListener("abort", onStop, { once: true });
    confirms.set(record.id, { id, answer });
    emit({ type: "stage-asking", jobId: record.id, stageId, question });

    function answer(yes: boolean): void {
      cancelTimer();
      signal.removeEventListener("abort", onStop);
      confirms.delete(record.id);
      resolve(yes);
    }
  });
  answers.set(id, isYes);
}

export type ConfirmAnswer =
  | { jobId: string; askId: string; approved: false }
  | { jobId: string; askId: string; approved: boolean; via: Yes };

export function onConfirmAnswer(
  { confirms }: Runner,
  { jobId, askId, approved }: ConfirmAnswer,
): { ok: true } | Refused {
  const question = confirms.get(jobId);
  if (question?.id !== askId) return refused("no question is waiting");
  question.answer(approved);
  return { ok: true };
}

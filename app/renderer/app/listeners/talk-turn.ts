/**
 * NAME     talk-turn: shows a spoken turn's question and answer
 * PURPOSE  A spoken exchange can be read afterwards like a typed one.
 * SCOPE    startTalkTurns
 */
import {
  conversation,
  type Exchange,
  finishExchange,
  isReplaced,
  saidAnswer,
  startExchange,
  streamToken,
} from "../exchanges.ts";
import { dropEmptyAnswer, paintAnswer, paintQuestion } from "../talk-page.ts";

export function startTalkTurns(): void {
  const { ov } = window;
  let exchange: Exchange | null = null;
  /** A question is shown whose answer has not ended. */
  let isOpen = false;
  ov.on("moxel:talk:transcript", (turn) => {
    const { transcript }: { transcript?: unknown } = Object(turn);
    const words = typeof transcript === "string" ? transcript.trim() : "";
    if (!words) return; // nothing was heard, and the previous answer may still be ending
    isOpen = true;
    exchange = startExchange("moxel", words);
    paintQuestion();
  });
  ov.on("moxel:talk:answer:token", ({ text }) => {
    if (isReplaced(exchange)) return;
    streamToken(text);
    paintAnswer();
  });
  ov.on("moxel:talk:answer:done", ({ text = saidAnswer(conversation.streamBuffer) }) => {
    if (!isOpen) return;
    isOpen = false;
    if (isReplaced(exchange)) return;
    conversation.streamBuffer = text;
    finishExchange(text ? undefined : "stopped");
    paintAnswer();
    // The turn was stopped, or Moxel did or only drew something.
    if (!text) dropEmptyAnswer();
  });
}

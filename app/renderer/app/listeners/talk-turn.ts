/**
 * NAME     talk-turn: shows a spoken turn's question and answer
 * PURPOSE  A spoken exchange can be read afterwards like a typed one.
 * SCOPE    startTalkTurns
 */
import { finishExchange, startExchange, streamToken } from "../exchanges.ts";
import { paintAnswer, paintQuestion } from "../talk-page.ts";

export function startTalkTurns(): void {
  const { ov } = window;
  let hasWords = false;
  ov.on("moxel:talk:transcript", (turn) => {
    const { transcript }: { transcript?: unknown } = Object(turn);
    const words = typeof transcript === "string" ? transcript.trim() : "";
    if (!words) return; // nothing was heard, and the previous answer may still be ending
    hasWords = false;
    startExchange("moxel", words);
    paintQuestion();
  });
  ov.on("moxel:talk:answer:token", ({ text }) => {
    hasWords ||= text !== "";
    streamToken(text);
    paintAnswer();
  });
  const end = (): void => {
    if (!hasWords) return;
    hasWords = false;
    finishExchange();
    paintAnswer();
  };
  ov.on("moxel:talk:answer:point", end); // a turn that draws ends here as well
  ov.on("moxel:talk:answer:done", end);
}

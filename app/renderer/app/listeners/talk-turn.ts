/**
 * NAME     talk-turn: a spoken turn's words and answer
 * PURPOSE  what was said aloud can be read afterwards like what was typed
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
    hasWords = false;
    if (!words) return;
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

/**
 * NAME     run-cards: the questions of a screen-control run
 * PURPOSE  A question that nobody answers ends the run. Told as a no, it would be asked again and again.
 * SCOPE    createRunCards
 */
import type { Clock } from "#main/shared/clock.ts";
import { CU_LIMITS } from "../computer-loop/limits.ts";
import type { RunCards } from "../computer-loop/types.ts";
import { askedInWords, asksForWords } from "../screen-control/computer-cards.ts";
import type { CardAsks } from "./card-ask.ts";

const STEP_MS = CU_LIMITS.stepAskMs;
/** The run itself gives up before, and can tell that from a Stop. */
const PAUSE_MS = CU_LIMITS.awayWaitMs + 60_000;

export function createRunCards({
  cards,
  clock,
  talkKeys,
}: {
  cards: Pick<CardAsks, "askAgentCard" | "askForWords" | "resolveAgentCardAsk">;
  clock: Pick<Clock, "monotonic">;
  /** As the user reads them. */
  talkKeys: string;
}): RunCards {
  let isAsking = false;
  async function until<T>(answer: Promise<T>): Promise<T> {
    isAsking = true;
    return answer.finally(() => (isAsking = false));
  }
  const ask = (...card: Parameters<typeof cards.askAgentCard>): Promise<boolean> =>
    until(cards.askAgentCard(...card));
  return {
    askStep: (text, labels) => ask(text, STEP_MS, labels),
    async askPause(text) {
      const labels = { approve: "Carry on", deny: "Stop" };
      return (await ask(text, PAUSE_MS, labels)) ? "continue" : "stop";
    },
    async askQuestion(text) {
      const askedAt = clock.monotonic();
      const card = `${text}\nHold ${talkKeys} and say your answer.`;
      const words = asksForWords(text) ? await until(cards.askForWords(card, STEP_MS)) : undefined;
      if (words) return { yes: false, words };
      const question = { ...askedInWords(text), text };
      const yes =
        words === undefined && (await ask(question, STEP_MS, { approve: "Yes", deny: "No" }));
      const hasTimedOut = !yes && clock.monotonic() - askedAt >= STEP_MS;
      return hasTimedOut ? null : { yes };
    },
    // A run that ends must not take down the question of the next one.
    dismiss() {
      if (isAsking) cards.resolveAgentCardAsk(false);
    },
  };
}

/**
 * NAME     plan-question: asks what the words of a task left open, such as "Which Ann?"
 * PURPOSE  The question stays for as long as the user's next words count as its answer.
 * SCOPE    createPlanQuestion, for the agent's wiring
 */
import { NOTE_LIVE_MS } from "#main/moxel/gates/after-stop/index.ts";
import { ANSWERS, type ShownCard } from "#main/overlay/card-desk/contract.ts";
import type { CardDesk } from "#main/overlay/card-desk/index.ts";

/** Shows the question of the latest plan. Null if it has none. */
export type TellPlanQuestion = (question: string | null) => void;

export function createPlanQuestion(deps: {
  ask: CardDesk["ask"];
  /** As the user reads them. */
  talkKeys: string;
}): TellPlanQuestion {
  let shown: ShownCard | null = null;
  return (question) => {
    shown?.close();
    shown =
      question === null
        ? null
        : deps.ask({
            owner: ANSWERS, // the user's next words end it
            rank: "question",
            card: {
              icon: "hand.raised.fill",
              text: `${question}\nHold ${deps.talkKeys} and say your answer.`,
              actions: [{ id: "plan-question-later", label: "Not now" }],
              timeoutMs: NOTE_LIVE_MS,
            },
          });
  };
}

/**
 * NAME     typed-questions: what was typed while an answer is still being written
 * PURPOSE  each question gets its turn and none is lost, but "stop" never waits, and is nobody's question
 * SCOPE    createTypedQuestions, for the home surface
 */
import { isStopRequest } from "#main/moxel/gates/after-stop/stop-words.ts";

const QUEUE_MAX = 3;

export interface TypedQuestions {
  /** False when there is no room for them. */
  take: (words: string) => boolean;
  /** The lane is free. */
  next: () => void;
  /** None of them is asked any more. */
  clear: () => void;
}

export function createTypedQuestions(deps: {
  isBusy: () => boolean;
  ask: (words: string, how?: { waited: true }) => unknown;
  /** Ends the answer that is being written, said or drawn. */
  stop: (words: string) => void;
}): TypedQuestions {
  let waiting: string[] = [];
  return {
    take(words) {
      if (isStopRequest(words) || /^cancel\W*$/i.test(words)) {
        waiting = [];
        deps.stop(words);
      } else if (!deps.isBusy()) deps.ask(words);
      else if (waiting.length < QUEUE_MAX) waiting.push(words);
      else return false;
      return true;
    },
    next() {
      const words = deps.isBusy() ? undefined : waiting.shift();
      if (words !== undefined) deps.ask(words, { waited: true });
    },
    clear() {
      waiting.length = 0;
    },
  };
}

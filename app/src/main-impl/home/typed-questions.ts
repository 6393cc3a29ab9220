/**
 * NAME     typed-questions: what was typed while an answer is still being written
 * PURPOSE  each question gets its turn and none is lost, but "stop" never waits
 * SCOPE    createTypedQuestions, for the home surface
 */
const QUEUE_MAX = 3;
const STOP = /^(?:please )?(?:stop|cancel)(?: it| that| now)?[.!]*$/i;

export interface TypedQuestions {
  take: (words: string) => void;
  /** The lane is free. */
  next: () => void;
  /** None of them is asked any more. */
  clear: () => void;
}

export function createTypedQuestions(deps: {
  isBusy: () => boolean;
  ask: (words: string) => unknown;
  /** Cuts the answer that is being written. */
  stop: () => void;
  /** There is no room for it: it stays in the typing box. */
  keep: (words: string) => void;
}): TypedQuestions {
  let waiting: string[] = [];
  return {
    take(words) {
      if (!deps.isBusy()) deps.ask(words);
      else if (STOP.test(words)) {
        waiting = [];
        deps.stop();
      } else if (waiting.length < QUEUE_MAX) waiting.push(words);
      else deps.keep(words);
    },
    next() {
      const words = deps.isBusy() ? undefined : waiting.shift();
      if (words !== undefined) deps.ask(words);
    },
    clear() {
      waiting.length = 0;
    },
  };
}

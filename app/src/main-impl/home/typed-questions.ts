/**
 * NAME     typed-questions: queues questions that are typed while an answer is being written
 * PURPOSE  Each question gets its turn. "Stop" is handled at once and is never sent as a question.
 * SCOPE    createTypedQuestions, for the home surface.
 */
import { isTypedStop } from "#main/moxel/gates/after-stop/stop-words.ts";
import { routeTyped } from "#page/lib/moxel/script/typed-words.ts";

const TYPED_QUEUE_MAX = 3;

export interface TypedQuestions {
  /** Returns false if the queue is full. */
  take: (words: string) => boolean;
  /** Returns the question as it was typed here, or "" if it came from elsewhere. */
  typedAs: (question: string) => string;
  /** Call when an answer has ended. */
  next: () => void;
  /** Drops the queued questions. */
  clear: () => void;
}

export function createTypedQuestions(deps: {
  isBusy: () => boolean;
  isRunLive: () => boolean;
  ask: (words: string, how?: { waited: true }) => unknown;
  /** Stops the answer that is being written, spoken or drawn, and every live task. */
  stop: (words: string) => void;
}): TypedQuestions {
  let waiting: string[] = [];
  /** The last questions. One about a folder reaches the lane late, or never, and the next one can overtake it. */
  let asked: string[] = [];

  function ask(words: string, how?: { waited: true }): void {
    asked = [...asked, words].slice(-TYPED_QUEUE_MAX);
    deps.ask(words, how);
  }

  function stopTyped(words: string): void {
    waiting = [];
    deps.stop(words);
  }

  /** Queues a question that was typed during an answer. Returns false if the queue is full. */
  function holdTyped(words: string): boolean {
    if (waiting.length >= TYPED_QUEUE_MAX) return false;
    waiting.push(words);
    return true;
  }

  return {
    typedAs: (question) => asked.findLast((one) => routeTyped(one).text === question) ?? "",
    take(words) {
      if (isTypedStop(words, { runLive: deps.isRunLive(), streaming: deps.isBusy() })) {
        stopTyped(words);
      } else if (deps.isBusy()) return holdTyped(words);
      else ask(words);
      return true;
    },
    next() {
      // A question about a folder may be answered without ever occupying the lane.
      while (!deps.isBusy()) {
        const words = waiting.shift();
        if (words === undefined) return;
        ask(words, { waited: true });
      }
    },
    clear() {
      asked = [];
      waiting.length = 0;
    },
  };
}

/**
 * NAME     typed-questions: queues questions that are typed while an answer is being written
 * PURPOSE  Each question gets its turn. "Stop" is handled at once and is never sent as a question.
 * SCOPE    createTypedQuestions, for the home surface.
 */
import { isTypedStop } from "#main/moxel/gates/after-stop/stop-words.ts";
import type { Question } from "#main/moxel/question/question.ts";
import { routeTyped } from "#page/lib/moxel/script/typed-words.ts";

const TYPED_QUEUE_MAX = 3;

export interface TypedQuestions {
  /** Returns false if the queue is full. `added`: the end of the words, which may be a "stop" typed after an old question. */
  take: (words: string, added?: string) => boolean;
  /** Returns the question as it was typed here, or "" if it came from elsewhere. */
  typedAs: (question: string) => string;
  /** The question whose answer has not begun (its folder may still be being read) and the queued ones, as one text. */
  unanswered: () => string;
  /** Call when an answer begins, fails or ends. */
  answered: () => void;
  /** Call when an answer has ended. */
  next: () => void;
  /** Drops the queued questions, and returns them as one text. */
  clear: () => string;
}

export function createTypedQuestions(deps: {
  isBusy: () => boolean;
  isRunLive: () => boolean;
  /** The promise resolves later than the question begins to occupy the lane, if it does. */
  ask: (words: string, queued?: Question) => Promise<unknown> | undefined;
  /** Offers the words to the card that asks something. See `AnswerParts`. */
  answerCard: (words: string) => Promise<object | null> | null;
  /** Makes the record of a question that has to wait. */
  record: (words: string) => Question;
  /** Stops the answer that is being prepared, written, spoken or drawn, and every live task. */
  stop: (words: string, how: { isAnswering: boolean }) => void;
}): TypedQuestions {
  let waiting: { words: string; question: Question }[] = [];
  /** The last questions. One about a folder reaches the lane late, or never, and the next one can overtake it. */
  let asked: string[] = [];
  /** A question from the queue whose folder is being read. The next question would end that. */
  let reading: Promise<unknown> | null = null;
  let unanswered = "";
  const isAnswering = () => deps.isBusy() || reading !== null;

  function ask(words: string, queued?: Question): Promise<unknown> | undefined {
    asked = [...asked, words].slice(-TYPED_QUEUE_MAX);
    const answer = deps.ask(words, queued);
    unanswered = answer ? words : "";
    const forget = (): void => {
      // A question about a folder gets here as soon as that is read, and is only then sent.
      if (unanswered === words && !deps.isBusy()) unanswered = "";
    };
    answer?.then(forget, forget);
    return answer;
  }

  function next(): void {
    while (!deps.isBusy() && !reading) {
      const first = waiting.shift();
      if (!first) return;
      const answer = ask(first.words, first.question);
      if (!answer || deps.isBusy()) continue;
      const goOn = (): void => {
        if (reading !== read) return; // stopped meanwhile
        reading = null;
        next(); // it may have been answered without ever occupying the lane
      };
      const read = answer.then(goOn, goOn);
      reading = read;
    }
  }

  function stopTyped(words: string, isAnswering: boolean): void {
    waiting = [];
    reading = null; // a search for the folder can take long to end
    deps.stop(words, { isAnswering });
  }

  /** Asks the question, or queues it during an answer. Returns false if the queue is full. */
  function askInTurn(words: string): boolean {
    if (!isAnswering()) {
      void ask(words);
      return true;
    }
    if (waiting.length >= TYPED_QUEUE_MAX) return false;
    waiting.push({ words, question: deps.record(words) });
    return true;
  }

  return {
    typedAs: (question) =>
      asked.findLast((one) => routeTyped(one).text.trim() === question.trim()) ?? "",
    take(words, added = "") {
      const now = { runLive: deps.isRunLive(), streaming: isAnswering() };
      const stop = [words, added].find((one) => isTypedStop(one, now));
      if (stop !== undefined) {
        stopTyped(stop, now.streaming);
        return true;
      }
      const answered = deps.answerCard(words);
      if (!answered) return askInTurn(words);
      void answered.then((isDone) => isDone ?? askInTurn(words));
      return true;
    },
    unanswered: () => [unanswered, ...waiting.map(({ words }) => words)].join(" ").trimStart(),
    answered() {
      unanswered = "";
    },
    next,
    clear() {
      const dropped = waiting.map(({ words }) => words).join(" ");
      asked = [];
      waiting = [];
      reading = null;
      return dropped;
    },
  };
}

import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import { deferred } from "#main/shared/async.ts";
import { createTypedQuestions } from "./typed-questions.ts";

const settled = () => new Promise((done) => setImmediate(done));
const FOLDER = "What is in my letters folder?";

/** `answer` is called with each question that is asked. */
function setUp(answer: (words: string) => Promise<unknown> | undefined = () => undefined) {
  const asked: string[] = [];
  const lane = { isBusy: false };
  const stop = vi.fn();
  const answerCard = vi.fn((_words: string): Promise<object | null> | null => null);
  const questions = createTypedQuestions({
    record: (words) => createQuestions(createTestClock()).open({ by: "typing", words }),
    isRunLive: () => false,
    isBusy: () => lane.isBusy,
    ask(words) {
      asked.push(words);
      return answer(words);
    },
    answerCard,
    stop,
  });
  return { ...questions, asked, lane, stop, answerCard };
}

test("queues questions typed during an answer, and handles a stop at once", () => {
  const { take, next, unanswered, asked, lane, stop } = setUp(() => void (lane.isBusy = true));
  const answered = () => {
    lane.isBusy = false;
    next();
  };
  const kept = ["a", "b", "Stop the music?", "d", "e"].filter((words) => !take(words));
  expect([asked, kept]).toEqual([["a"], ["e"]]);
  expect(unanswered()).toBe("b Stop the music? d"); // what comes back after a sign-out
  answered();
  answered();
  expect(asked).toEqual(["a", "b", "Stop the music?"]);
  take("Stop!");
  answered();
  take("please stop talking"); // a finished answer may still be being spoken
  expect([asked.length, stop.mock.calls.length]).toEqual([3, 2]);
});

test("an answer to a card doesn't wait for the answer that is being written", async () => {
  const { take, next, asked, lane, answerCard } = setUp();
  lane.isBusy = true;
  answerCard.mockReturnValueOnce(Promise.resolve({}));
  take("Yes, send it");
  answerCard.mockReturnValueOnce(Promise.resolve(null));
  take("No, make it friendlier"); // declines the card, and asks for something
  await settled();
  lane.isBusy = false;
  next();
  expect(asked).toEqual(["No, make it friendlier"]);
});

test("a queued question about a folder is answered before the next one, which would end its read", async () => {
  const read = deferred<void>();
  const { take, next, asked, lane } = setUp((words) =>
    words === FOLDER ? read.promise : undefined,
  );
  lane.isBusy = true;
  take(FOLDER);
  take("Who is Ada?");
  lane.isBusy = false;
  next();
  take("Where is she?");
  expect(asked).toEqual([FOLDER]);
  read.resolve();
  await expect.poll(() => asked.slice(1)).toEqual(["Who is Ada?", "Where is she?"]);
});

test.each([
  { name: "read, until its answer begins", isSent: true, left: FOLDER },
  { name: "not found, until the user is told", isSent: false, left: "" },
])("a question is unanswered while its folder is $name", async ({ isSent, left }) => {
  const read = deferred<void>();
  const { take, unanswered, answered, lane } = setUp(() => read.promise);
  take(FOLDER);
  expect(unanswered()).toBe(FOLDER);
  lane.isBusy = isSent;
  read.resolve();
  await read.promise;
  expect(unanswered()).toBe(left);
  answered();
  expect(unanswered()).toBe("");
});

test("a stop does not wait for the folder of a queued question", () => {
  const { take, next, asked, lane } = setUp(() => deferred<void>().promise); // the system asks the user first
  lane.isBusy = true;
  take(FOLDER);
  lane.isBusy = false;
  next();
  take("stop");
  take("Who is Ada?");
  expect(asked).toEqual([FOLDER, "Who is Ada?"]);
});

test("an answer that fails gives back only the question that it was for", () => {
  const { take, typedAs } = setUp(async () => {}); // a folder is read before the question is asked
  take("Moxel, what is in my letters folder?");
  take("Who is Ada?"); // overtakes it
  expect(typedAs("asked in the main window")).toBe("");
  expect(typedAs("what is in my letters folder?")).toBe("Moxel, what is in my letters folder?");
});

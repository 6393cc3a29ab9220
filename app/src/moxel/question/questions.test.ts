/*
 * Checks how the question store hands over the current question and what it keeps of earlier ones.
 * A test opens or answers questions, writes to the returned exchange as a streamed answer would,
 * and then reads the history, the exchanges or the secrets. The store holds that same exchange
 * object, so later writes show up without another call.
 */
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createQuestions, HISTORY_MAX } from "./questions.ts";

const LESSON = "[LANG:en]\n```moxel\n[STEP:The sides]\n[NARRATE:This side is the longest.]\n```";

test("a question stays current until the next one begins, which aborts it", () => {
  const questions = createQuestions(createTestClock());
  const first = questions.open({ by: "keys" });
  questions.begin(first);
  const onBegin = vi.fn(() => expect(first.signal.aborted).toBe(true));
  // Added after the first `begin`, so the listener hears of the queued question alone.
  questions.onBegin(onBegin);
  const queued = questions.open({ by: "typing", words: "Why?" });
  expect(questions.current()).toBe(first);
  expect(first.signal.aborted).toBe(false);
  questions.begin(queued);
  expect(questions.current()).toBe(queued);
  expect(onBegin).toHaveBeenCalledExactlyOnceWith(queued, {});
});

test("remembers an answer as far as it was written, and no question without one", () => {
  const questions = createQuestions(createTestClock());
  questions.answering({ words: "Explain Pythagoras" }).written = LESSON;
  // Nothing is written here, so the user's turn is dropped as well and the history has no empty
  // reply.
  questions.answering({ words: "Never mind" });
  questions.answering({ words: "Which side?" }).written += "The one opp";
  const asked = (content: string) => ({ role: "user", content });
  const answered = (content: string) => ({ role: "assistant", content });
  const rest = [asked("Which side?"), answered("The one opp")];
  expect(questions.history()).toEqual([asked("Explain Pythagoras"), answered(LESSON), ...rest]);
  const plain = answered("[LANG:en]This side is the longest.");
  expect(questions.history({ plain: true })).toEqual([asked("Explain Pythagoras"), plain, ...rest]);
});

test("a guide is remembered by the line that announced it where its script can't go along, or isn't written yet", () => {
  const questions = createQuestions(createTestClock());
  const overview = "To send this, press Share.";
  const written = "[LANG:en]\n```moxel\n[TARGET:n1:Share]\n```";
  const answers = [{ written }, { overview, written }, { overview }];
  for (const answer of answers) Object.assign(questions.answering({ words: "How?" }), answer);
  const told = (plain: boolean) =>
    questions.history({ plain }).flatMap(({ role, content }) => (role === "user" ? [] : content));
  expect(told(false)).toEqual([written, written, overview]);
  // The first answer is all script and has no overview, so its plain form is empty and it drops
  // out. The third has no language tag because nothing was written to take one from.
  expect(told(true)).toEqual([`[LANG:en]${overview}`, overview]);
});

test("what was done in an app goes along like an answer", () => {
  const questions = createQuestions(createTestClock());
  questions.answering({ words: "Reply to Ada" }).done = "Done in Mail.";
  const told = { role: "assistant", content: "Done in Mail." };
  expect([questions.history()[1], questions.history({ plain: true })[1]]).toEqual([told, told]);
});

test("keeps the latest exchanges with the secrets that came up in them, for one account only", () => {
  const questions = createQuestions(createTestClock());
  const old = questions.open({ by: "keys", words: "What is the code?" });
  old.secrets.set("482913", "code");
  // The exchange shares the question's secrets map. This question never becomes current, so its
  // code is listed through the exchange alone.
  questions.answering(old).written = "It is on your screen.";
  expect(questions.secrets().get("482913")).toBe("code");
  // With the first answer this makes 21 exchanges, one more than the limit, so the oldest goes and
  // takes its code with it.
  for (let count = 0; count < HISTORY_MAX; count += 1)
    questions.answering({ words: "And now?" }).written = "Nothing new.";
  expect(questions.exchanges()).toHaveLength(HISTORY_MAX);
  expect(questions.secrets().size).toBe(0);

  const late = questions.answering({ words: "Who am I?" });
  // Clearing swaps in a new list. The caller still holds `late`, but what it writes there no
  // longer reaches the store.
  questions.clear();
  late.written = "You are Ada.";
  expect(questions.exchanges()).toEqual([]);
});

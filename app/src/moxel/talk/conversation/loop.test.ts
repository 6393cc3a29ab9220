/*
 * Feeds a `ConversationLoop` with speech events and checks what it asks the model, says and emits.
 * In these tests `eagerEnd` starts a model call before the user is known to have finished,
 * `turnEnd` adopts that call or replaces it, and `turnStart` interrupts a reply. The tests stream
 * and settle the entries of `calls` by hand, then read `replies` for what was said. `settle` lets
 * pending promise callbacks run before the assertions.
 */
import { setImmediate as settle } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { createConversationKit } from "#dev/test-kit/conversation.ts";
import { ConversationLoop } from "./loop.ts";

function setUp() {
  const kit = createConversationKit();
  const loop = new ConversationLoop({ ...kit, firstTurnId: "first" });
  // The spy still calls the real `emit`, and its list of calls grows as the test goes on, so
  // `events` can be read at any point.
  const emitted: unknown[][] = vi.spyOn(loop, "emit").mock.calls;
  const events = (name: string) =>
    emitted.filter(([event]) => event === name).map(([, payload]) => payload);
  return { ...kit, loop, events };
}

type Kit = ReturnType<typeof setUp>;

test("a speculation with the same words is adopted, and only then spoken", async () => {
  const { stt, calls, replies, events } = setUp();
  stt.emit("eagerEnd", "hola  moxel");
  // Starts no second call while the first speculation is pending, as the single entry in `calls`
  // shows at the end.
  stt.emit("eagerEnd", "something else");
  calls[0]?.onDelta("[LANG:es] Buenos");
  expect(replies).toEqual([]);
  // Differs from the guess in case and spacing only, which still counts as the same words.
  stt.emit("turnEnd", "Hola Moxel");
  calls[0]?.onDelta(" días.");
  calls[0]?.resolve("[LANG:es] Buenos días.");
  await settle();
  expect(calls).toHaveLength(1);
  expect(replies).toMatchObject([{ said: "Buenos días.", isEnded: true, language: "es" }]);
  expect(events("reply:start")).toMatchObject([{ userText: "Hola Moxel", turnId: "first" }]);
});

test.each(["mismatch", "resumed", "empty-turn"])(
  "a speculation dropped as %s is never spoken",
  async (reason) => {
    const { stt, calls, replies, events } = setUp();
    stt.emit("eagerEnd", "delete it");
    calls[0]?.onDelta("Deleted.");
    if (reason === "resumed") stt.emit("turnResume");
    if (reason === "empty-turn") stt.emit("turnEnd", " ");
    // In the "mismatch" case this line is what drops the speculation. In the other two it is
    // already gone, and the reason must not be reported again.
    stt.emit("turnEnd", "delete it later");
    // The dropped call fails late, and that must not surface as `reply:error`.
    calls[0]?.reject(new Error("aborted"));
    calls[1]?.onDelta("Later.");
    await settle();
    expect(events("speculation:dropped")).toEqual([{ reason }]);
    // Both calls carry the id "first", so a dropped speculation does not use up the turn's id.
    expect(calls.map(({ signal, turnId }) => [signal.aborted, turnId])).toEqual([
      [true, "first"],
      [false, "first"],
    ]);
    expect([replies.map(({ said }) => said), events("reply:error")]).toEqual([["Later."], []]);
  },
);

test("speech cuts a reply that is being heard, and its late text is dropped", async () => {
  const { stt, calls, replies, events, loop } = setUp();
  // The id given with the words wins over `firstTurnId`, so the reply starts as "batch".
  const facts = {
    text: "hi",
    turnId: "batch",
    language: null,
    languageSource: null,
    durationMs: 0,
  };
  stt.emit("turnEnd", "hi", facts);
  calls[0]?.onDelta("One");
  // Without this the reply would count as unheard, and `turnStart` would silence it but leave its
  // call running.
  loop.replyHeard();
  stt.emit("turnStart");
  calls[0]?.onDelta(" two");
  calls[0]?.resolve("One two");
  await settle();
  expect([loop.speaking, calls[0]?.signal.aborted]).toEqual([false, true]);
  expect(replies).toMatchObject([{ said: "One", isEnded: false, isSilenced: true }]);
  expect(events("reply:done")).toEqual([{ gen: 1, reason: "superseded" }]);
  expect(events("reply:start")).toMatchObject([{ turnId: "batch" }]);
});

test.each([
  { reply: "has not been heard", isHeard: false, asked: "Can you tell me the time?", messages: 1 },
  { reply: "is being heard", isHeard: true, asked: "the time?", messages: 2 },
])(
  "what is said while the reply $reply is answered as “$asked”",
  ({ isHeard, asked, messages }) => {
    const { stt, calls, loop } = setUp();
    stt.emit("turnStart");
    stt.emit("turnEnd", "Can you tell me");
    if (isHeard) loop.replyHeard();
    stt.emit("turnStart");
    stt.emit("eagerEnd", "the time?");
    // Repeats the words of the `eagerEnd` before it, so no third call is made.
    stt.emit("turnEnd", "the time?");
    expect(calls.map(({ text }) => text)).toEqual(["Can you tell me", asked]);
    // An unheard reply leaves one message: both calls share an id, and the second carries the
    // joined words. A heard reply makes the next words a message of their own, with a second id.
    expect(new Set(calls.map(({ turnId }) => turnId)).size).toBe(messages);
  },
);

test.each([
  { ends: "was only a cough", end: ({ stt }: Kit) => stt.emit("turnEnd", "") },
  { ends: "goes on and on", end: ({ loop }: Kit) => loop.release() },
])("a reply waits for a sound that $ends, and is then said from its beginning", ({ end }) => {
  const kit = setUp();
  const { stt, calls, replies } = kit;
  stt.emit("turnEnd", "What time is it?");
  calls[0]?.onDelta("It is ");
  stt.emit("turnStart");
  // Arrives while the reply is silenced and must be kept: "It is " and "noon." are then said
  // together in a second reply, from the same call.
  calls[0]?.onDelta("noon.");
  expect(replies).toMatchObject([{ said: "It is ", isSilenced: true }]);
  end(kit);
  expect([replies[1]?.said, calls[0]?.signal.aborted]).toEqual(["It is noon.", false]);
});

test("a failed speculation is reported only once it is adopted, and its reply still ends", async () => {
  const { stt, calls, replies, events, loop } = setUp();
  const error = new Error("over the limit");
  stt.emit("eagerEnd", "hi");
  calls[0]?.reject(error);
  await settle();
  expect(events("reply:error")).toEqual([]);
  // Adopts a call that has already failed, and only now may the error be told.
  stt.emit("turnEnd", "hi");
  await settle();
  expect(events("reply:error")).toEqual([{ gen: 1, error }]);
  expect(replies).toMatchObject([{ said: "", isEnded: true }]);
  replies[0]?.onDone();
  expect(loop.speaking).toBe(false);
});

test("a stopped loop takes no more turns", () => {
  const { stt, calls, loop } = setUp();
  loop.stop();
  // The second stop must do nothing: the expected `[[]]` is a single `close` call without
  // arguments.
  loop.stop();
  stt.emit("turnEnd", "hi");
  loop.submitText("hi");
  expect([calls, stt.close.mock.calls]).toEqual([[], [[]]]);
});

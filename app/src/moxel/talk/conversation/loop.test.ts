import { setImmediate as settle } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { createConversationKit } from "#dev/test-kit/conversation.ts";
import { ConversationLoop } from "./loop.ts";

function setUp() {
  const kit = createConversationKit();
  const voice = {
    voiceId: "base",
    voiceFor: (language: string) => (language === "es" ? "lucia" : null),
  };
  const loop = new ConversationLoop({ ...kit, voice, firstTurnId: "first" });
  const emitted: unknown[][] = vi.spyOn(loop, "emit").mock.calls;
  const events = (name: string) =>
    emitted.filter(([event]) => event === name).map(([, payload]) => payload);
  return { ...kit, loop, events };
}

test("a speculation with the same words is adopted, and only then spoken", async () => {
  const { stt, calls, contexts, events } = setUp();
  stt.emit("eagerEnd", "hola  moxel");
  stt.emit("eagerEnd", "something else");
  calls[0]?.onDelta("[LANG:es] Buenos");
  expect(contexts).toEqual([]);
  stt.emit("turnEnd", "Hola Moxel");
  calls[0]?.onDelta(" días.");
  calls[0]?.resolve("[LANG:es] Buenos días.");
  await settle();
  expect(calls).toHaveLength(1);
  expect(contexts).toMatchObject([
    { said: "Buenos días.", isEnded: true, language: "es", voiceId: "lucia", turnId: "first" },
  ]);
  expect(events("assistant:final")).toEqual([
    { gen: 1, text: "Buenos días.", raw: "[LANG:es] Buenos días.", language: "es" },
  ]);
});

test.each(["mismatch", "resumed", "empty-turn"])(
  "a speculation dropped as %s is never spoken",
  async (reason) => {
    const { stt, calls, contexts, events } = setUp();
    stt.emit("eagerEnd", "delete it");
    calls[0]?.onDelta("Deleted.");
    if (reason === "resumed") stt.emit("turnResume");
    if (reason === "empty-turn") stt.emit("turnEnd", " ");
    stt.emit("turnEnd", "delete it later");
    calls[0]?.reject(new Error("aborted"));
    calls[1]?.onDelta("Later.");
    await settle();
    expect(events("speculation:dropped")).toEqual([{ reason }]);
    expect(calls.map(({ signal, turnId }) => [signal.aborted, turnId])).toEqual([
      [true, "first"],
      [false, "first"],
    ]);
    expect([contexts.map(({ said }) => said), events("reply:error")]).toEqual([["Later."], []]);
  },
);

test("speech cuts a reply, whose late text and audio are dropped", async () => {
  const { stt, calls, contexts, events, loop } = setUp();
  const facts = {
    text: "hi",
    turnId: "batch",
    language: null,
    languageSource: null,
    durationMs: 0,
  };
  stt.emit("turnEnd", "hi", facts);
  calls[0]?.onDelta("One");
  stt.emit("turnStart");
  calls[0]?.onDelta(" two");
  contexts[0]?.onChunk?.(Uint8Array.of(1));
  calls[0]?.resolve("One two");
  await settle();
  expect([loop.speaking, calls[0]?.signal.aborted]).toEqual([false, true]);
  expect(contexts).toMatchObject([{ said: "One", turnId: "batch" }]);
  expect(events("reply:done")).toEqual([{ gen: 1, reason: "superseded" }]);
  expect([events("reply:chunk"), events("assistant:final")]).toEqual([[], []]);
});

test("a failed speculation is reported only once it is adopted, and its reply still ends", async () => {
  const { stt, calls, contexts, events, loop } = setUp();
  const error = new Error("over the limit");
  stt.emit("eagerEnd", "hi");
  calls[0]?.reject(error);
  await settle();
  expect(events("reply:error")).toEqual([]);
  stt.emit("turnEnd", "hi");
  await settle();
  expect(events("reply:error")).toEqual([{ gen: 1, error }]);
  expect(contexts).toMatchObject([{ said: "", isEnded: true }]);
  contexts[0]?.onDone?.("done");
  expect(loop.speaking).toBe(false);
});

test("a stopped loop takes no more turns", () => {
  const { stt, calls, loop } = setUp();
  loop.stop();
  loop.stop();
  stt.emit("turnEnd", "hi");
  loop.submitText("hi");
  expect([calls, stt.close.mock.calls]).toEqual([[], [[]]]);
});

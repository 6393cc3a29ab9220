import { beforeEach, expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { finalizeAnswerText } from "./gates/final-text.ts";
import { inlineCorpus } from "./gates/inline-corpus.ts";
import { passUndecided } from "./gates/pass-hold.ts";
import { type AnswerIpcDeps, registerAnswerIpc } from "./ipc/answer.ts";
import { answerPrompt } from "./prompt.ts";

const channels = createTestChannels();
const lane = vi.fn<AnswerIpcDeps["answerLane"]>();
const folderAsk = vi.fn<AnswerIpcDeps["takeTyped"]>();
const cancelFolder = vi.fn<() => void>();
const runs = { active: new AbortController(), cue: new AbortController() };
registerAnswerIpc({
  channels: channels.registry,
  fromTrustedFrame: channels.fromTrustedFrame,
  cancelFolderRead: cancelFolder,
  keepQuestion: () => () => {},
  typing() {},
  takeTyped: folderAsk,
  answerLane: lane,
  getActiveRun: () => runs.active,
  getCueRun: () => runs.cue,
  setCueRun: () => {},
});
const settled = () => new Promise((done) => setImmediate(done));

beforeEach(() => {
  for (const mock of [lane, folderAsk, cancelFolder]) mock.mockReset();
});

test("routes a question to its lane, truncated", async () => {
  channels.tell("answer:ask", { feature: "ask", text: "a".repeat(12_000) });
  await settled();
  expect(lane).toHaveBeenCalledWith("ask", "a".repeat(10_000));
  expect(cancelFolder).toHaveBeenCalledOnce();
});

test("ignores blank and untrusted questions, and hands a folder question to the folder step", async () => {
  channels.tell("answer:ask", { feature: "ask", text: " \n" });
  channels.tell("answer:ask", null);
  channels.as("overlay").tell("answer:ask", { feature: "ask", text: "hi" });
  expect(cancelFolder).not.toHaveBeenCalled();
  folderAsk.mockResolvedValue(true);
  channels.tell("answer:ask", { feature: "ask", text: "Sum up my Work folder" });
  await settled();
  expect(lane).not.toHaveBeenCalled();
});

test("Stop aborts the answer and any unprompted stream", () => {
  channels.as("foreign").tell("cancel");
  expect(runs.active.signal.aborted).toBe(false);
  channels.tell("cancel");
  expect([runs.active.signal.aborted, runs.cue.signal.aborted]).toEqual([true, true]);
});

test("each lane's prompt carries its own data", () => {
  const transcript = { format: (turns?: number) => `last ${turns}` };
  const account = { firstName: "Ada", role: "Editor", company: "Keller & Sons" };
  const settings = { userName: "", account };
  const turn = { settings, transcript, userText: "Why?", urgent: true };
  const material = { persona: "kind", lessonPlan: "1. So" };
  expect(answerPrompt("moxel", turn, { ...material, acting: true })).toEqual({
    id: "answer.moxel",
    input: {
      account: {
        knowledge: "",
        persona: { text: "kind", userName: "Ada" },
        meetingContext: "",
        background: {
          resume: "",
          jobDescription: "Editor, Keller & Sons",
          memoryProfile: "",
          memoryVolatile: "",
        },
        plainCode: false,
      },
      request: "Why?",
      transcript: "last 12",
      context: "",
      lessonPlan: "1. So",
      acting: true,
    },
  });
  expect(answerPrompt("ask", turn, material).input).not.toHaveProperty("lessonPlan");
  expect(answerPrompt("cue", { ...turn, conversation: "Them: hi" }).input).toMatchObject({
    transcript: "Them: hi",
    urgent: true,
  });
  expect(answerPrompt("brief", turn).input).toMatchObject({ transcript: "last 16", ask: "" });
  expect(() => answerPrompt("digest", turn)).toThrow("answerPrompt: no gateway prompt for digest");
});

test("finalizing an answer never loses its text", () => {
  const broken = () => {
    throw new Error("no");
  };
  expect(finalizeAnswerText(["Hel", "lo"])).toBe("Hello");
  expect(finalizeAnswerText(undefined, true)).toBe("");
  expect(finalizeAnswerText("Hello", true, broken)).toBe("Hello");
  expect(finalizeAnswerText("Hello", true, (text) => text.toUpperCase())).toBe("HELLO");
});

test.each([
  { provider: "managed", feature: "cue", corpusBytes: 32_768, whole: true },
  { provider: "managed", feature: "cue", corpusBytes: 32_769, whole: false },
  { provider: "managed", feature: "cue", corpusBytes: undefined, whole: false },
  { provider: "managed", feature: "ask", corpusBytes: 1e9, whole: true },
  { provider: "anthropic", feature: "cue", corpusBytes: 1e9, whole: true },
])("$provider sends $feature its documents whole: $whole", ({ whole, ...call }) => {
  expect(inlineCorpus(call)).toBe(whole);
});

test("treats a reply as a possible PASS until more text arrives", () => {
  expect(["", "p", " Pa ", "PASS"].every(passUndecided)).toBe(true);
  expect(["PASS!", "PASSE", "Pasta"].some(passUndecided)).toBe(false);
});

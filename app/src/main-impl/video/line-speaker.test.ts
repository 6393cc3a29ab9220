import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { createLineSpeaker } from "./line-speaker.ts";

const READY = "Your edit is ready.";
const QUESTION = { later: true, notice: "Say “carry on with the edit”." };

// `told` is the whole list of what may reach the user: "aloud" for the voice, otherwise the text
// of the notice. An empty list also means that the line counts as not heard.
test.each([
  { name: "says news when nothing else is going on", options: { later: true }, told: ["aloud"] },
  { name: "answers a turn at once", options: {}, taken: true, told: ["aloud"] },
  { name: "shows news while the user talks", options: { later: true }, taken: true, told: [READY] },
  { name: "shows a question's notice", options: QUESTION, taken: true, told: [QUESTION.notice] },
  { name: "asks once, on the card", options: QUESTION, taken: true, asked: true, told: [] },
  { name: "shows a line without a voice", options: {}, muted: true, told: [READY] },
])("$name", ({ options, taken = false, asked = false, muted = false, told }) => {
  const seen: string[] = [];
  const say = createLineSpeaker({
    sayOrShow() {
      seen.push("aloud");
      return { heard: true, done: Promise.resolve(true) };
    },
    ttsWillSpeak: () => !muted,
    isTaken: () => taken,
    isAskedOnCard: () => asked,
    notice: (message) => void seen.push(message),
  });
  expect(say(READY, options).heard).toBe(told[0] === "aloud");
  expect(seen).toEqual(told);
});

const folder = testFolder();

test("the card of a finished edit tells of it alone when nothing can be said", async () => {
  const { lane, deps, asked, shown, stateOf } = scriptLane(folder);
  const seen: string[] = [];
  deps.say = createLineSpeaker({
    // Fails at the call itself, so a spoken line can't slip by unnoticed.
    sayOrShow: () => expect.fail("a line was said"),
    ttsWillSpeak: () => false,
    isTaken: () => false,
    isAskedOnCard: () => shown.length > 0,
    notice: (message) => void seen.push(message),
  });
  const runId = await asked();
  await lane.cardAction("video-start");
  // Drops the notices of the question and the start, so that the last check sees what the finished
  // job adds.
  seen.length = 0;
  lane.onJobEvent({ type: "job-done", jobId: "job-1" });
  await vi.waitFor(() => expect(stateOf(runId)).toMatch(/^delivered/));
  expect([seen, shown.at(-1)?.text]).toEqual([[], expect.stringContaining(READY)]);
});

import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { StreamParams } from "#main/providers/types.ts";
import { DEFAULTS } from "#main/services/settings/defaults.ts";
import { Transcript } from "../transcript.ts";
import { createLiveCues } from "./index.ts";

const SPEECH =
  "We agreed to ship the new release on Friday, and the price stays as it is for this year.";

const NO_CAMERA = {
  windowTitles: async () => [],
  callPlacement: async () => null,
  frame: async () => null,
  captureTeamsWindow: async () => null,
  mayUseScreen: () => false,
};
const HANGS = Symbol("never answers");
type Reply = string | Error | typeof HANGS;

function createCall(answer: (call: StreamParams) => Reply) {
  const clock = createTestClock();
  const transcript = new Transcript();
  const pushed: [string, unknown][] = [];
  const calls: StreamParams[] = [];
  const state = { cueRun: null as AbortController | null };
  const call = { recording: true };
  const provider = {
    provider: "managed",
    keyless: false,
    ready: true,
    supportsImages: true,
    async stream(params: StreamParams) {
      calls.push(params);
      const reply = answer(params);
      if (reply instanceof Error) throw reply;
      if (reply === HANGS)
        await new Promise((done) => params.signal?.addEventListener("abort", done));
      else for (const token of reply.match(/\s*\S+/g) ?? []) params.onToken?.(token);
      return "";
    },
  };
  const lane = createLiveCues({
    clock,
    state,
    send: (channel, ...payload) => void pushed.push([channel, payload[0]]),
    settings: () => ({
      ...DEFAULTS,
      apiKeys: {},
      meetingCues: true,
      meetingCueVision: false,
      userName: "Maya",
    }),
    createProvider: () => provider,
    capturing: () => call.recording,
    isUserBusy: () => false,
    sessionId: async () => "session",
    tellOverlays: (cue) => void pushed.push(["overlay:cue", cue]),
    recentTurns: (count) => transcript.recent(count),
    account: () => ({}),
    knowledgeExcerpts: async () => "",
    stage: {
      clock,
      camera: NO_CAMERA,
      isScreenLocked: () => false,
      provider: () => provider,
      sessionId: () => "session",
      noticeScreenPermissionOnce: () => {},
    },
    pastMeetings: async (words) => `Past: ${words}`,
  });
  lane.syncCues();

  async function hear(text: string, isLate = false): Promise<void> {
    lane.noteSpeech("them", true);
    await clock.advance(2000);
    lane.noteSpeech("them", false);
    const turn = transcript.add({ channel: "them", text, ts: clock.now() });
    if (turn) lane.noteCueTurn(turn, null, { isLate, endedAt: clock.now() });
    await clock.advance(1500);
  }
  const told = (channel: string) => pushed.filter(([name]) => name === channel).map(([, it]) => it);
  const asked = (feature: string) => calls.filter((it) => it.feature === feature).length;
  return { clock, lane, state, call, calls, hear, told, asked };
}

test("a pause brings one line, which goes when the recording ends", async () => {
  const { lane, call, calls, hear, told } = createCall(() => "Ask about | the budget.");
  await hear(SPEECH);
  expect(told("overlay:cue")).toEqual([{ text: "Ask about | the budget." }]);
  expect(calls[0]).toMatchObject({
    sessionId: "session",
    prompt: { id: "answer.cue", input: { transcript: `Them: ${SPEECH}` } },
  });
  call.recording = false;
  lane.syncCues();
  expect(told("overlay:cue").at(-1)).toEqual({ cleared: true });
});

test("after a failure it waits longer each time, and tells the user once", async () => {
  const { clock, hear, told, asked } = createCall(() => new Error("fetch failed"));
  await hear(SPEECH);
  expect(asked("cue")).toBe(1);
  await clock.advance(6000);
  expect(asked("cue")).toBe(1);
  await clock.advance(2000);
  expect(asked("cue")).toBe(2);
  await clock.advance(15_000);
  expect(asked("cue")).toBe(2);
  await clock.advance(2000);
  expect([asked("cue"), told("notice").length]).toEqual([3, 1]);
});

test("a cue that the user cancels does not come straight back", async () => {
  const { clock, state, hear, told, asked } = createCall(() => HANGS);
  await hear(SPEECH);
  state.cueRun?.abort();
  await clock.advance(5000);
  expect([asked("cue"), told("notice"), state.cueRun]).toEqual([1, [], null]);
  await clock.advance(4000);
  expect(asked("cue")).toBe(2);
});

test("a call that never settles holds back the next cue for 20 seconds, and then for longer", async () => {
  const { clock, hear, told, asked } = createCall(() => HANGS);
  await hear(SPEECH);
  await clock.advance(27_000);
  expect(asked("cue")).toBe(1);
  await clock.advance(2000);
  expect(asked("cue")).toBe(2);
  await clock.advance(33_000);
  expect(asked("cue")).toBe(2);
  await clock.advance(2000);
  expect([asked("cue"), told("notice"), told("overlay:cue")]).toEqual([3, [], []]);
});

const QUESTION =
  "Do you know how we export the budget report from the finance system to a spreadsheet?";

test.each([
  { reply: "PASS", opens: null },
  { reply: '{"tool": "search"}', opens: null },
  { reply: "PASS it to finance.", opens: "PASS it" },
])("a brief “$reply” opens the pane with $opens", async ({ reply, opens }) => {
  const { hear, told, calls } = createCall(() => reply);
  await hear(QUESTION);
  expect(calls[0]?.prompt?.input).toMatchObject({ ask: QUESTION, context: `Past: ${QUESTION}` });
  const start = { feature: "brief", userMoxel: QUESTION, unprompted: true };
  expect(told("answer:start")).toEqual(opens ? [start] : []);
  expect(told("answer:token")[0]).toEqual(opens ? { text: opens } : undefined);
  expect(told("answer:done")).toEqual(opens ? [{ text: reply }] : []);
});

test("the balloon shows an answer without its Markdown marks", async () => {
  const { hear, told } = createCall(() => "Press **Export**:\n- in File");
  await hear(QUESTION);
  expect(told("overlay:cue")).toEqual([{ text: "Press Export: in File" }]);
});

test("a question that was transcribed long after it was asked brings no answer", async () => {
  const { hear, asked } = createCall(() => "From the file menu.");
  await hear(QUESTION, true);
  expect(asked("brief")).toBe(0);
  await hear(QUESTION);
  expect(asked("brief")).toBe(1);
});

test("a digest that keeps timing out is paused after three attempts, until settings are saved", async () => {
  const { clock, lane, hear, told, asked } = createCall(({ feature }) =>
    feature === "digest" ? HANGS : "PASS",
  );
  for (let turn = 0; turn < 6; turn++) await hear("Yes.");
  await clock.advance(600_000);
  expect(asked("digest")).toBe(3);
  expect(told("notice")).toEqual([
    {
      message: "The live summary is paused because it took longer than a minute.",
      kind: "warning",
    },
  ]);
  lane.syncCues();
  await clock.advance(400);
  expect(asked("digest")).toBe(4);
});

test("a digest serves the next cue", async () => {
  const { hear, lane, calls } = createCall(({ feature }) =>
    feature === "digest" ? "A release." : "PASS",
  );
  for (let turn = 0; turn < 6; turn++) await hear("Yes.");
  expect(lane.digest()).toBe("A release.");
  await hear(SPEECH);
  expect(calls.at(-1)?.prompt?.input["meeting"]).toContain("A release.");
});

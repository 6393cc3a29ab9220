/*
 * Sends requests through the meeting and notes channels as a page would, with a fake provider and
 * a test clock behind them. Tests build a fresh rig, ask, and compare the reply with the expected
 * sentence. The rig also collects what reached the provider, the recap requests and the reported
 * refusals, so side effects can be checked apart from the answer. The timeout and the question
 * limit depend on the clock, so those tests must advance it in the written order.
 */
import { expect, test } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { StreamParams } from "#main/providers/types.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { ASK_LINES, ASK_MAX_BYTES, askBytes } from "../meeting-qa.ts";
import { Discussion } from "../recording/discussion.ts";
import { registerNotesIpc } from "./notes.ts";

type Reply = (params: StreamParams) => Promise<string>;

/**
 * Sends the text as a single token and then returns the same text as the complete reply.
 */
const says =
  (text: string): Reply =>
  async ({ onToken }) => {
    onToken?.(text);
    return text;
  };

/**
 * The discussion starts with one turn: enough to ask about, too little for a recap. The settings
 * can be empty because this createProvider ignores them, and with no neighbours there are no
 * speaker names and the digest is "".
 */
function rig({ reply = says("On Friday."), ready = true } = {}) {
  const channels = createTestChannels();
  const clock = createTestClock();
  const discussion = new Discussion(1);
  discussion.transcript.add({ channel: "them", speaker: "Speaker 2", text: "We ship on Friday." });
  const asked: unknown[] = [];
  const recaps: Discussion[] = [];
  const refusals: unknown[] = [];
  registerNotesIpc({
    channels: channels.registry,
    fromTrustedFrame: channels.fromTrustedFrame,
    clock,
    discussion: () => discussion,
    requestRecap: (one) => void recaps.push(one),
    reportRefusal: (error) => void refusals.push(error),
    markResumeAsked: () => {},
    settings: () => ({}) as never,
    createProvider: () => ({
      ready,
      stream(params) {
        asked.push(params.prompt?.input);
        return reply(params);
      },
    }),
    neighbours: {},
  });
  return { page: channels, clock, discussion, asked, recaps, refusals };
}

test("a question is answered from the discussion, the summary and the thoughts", async () => {
  const { page, asked } = rig();
  // The blanks around the question are trimmed off, and thoughts that are not a string count as
  // none, so 7 reaches the provider as "".
  const question = { question: " When? ", summary: "It ships soon.", thoughts: 7 };
  expect(await page.ask("meeting:ask", question)).toEqual({ ok: true, answer: "On Friday." });
  const transcript = "Speaker 2: We ship on Friday.";
  expect(asked).toEqual([
    { question: "When?", transcript, summary: "It ships soon.", thoughts: "", digest: "" },
  ]);
});

/**
 * The rejection is created inside the function, when the provider is asked. Created while the
 * table is built, it would be a rejected promise that nobody handles yet.
 */
const refused =
  (error: object): Reply =>
  () =>
    Promise.reject(Object.assign(new Error(), error));

// The first two rows need no reply of their own, because they are turned down before the provider
// is asked. The last one comes back from the provider as a refused size, and alone carries a code
// for the page.
test.each([
  { name: "a long question", question: "x".repeat(301), line: "questionTooLong" },
  { name: "a signed-out user", ready: false, line: "signIn" },
  { name: "a gateway that fails", reply: refused({ status: 503 }), line: "failed" },
  { name: "a blank reply", reply: says(" \n"), line: "failed" },
  {
    name: "a refused size",
    reply: refused({ code: "payload_too_large" }),
    line: "tooLong",
    code: "too_large",
  },
] as const)("$name has its own sentence", async ({ question = "When?", line, ...rest }) => {
  // The undefined default lets code be read from rows that have none; spreading it below then adds
  // no key. The row's name goes along into the options, where the rig ignores it.
  const { code, ...options } = { code: undefined, ...rest };
  expect(await rig(options).page.ask("meeting:ask", question)).toEqual({
    ok: false,
    answer: ASK_LINES[line],
    ...(code && { code }),
  });
});

test("a used-up allowance is reported, an outage is not", async () => {
  const usedUp = new GatewayError(402, "credits_exhausted", "You’ve used this month’s credits.");
  // Both errors give the user the same sentence. They differ in the report: only the used-up
  // allowance leads to an action other than a retry.
  for (const error of [usedUp, new GatewayError(0, "network_error")]) {
    const { page, refusals } = rig({ reply: () => Promise.reject(error) });
    expect(await page.ask("meeting:ask", "When?")).toEqual({ ok: false, answer: ASK_LINES.failed });
    expect(refusals).toEqual(error === usedUp ? [usedUp] : []);
  }
});

test("an answer that takes too long is not shown in part", async () => {
  const { page, clock } = rig({
    // This reply settles only when its signal aborts, by which time "On Fri" has already been sent
    // as a token.
    reply: ({ onToken, signal }) =>
      new Promise((done) => {
        onToken?.("On Fri");
        signal?.addEventListener("abort", () => done(""));
      }),
  });
  // Not awaited here, because the answer cannot arrive until the clock has moved.
  const answer = page.ask("meeting:ask", "When?");
  await clock.advance(20_000);
  expect(await answer).toEqual({ ok: false, answer: ASK_LINES.timeout });
});

test("the limit counts what was asked, not what was refused for its size", async () => {
  const { page, clock, discussion } = rig();
  const none = { transcript: "", summary: "", thoughts: "", digest: "" };
  // The bytes left for a summary beside this question and transcript, so that a summary of this
  // many plain letters fills the limit exactly.
  const room =
    ASK_MAX_BYTES - askBytes("Why?", { ...none, transcript: discussion.transcript.format() });
  const summary = "a".repeat(room);
  const tooLong = { ok: false, answer: ASK_LINES.tooLong, code: "too_large" };
  expect(await page.ask("meeting:ask", { question: "Why?", summary: `${summary}a` })).toEqual(
    tooLong,
  );
  // As many characters as the summary that fits, but askBytes counts "<" as more than one byte, so
  // it goes over.
  expect(
    await page.ask("meeting:ask", { question: "Why?", summary: `<${summary.slice(1)}` }),
  ).toEqual(tooLong);
  expect(await page.ask("meeting:ask", { question: "Why?", summary })).toMatchObject({ ok: true });
  // Only 3900 ms after the accepted question, so the next one has to wait.
  await clock.advance(3900);
  expect(await page.ask("meeting:ask", "Why?")).toEqual({ ok: false, answer: ASK_LINES.wait });
  // Nineteen more questions, 4000 ms apart, make twenty with the accepted one above. The two
  // refused sizes and the early question used up none of them.
  for (let count = 1; count < 20; count++) {
    await clock.advance(4000);
    expect(await page.ask("meeting:ask", "Why?")).toMatchObject({ ok: true });
  }
  await clock.advance(4000);
  expect(await page.ask("meeting:ask", "Why?")).toEqual({ ok: false, answer: ASK_LINES.cap });
  // The answer changes from the cap to "nothing", because an empty discussion is noticed before
  // the limit is consulted.
  discussion.clear(); // another account signs in
  expect(await page.ask("meeting:ask", "Why?")).toEqual({ ok: false, answer: ASK_LINES.nothing });
});

test("Update says at once that a discussion is too short to summarise", async () => {
  const { page, discussion, recaps } = rig();
  expect(await page.ask("notes:recap-now")).toEqual({ ok: false, reason: "too-short" });
  // Four turns on top of the rig's one make five, which is enough for a recap.
  for (const text of ["two", "three", "four", "five"]) discussion.transcript.add({ text });
  expect(await page.ask("notes:recap-now")).toBe(true);
  expect(recaps).toEqual([discussion]);
});

import { afterEach, expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { steady } from "#dev/test-kit/sound.ts";
import { createTestTranscriber } from "#dev/test-kit/transcriber.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { resetChunkLimit, splitPcm16, transcribePcm } from "./gateway-batch.ts";

afterEach(resetChunkLimit);

const seconds = (chunk: Uint8Array) => chunk.byteLength / 32_000;
const network = (stage: string) => Object.assign(new GatewayError(0, "network_error"), { stage });
const BUSY = new GatewayError(503, "busy");

test.each([
  { name: "keeps exactly the cap whole", pcm: [steady(900, 75_000)], expected: [75] },
  { name: "drops an odd byte", pcm: [steady(900, 1000), Buffer.of(1)], expected: [1] },
  { name: "cuts even sound at the cap", pcm: [steady(900, 76_000)], expected: [75, 1] },
  {
    name: "cuts in a pause before the cap, but not in one too early",
    pcm: [steady(900, 71_000), steady(0, 1000), steady(900, 980), steady(9, 20), steady(900, 3000)],
    expected: [73, 3],
  },
])("$name", ({ pcm, expected }) => {
  expect(splitPcm16(Buffer.concat(pcm)).map(seconds)).toEqual(expected);
});

test("cuts later calls at the advertised limit, but never under 15 s, and joins their answers", async () => {
  const { lanes, uploads } = createTestTranscriber((upload, index) =>
    upload.answer(["", "[music] one", "two"][index] ?? "", { maxChunkS: 10 }),
  );
  const pcm = steady(900, 20_000);
  await transcribePcm({ lanes, pcm, lane: "dictation" });
  const heard = await transcribePcm({ lanes, pcm, lane: "talk" });
  expect(uploads.map((upload) => seconds(upload.pcm))).toEqual([20, 15, 5]);
  expect(heard).toMatchObject({ text: "one two", durationS: 20 });
});

test.each([
  { name: "a 503", error: BUSY, deadlineMs: 6000, tries: 2 },
  { name: "a 503 with 4 s left", error: BUSY, deadlineMs: 4000, tries: 1 },
  { name: "a failure to connect", error: network("connect"), deadlineMs: null, tries: 2 },
  { name: "a lost connection", error: network("unknown"), deadlineMs: null, tries: 1 },
  { name: "a 500", error: new GatewayError(500, "internal"), deadlineMs: null, tries: 1 },
])("tries $tries time(s) on $name", async ({ error, deadlineMs, tries }) => {
  const { lanes, uploads } = createTestTranscriber((upload) => upload.fail(error));
  const request = { lanes, pcm: steady(900, 500), deadlineMs, clock: createTestClock() };
  await expect(transcribePcm({ ...request, lane: "talk" })).rejects.toBe(error);
  expect(uploads).toHaveLength(tries);
});

test("resamples, aborts at the deadline, and wipes only its own copy", async () => {
  const { lanes, uploads } = createTestTranscriber();
  const clock = createTestClock();
  const pcm = steady(900, 1500);
  const failure = transcribePcm({
    lanes,
    pcm,
    sampleRate: 24_000,
    lane: "talk",
    deadlineMs: 7000,
    clock,
  }).catch((error: unknown) => error);
  await clock.advance(7000);
  expect(await failure).toMatchObject({ code: "timeout" });
  expect(uploads.map((upload) => seconds(upload.pcm))).toEqual([1]);
  expect(uploads[0]?.options.signal?.aborted).toBe(true);
  expect(uploads[0]?.options.wav.some(Boolean)).toBe(false);
  expect(pcm.equals(steady(900, 1500))).toBe(true);
});

test.each([
  { name: "are timed over all chunks", second: "Yes.", expected: [0, 73, 74] },
  { name: "are left out if they miss words of the text", second: "", expected: undefined },
])("the sentences $name", async ({ second, expected }) => {
  const { lanes } = createTestTranscriber((upload, index) => {
    const first = { start_s: 0, end_s: 2, text: ["[music] Shall we?", "Good."][index] ?? "" };
    const last = { start_s: 1, end_s: 2, text: index === 0 ? "[noise]" : second };
    const text = ["Shall we?", "Good. Yes."][index] ?? "";
    upload.answer(text, { segments: [first, last] });
  });
  const pcm = Buffer.concat([steady(900, 72_980), steady(9, 20), steady(900, 3000)]);
  const heard = await transcribePcm({ lanes, pcm, lane: "meeting", segments: true });
  expect(heard.segments?.map(({ start_s }) => Math.round(start_s))).toEqual(expected);
});

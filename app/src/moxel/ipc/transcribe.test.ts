/*
 * Drives the transcription channel with a stubbed recogniser, clean-up and typing. Each setUp
 * registers a new handler with its own busy flag, so no case inherits a request still running in
 * another.
 */
import { expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { registerTranscribeIpc, type TranscribeDeps, VOICE_MAX_SAMPLES } from "./transcribe.ts";

function setUp(more: Partial<TranscribeDeps> = {}) {
  const page = createTestChannels();
  const type = vi.fn(async () => null);
  registerTranscribeIpc({
    ...page,
    channels: page.registry,
    // The outer spaces and the filler tell the two steps apart: "hello" proves that trimming and
    // clean-up both ran, "um hello" that only trimming did.
    recogniser: () => async () => " um hello ",
    cleanUp: async (words) => words.replace("um ", ""),
    mayType: async () => false,
    type,
    // Overrides are spread after this, so a case can replace any default above.
    reportRefusal() {},
    ...more,
  });
  const send = (pcm: Float32Array) => page.ask("voice:moxel-transcribe", { pcm });
  const ask = (samples = 16_000) => send(new Float32Array(samples));
  return { ask, send, type };
}

// The longest allowed recording is accepted and one sample more is refused. A failed clean-up
// still returns the words as heard.
test.each([
  { samples: 10, more: {}, answer: { reason: "no-audio" } },
  { samples: VOICE_MAX_SAMPLES, more: {}, answer: { transcript: "hello" } },
  { samples: VOICE_MAX_SAMPLES + 1, more: {}, answer: { reason: "oversize" } },
  { samples: 16_000, more: { recogniser: () => null }, answer: { reason: "whisper-not-ready" } },
  {
    samples: 16_000,
    more: { cleanUp: () => Promise.reject(new Error("down")) },
    answer: { transcript: "um hello" },
  },
])("$samples samples give $answer, and nothing is typed", async ({ samples, more, answer }) => {
  const { ask, type } = setUp(more);
  expect(await ask(samples)).toMatchObject(answer);
  expect(type).not.toHaveBeenCalled();
});

test("the recording does not stay in memory", async () => {
  // The fill is above zero, so a maximum of 0 afterwards proves that the caller's own array was
  // overwritten.
  const recording = new Float32Array(16_000).fill(0.5);
  await setUp().send(recording);
  expect(Math.max(...recording)).toBe(0);
});

// Both requests start before the first settles, so the second meets the busy flag. The first fails
// with a gateway refusal, which is reported once, and its cleanup frees the flag for the third.
test("one utterance at a time, and the next is served after a refusal", async () => {
  const recognise = vi
    .fn(async () => "hello")
    .mockRejectedValueOnce(new GatewayError(402, "allowance_exhausted", ""));
  const reportRefusal = vi.fn<() => void>();
  const { ask, type } = setUp({
    recogniser: () => recognise,
    mayType: async () => true,
    reportRefusal,
  });
  expect(await Promise.all([ask(), ask()])).toMatchObject([
    { reason: "decode-failed" },
    { reason: "busy" },
  ]);
  expect(await ask()).toEqual({ ok: true, transcript: "hello" });
  expect([reportRefusal.mock.calls.length, type.mock.calls]).toEqual([1, [["hello"]]]);
});

import { expect, test, vi } from "vitest";
import { createTestDesk } from "#dev/test-kit/card-desk.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createOutputSilence } from "./output-silence.ts";
import { createVoiceNotices } from "./voice-notices.ts";
import { drainStream } from "./voice-stream.ts";

test("a volume reading counts for five seconds, and a failed one not at all", async () => {
  const clock = createTestClock();
  const volume = vi.fn(async () => ({ ok: true, text: "output muted:true" }));
  volume.mockRejectedValueOnce(new Error("slow"));
  const { readOutputSilent, wasSilent } = createOutputSilence(volume, clock);
  expect([await readOutputSilent(), await readOutputSilent()]).toEqual([false, true]);
  await clock.advance(2000);
  expect([await readOutputSilent(), wasSilent(), volume.mock.calls.length]).toEqual([
    true,
    true,
    2,
  ]);
  await clock.advance(4000);
  expect(wasSilent()).toBe(false);
});

test("repeated silence is reported once, with its reason", () => {
  const { desk, clock, text } = createTestDesk();
  const notices = createVoiceNotices({
    clock,
    ask: desk.ask,
    isInWindow: () => false,
    send() {},
  });
  notices.noticeMuted(false);
  expect(text()).toMatch(/muted/);
  notices.noticeFailure("speak-failed");
  const reason = text();
  notices.noticeMuted(true);
  notices.noticeFailure("speak-failed");
  expect([text(), desk.waiting]).toEqual([reason, 1]);
});

test.each([
  { ok: true, told: [] },
  { ok: false, told: [expect.stringMatching(/^Couldn’t unmute/)] },
])("Unmute that the system answers with ok: $ok", ({ ok, told }) => {
  const messages: unknown[] = [];
  const { desk, clock } = createTestDesk();
  const notices = createVoiceNotices({
    clock,
    ask: desk.ask,
    isInWindow: () => false,
    send: (_channel, ...[payload]) => void messages.push(Object(payload).message),
  });
  notices.noticeUnmute({ ok });
  expect(messages).toEqual(told);
});

test.each([
  { name: "joins the chunks", chunks: ["a", "", "b"], aborts: false, expected: "ab" },
  { name: "yields nothing for empty chunks", chunks: [""], aborts: false, expected: undefined },
  {
    name: "yields nothing if an abort ended the stream",
    chunks: ["a"],
    aborts: true,
    expected: undefined,
  },
])("draining a stream $name", async ({ chunks, aborts, expected }) => {
  const run = new AbortController();
  const stream = new ReadableStream<Uint8Array>(
    {
      pull(sound) {
        const chunk = chunks.shift();
        if (chunk !== undefined) return sound.enqueue(Buffer.from(chunk));
        sound.close();
        if (aborts) run.abort();
      },
    },
    { highWaterMark: 0 },
  );
  expect((await drainStream(stream, createTestClock(), run.signal))?.toString()).toBe(expected);
});

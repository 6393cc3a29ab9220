import { expect, test } from "vitest";
import { createTestDesk } from "#dev/test-kit/card-desk.ts";
import { createVoiceNotices } from "./voice-notices.ts";

function onDesk() {
  const { desk, clock, text } = createTestDesk();
  const messages: unknown[] = [];
  const notices = createVoiceNotices({
    clock,
    ask: desk.ask,
    isInWindow: () => false,
    send: (_channel, ...[payload]) => void messages.push(Object(payload).message),
  });
  return { notices, desk, text, messages };
}

test("repeated silence is reported once, with its reason", () => {
  const { notices, desk, text } = onDesk();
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
  const { notices, messages } = onDesk();
  notices.noticeUnmute({ ok });
  expect(messages).toEqual(told);
});

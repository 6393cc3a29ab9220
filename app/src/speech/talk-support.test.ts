/*
 * Covers which errors end talk and how a learned refusal expires. The clock is a plain variable
 * and the probe a mock, so ten minutes pass by adding a number.
 */
import { expect, test, vi } from "vitest";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { createTalkSupport, isFinalTalkRefusal, RECHECK_MS } from "./talk-support.ts";

const TOO_OLD = new GatewayError(400, "session_required");

test.each([
  { error: TOO_OLD, isFinal: true },
  { error: { status: 400, code: "session_required" }, isFinal: false },
  { error: { code: "token_expired" }, isFinal: true },
  { error: { statusCode: 402 }, isFinal: true },
  { error: new GatewayError(503, "busy"), isFinal: false },
  { error: null, isFinal: false },
])("$error is final: $isFinal", ({ error, isFinal }) => {
  expect(isFinalTalkRefusal(error)).toBe(isFinal);
});

test("believes a refusal for ten minutes, then asks again with one probe at a time", async () => {
  let now = 5000;
  const probe = vi.fn<() => Promise<boolean | null>>().mockRejectedValueOnce(new Error("offline"));
  const support = createTalkSupport({ probe, now: () => now });
  expect(support.noteRefusal(TOO_OLD)).toBe(true);
  expect(await support.check()).toBe(false);
  // An age equal to the limit already counts as expired, so both checks ask. They share one
  // pending probe, whose rejection settles nothing, so "unknown" stays and counts as supported.
  now += RECHECK_MS;
  expect(await Promise.all([support.check(), support.check()])).toEqual([true, true]);
  expect([probe.mock.calls.length, support.state]).toEqual([1, "unknown"]);
  probe.mockResolvedValue(false);
  expect(await support.check()).toBe(false);
});

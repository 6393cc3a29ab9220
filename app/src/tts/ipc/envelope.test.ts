/*
 * Checks which loudness messages get through and in what shape. The first two tests call the
 * sanitizer alone, varying one valid start message against a fixed clock; the last sends messages
 * through the registered channel and the native call.
 */
import { expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { MAX_ENV } from "#page/lib/moxel/audio/voice-envelope/messages.ts";
import { registerTtsEnvelopeIpc, sanitizeEnvelope } from "./envelope.ts";

const NOW = 1_700_000_000_000;
const START = { v: 1, kind: "start", gen: 3, lane: "blob", at: NOW, hopMs: 10 };

// The age limit depends on the kind: a clock message nine minutes old passes, while a start 11
// seconds old does not.
test.each([
  { change: { v: undefined, extra: 1, env: Uint8Array.of(1) }, passes: true },
  { change: { hopMs: 2 - 5e-7 }, passes: true },
  { change: { kind: "clock", at: NOW - 540_000 }, passes: true },
  { change: { v: 2 }, passes: false },
  { change: { gen: "3" }, passes: false },
  { change: { gen: 1.5 }, passes: false },
  { change: { at: NOW - 11_000 }, passes: false },
  { change: { at: NOW + 121_000 }, passes: false },
  { change: { hopMs: 51 }, passes: false },
  { change: { lane: "radio" }, passes: false },
  { change: { kind: "env", env: new Uint8Array() }, passes: false },
  { change: { kind: "env", env: [1, 2] }, passes: false },
])("an envelope with $change passes: $passes", ({ change, passes }) => {
  const rebuilt = sanitizeEnvelope({ ...START, ...change }, NOW);
  // The order of the keys counts too. The first row thus shows that a missing `v` is filled in,
  // and that `extra` and a start's `env` are dropped.
  expect(rebuilt && Object.keys(rebuilt)).toEqual(passes ? Object.keys(START) : null);
});

test("levels are copied, cut and clamped", () => {
  const env = new Uint8Array(MAX_ENV + 5).fill(250);
  const rebuilt = sanitizeEnvelope({ ...START, kind: "env", env }, NOW);
  expect(rebuilt).toMatchObject({ env: new Uint8Array(MAX_ENV).fill(100) });
  expect(env[0]).toBe(250);
});

test("only an end passes for a superseded line, even with bad optional fields", () => {
  const page = createTestChannels();
  const relay = vi.fn();
  const { native } = registerTtsEnvelopeIpc({
    channels: page.registry,
    fromTrustedFrame: page.fromTrustedFrame,
    isLiveGen: (gen) => gen === 4,
    relay,
    now: () => NOW,
  });
  page.tell("moxel:tts:envelope", START);
  page.tell("moxel:tts:envelope", {
    kind: "end",
    gen: 3,
    at: NOW - 20_000,
    lane: "x",
    reason: "No",
  });
  expect([native("start", 3), native("start", 4)]).toEqual([false, true]);
  // The stale end keeps its generation but gets the current time, and loses its unknown lane and
  // reason.
  expect(relay.mock.calls.flat()).toEqual([
    { v: 1, kind: "end", gen: 3, at: NOW },
    { ...START, gen: 4, lane: "native" },
  ]);
});

/*
 * Checks overlaySafe from both sides: payloads with a code in visible text come back as redacted
 * copies, and the others come back as the very same object. Both tables include a nested payload,
 * one on each side of the depth limit.
 */
import { expect, test } from "vitest";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import { overlaySafe } from "./overlay-safe.ts";

const CODE = "Your sign-in code is 481516.";

/**
 * The text sits `depth` records below the root, so nest(2) is { next: { next: { text } } }. Depth
 * 6 is still searched; 7 is past the limit.
 */
function nest(depth: number): object {
  return depth === 0 ? { text: CODE } : { next: nest(depth - 1) };
}

test.each([
  { said: "a caption", payload: { text: CODE } },
  { said: "a beat in a list", payload: { beats: [{ kind: "narrate", text: CODE }] } },
  { said: "a list of labels", payload: { labels: ["Send", CODE] } },
  { said: "a text six records down", payload: nest(6) },
])("redacts $said in a copy", ({ payload }) => {
  // Taken before the call, to show that the caller's object is not changed.
  const before = JSON.stringify(payload);
  const safe = JSON.stringify(overlaySafe(payload, createTestSecrets()));
  expect(safe).toContain("sign-in code");
  expect(safe).not.toContain("481516");
  expect(JSON.stringify(payload)).toBe(before);
});

test.each([
  { said: "nothing to describe", payload: { beats: [{ text: "Share it here" }], x: 1 } },
  { said: "a field nobody reads", payload: { token: CODE } },
  { said: "a picture", payload: { text: `data:image/png,${CODE}` } },
  { said: "a long blob", payload: { text: CODE.padEnd(4_001) } },
  { said: "a text seven records down", payload: nest(7) },
  { said: "sound", payload: { env: new Uint8Array([4, 8, 1]) } },
])("returns $said unchanged", ({ payload }) => {
  // toBe compares identity, so even an equal copy would fail.
  expect(overlaySafe(payload, createTestSecrets())).toBe(payload);
});

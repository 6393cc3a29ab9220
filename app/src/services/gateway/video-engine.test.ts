/*
 * Checks what the video routes send: step bodies reduced to known, well-formed fields, and audio
 * windows encoded as a header value or refused.
 */
import { expect, test } from "vitest";
import { encodeWindow, stepBodyOf } from "./video-engine.ts";

// In the first row every value is just outside its rule, so nothing is sent. With `ops` present,
// `request` and `projects` are left out; without it they are sent.
test.each([
  { given: { restart: "yes", render_spec: 4, snapshot: "words", run_room: -1 }, sent: {} },
  {
    given: { restart: true, render_spec: 3, snapshot: "timeline", run_room: 0, more: 1 },
    sent: { restart: true, render_spec: 3, snapshot: "timeline", run_room: 0 },
  },
  {
    given: { revise: { ops: [{ cut: 1 }], request: "shorter", via: "click", projects: ["A"] } },
    sent: { revise: { ops: [{ cut: 1 }], via: "click" } },
  },
  {
    given: { revise: { request: "shorter", via: "voice", projects: ["A"] } },
    sent: { revise: { request: "shorter", via: "voice", projects: ["A"] } },
  },
  {
    given: { approve: { via: "click", credits: 4, more: 1 } },
    sent: { approve: { via: "click", credits: 4 } },
  },
])("a step sends only known fields: $given", ({ given, sent }) => {
  expect(stepBodyOf(given)).toEqual(sent);
});

test("encodes an audio window only if it is valid", () => {
  const header = encodeWindow({ offset_s: 0, index: 0, key: "main" });
  // Keys come out in a fixed order, whatever order the caller used.
  expect(Buffer.from(header, "base64url").toString()).toBe('{"key":"main","index":0,"offset_s":0}');
  // Each case spoils one field of a valid window; 513 characters is one over the limit.
  for (const wrong of [{ key: "x".repeat(513) }, { index: 1.5 }, { offset_s: -0.1 }]) {
    expect(() => encodeWindow({ key: "main", index: 0, offset_s: 0, ...wrong })).toThrow(TypeError);
  }
});

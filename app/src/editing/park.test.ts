/*
 * Pins down when video editing counts as parked, and that parked channels and gates refuse without
 * reaching the feature. The table feeds builds to videoEditingParked, while the two tests wrap a
 * test registry and a recording gate and look at what comes through. Both end on the unparked
 * case, where the very object passed in must come back.
 */
import { expect, test } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { parkedGate, parkedIpc, type StudioGate, videoEditingParked } from "./park.ts";

// The value isn't trimmed, so " 1" parks. The last row leaves out packaged, which parks too,
// because it has to be exactly false.
test.each([
  [{ packaged: false, env: { OTTERVALE_VIDEO_EDITING: "1" } }, false],
  [{ packaged: false, env: { OTTERVALE_VIDEO_EDITING: " 1" } }, true],
  [{ packaged: false, env: { OTTERVALE_VIDEO_EDITING: "true" } }, true],
  [{ packaged: false, env: {} }, true],
  [{ packaged: true, env: { OTTERVALE_VIDEO_EDITING: "1" } }, true],
  [{ env: { OTTERVALE_VIDEO_EDITING: "1" } }, true],
])("%j is parked: %s", (build, parked) => {
  expect(videoEditingParked(build)).toBe(parked);
});

test("a parked channel answers a trusted page, and never reaches the feature", async () => {
  const page = createTestChannels();
  parkedIpc(page.registry, true).handle("auth:status", page.fromTrustedFrame, () => {
    throw new Error("reached");
  });
  const answer = await page.ask("auth:status");
  expect(answer).toEqual({ ok: false, why: "parked" });
  // Overwrites the received answer. If refusals shared one object, the next ask would return the
  // changed words.
  Object.assign(Object(answer), { why: "changed by the page" });
  expect(await page.ask("auth:status")).toEqual({ ok: false, why: "parked" });
  expect(parkedIpc(page.registry, false)).toBe(page.registry);
});

test("a parked gate stays shut, but the real one still hears", () => {
  const heard: unknown[] = [];
  const listeners: ((allowed: boolean) => void)[] = [];
  const gate: StudioGate = {
    allowed: () => true,
    hear: (answer) => heard.push(answer) > 0,
    noteSetting: () => true,
    onChange(listener) {
      listeners.push(listener);
      return () => {};
    },
  };
  const seen: boolean[] = [];
  const parked = parkedGate(gate, true);
  parked.onChange((allowed) => seen.push(allowed));
  listeners.forEach((listener) => listener(true));
  expect([parked.allowed(), parked.hear("on"), parked.noteSetting()]).toEqual([
    false,
    false,
    false,
  ]);
  // The listener was sent true, yet it hears false.
  expect({ heard, seen }).toEqual({ heard: ["on"], seen: [false] });
  expect(parkedGate(gate, false)).toBe(gate);
});

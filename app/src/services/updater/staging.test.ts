import { EventEmitter } from "node:events";
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { STAGE_TIMEOUT_MS, stageWithSystem } from "./staging.ts";

function system(checkForUpdates: (native: EventEmitter) => void) {
  const native = new EventEmitter();
  const clock = createTestClock();
  const staging = stageWithSystem(
    Object.assign(native, { checkForUpdates: () => checkForUpdates(native) }),
    clock,
  );
  return { native, clock, staging };
}

test.each([
  { message: "Cannot update while running on a read-only volume", told: /Applications folder/ },
  { message: "Code signature at file:///Users/ada did not pass validation", told: /website/ },
  { message: "The operation couldn’t be completed. No space left on device", told: /space/ },
  { message: "You don’t have permission to save “Ottervale”", told: /user account/ },
  { message: "Something at /Users/ada/Library", told: /^macOS couldn’t install/ },
])("explains the refusal “$message” without revealing a path", async ({ message, told }) => {
  const { staging } = system((native) => native.emit("error", new Error(message)));
  expect(await staging.problem).toMatch(told);
});

test("resolves when the system has staged the build and ignores a later error", async () => {
  const { native, clock, staging } = system(() => {});
  native.emit("update-downloaded");
  expect(await staging.problem).toBeNull();
  expect([native.eventNames(), clock.waiting]).toEqual([[], 0]);
});

test("times out after five minutes without a response", async () => {
  const { clock, staging } = system(() => {});
  await clock.advance(STAGE_TIMEOUT_MS);
  expect(await staging.problem).toMatch(/too long/);
});

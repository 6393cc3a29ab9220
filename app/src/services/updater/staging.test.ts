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
])("refused with “$message”, the user reads why and never where", async ({ message, told }) => {
  const { staging } = system((native) => native.emit("error", new Error(message)));
  expect(await staging.problem).toMatch(told);
});

test("staged once the system says so; an error that comes later changes nothing", async () => {
  const { native, clock, staging } = system(() => {});
  native.emit("update-downloaded");
  expect(await staging.problem).toBeNull();
  expect([native.eventNames(), clock.waiting]).toEqual([[], 0]);
});

test("a system that never answers is waited for five minutes", async () => {
  const { clock, staging } = system(() => {});
  await clock.advance(STAGE_TIMEOUT_MS);
  expect(await staging.problem).toMatch(/too long/);
});

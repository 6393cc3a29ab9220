/*
 * Runs leaveOut with a capture that fails, and logs the window's calls and the capture in one
 * array so that their order can be checked.
 */
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { Core } from "../core/contract.ts";
import { createOwnWindow } from "./own-window.ts";

test.each([
  { name: "at once after typing", isTyped: true, waitMs: 0 },
  { name: "from the next frame on otherwise", isTyped: false, waitMs: 100 },
])("the window is left out of the picture, $name, and is back even if that fails", async (row) => {
  const clock = createTestClock();
  const did: unknown[] = [];
  const win = {
    isDestroyed: () => false,
    isVisible: () => true,
    setContentProtection: (isOut: boolean) => did.push(isOut),
  };
  const { typing, leaveOut } = createOwnWindow({ state: { win }, clock } as unknown as Core);
  if (row.isTyped) typing(true);
  const taken = leaveOut(async () => {
    did.push("picture");
    throw new Error("not permitted");
  });
  // Has to be attached before the clock moves, or the rejection would come while nothing handles
  // it.
  const failed = expect(taken).rejects.toThrow("not permitted");
  // After typing, the capture runs within the call itself; otherwise it waits for the 70 ms sleep,
  // which the row's 100 ms outlast.
  expect(did).toEqual(row.isTyped ? [true, "picture"] : [true]);
  await clock.advance(row.waitMs);
  await failed;
  expect(did).toEqual([true, "picture", false]);
});

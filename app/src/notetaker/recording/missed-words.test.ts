/*
 * Plays the end of one run and the start of the next two, which share nothing but the mark file in
 * the test folder. That is why start builds a new object each time.
 */
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { deferred } from "#main/shared/async.ts";
import { createMissedWords } from "./missed-words.ts";

const folder = testFolder();

test.each([
  { name: "arrive in time and are saved", isSaved: true, isMissing: false },
  { name: "arrive too late", isInTime: false, isSaved: true, isMissing: true },
  { name: "can't be written", isSaved: false, isMissing: true },
  { name: "of an earlier call can't be written", isInCall: false, isSaved: false, isMissing: true },
])(
  "the next start learns once whether the last words are missing: they $name",
  async ({ isInCall = true, isInTime = true, isSaved, isMissing }) => {
    const start = () => createMissedWords(() => folder());
    const quitting = start();
    const words = deferred<void>();
    // Without a call watch never runs, so only the failed save can leave the mark.
    const waited = isInCall ? quitting.watch(words.promise) : null;
    if (isInTime) words.resolve();
    if (isInTime) await waited;
    quitting.ended(isSaved);
    words.resolve(); // dropping a recording ends the wait for its words too
    await waited;
    // The first take removes the mark, so the second one returns false.
    expect([start().take(), start().take()]).toEqual([isMissing, false]);
  },
);

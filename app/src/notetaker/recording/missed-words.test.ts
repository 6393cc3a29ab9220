import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { deferred } from "#main/shared/async.ts";
import { createMissedWords } from "./missed-words.ts";

const folder = testFolder();

test.each([
  { name: "arrive in time and are saved", isInTime: true, isSaved: true },
  { name: "arrive too late", isInTime: false, isSaved: true },
  { name: "can't be written", isInTime: true, isSaved: false },
])(
  "the next start learns once whether the last words are missing: they $name",
  async ({ isInTime, isSaved }) => {
    const start = () => createMissedWords(() => folder());
    const quitting = start();
    const words = deferred<void>();
    const waited = quitting.watch(words.promise);
    if (!isInTime) quitting.giveUp();
    words.resolve(); // dropping a recording ends the wait for its words too
    await waited;
    quitting.giveUp();
    quitting.saved(isSaved);
    expect([start().take(), start().take()]).toEqual([!(isInTime && isSaved), false]);
  },
);

import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { deferred } from "#main/shared/async.ts";
import { createMissedWords } from "./missed-words.ts";

const folder = testFolder();

test.each([
  { name: "arrive before the app has quit", isInTime: true },
  { name: "do not", isInTime: false },
])(
  "the next start learns once whether the last words are missing: they $name",
  async ({ isInTime }) => {
    const start = () => createMissedWords(() => folder());
    const quitting = start();
    const words = deferred<void>();
    const waited = quitting.watch(words.promise);
    if (!isInTime) quitting.giveUp();
    words.resolve(); // dropping a recording ends the wait for its words too
    await waited;
    expect([start().take(), start().take()]).toEqual([!isInTime, false]);
  },
);

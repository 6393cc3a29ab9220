import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { deferred } from "#main/shared/async.ts";
import { createMissedWords } from "./missed-words.ts";

const folder = testFolder();

test.each([
  { name: "arrive in time and are saved", isInTime: true, isSaved: true },
  { name: "arrive too late", isInTime: false, isSaved: true },
  { name: "are not saved", isInTime: true, isSaved: false },
  { name: "can't be written", isInTime: true, isSaved: true, failing: [1] },
  {
    name: "can't be written, but another discussion can",
    isInTime: true,
    isSaved: true,
    failing: [0],
  },
])(
  "the next start learns once whether the last words are missing: they $name",
  async ({ isInTime, isSaved, failing = [] as number[] }) => {
    const start = () => createMissedWords(() => folder());
    const quitting = start();
    const words = deferred<void>();
    const waited = quitting.watch(words.promise);
    if (!isInTime) quitting.giveUp();
    words.resolve(); // dropping a recording ends the wait for its words too
    await waited;
    quitting.giveUp();
    for (const at of [0, 1]) quitting.noteSave({ createdAt: `call ${at}` }, !failing.includes(at));
    if (isSaved) quitting.saved();
    const isMissing = !(isInTime && isSaved && failing.length === 0);
    expect([start().take(), start().take()]).toEqual([isMissing, false]);
  },
);

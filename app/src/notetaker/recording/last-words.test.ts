/*
 * Saves a three-turn discussion through createLastWords into a session store in a test folder and
 * checks which records are there afterwards. The helper open stores the first turns as the page
 * would and reports that through noteSaved, so each test starts from a chosen gap between memory
 * and store. Each test then calls save and looks at its result, at the stored records, or at both.
 */
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestSecureStore } from "#dev/test-kit/settings.ts";
import { createSessions } from "../sessions.ts";
import { Discussion } from "./discussion.ts";
import { createLastWords } from "./last-words.ts";

const folder = testFolder();
const BEGAN = Date.parse("2024-03-15T14:30:00.000Z");
const SAID = ["Who ships it?", "I will.", "By Thursday."];

/** The page has saved the first `savedCount` turns. */
function open(savedCount: number) {
  const secureStore = createTestSecureStore("ada");
  const sessions = createSessions({ secureStore, baseDir: () => folder() });
  const discussion = new Discussion(BEGAN);
  for (const [at, text] of SAID.entries())
    discussion.transcript.add({
      channel: "them",
      text,
      ts: BEGAN + 9000 + at,
      startedAt: BEGAN + at,
    });
  const lastWords = createLastWords({ sessions, current: () => discussion });
  const transcript = discussion.transcript.recent().slice(0, savedCount);
  const record = { createdAt: new Date(BEGAN).toISOString(), transcript, notes: "mine" };
  // With savedCount 0 the id stays empty and noteSaved is not called. Had it been called without a
  // record, save would take the discussion for a deleted one and write nothing.
  const id = savedCount > 0 ? sessions.saveSession(record).id : "";
  if (id) lastWords.noteSaved(record);
  const records = () => sessions.listIds(9).map((one) => sessions.loadSession(one));
  return { secureStore, sessions, lastWords, id, records };
}

test.each([
  { name: "not saved yet", savedCount: 0, notes: "" },
  { name: "saved without its end", savedCount: 1, notes: "mine" },
  { name: "saved whole", savedCount: 3, notes: "mine" },
])("a discussion that is $name is whole in one record afterwards", ({ savedCount, notes }) => {
  const { lastWords, records } = open(savedCount);
  // The second save finds each turn's channel and ts in the record, so it returns true before it
  // writes.
  expect([lastWords.save(), lastWords.save()]).toEqual([true, true]);
  const transcript = SAID.map((text) => expect.objectContaining({ text }));
  expect(records()).toEqual([expect.objectContaining({ notes, transcript })]);
});

test("a discussion that the user has deleted stays deleted", () => {
  const { lastWords, sessions, id, records } = open(1);
  sessions.deleteSession(id);
  expect(lastWords.save()).toBe(true);
  expect(records()).toEqual([]);
});

test("tells when words can’t be saved", () => {
  const { lastWords, secureStore } = open(1);
  // Two of the three turns are still missing, so save has to write. With savedCount 3 it would
  // return true without writing.
  vi.spyOn(secureStore, "isEncryptionAvailable").mockReturnValue(false);
  expect(lastWords.save()).toBe(false);
});

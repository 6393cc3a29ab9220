import { writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestSecureStore } from "#dev/test-kit/settings.ts";
import { createOwedRecap } from "./owed-recap.ts";
import { Discussion } from "./recording/discussion.ts";
import { createSessions } from "./sessions.ts";

const folder = testFolder();
const BEGAN = Date.parse("2024-03-15T14:30:00.000Z");
const SAID = ["Who ships it?", "I will.", "On Friday?", "By Thursday.", "Then we are done."];

function open({ aiNotes = "", said = SAID, laterMs = 60_000 } = {}) {
  const baseDir = () => folder();
  const sessions = createSessions({ secureStore: createTestSecureStore("ada"), baseDir });
  const transcript = said.map((text, index) => ({
    channel: index % 2 ? "you" : "them",
    speaker: index % 2 ? "You" : "Ana",
    text,
    ts: BEGAN + 10_000 * index,
    startedAt: BEGAN + 10_000 * index,
  }));
  const createdAt = new Date(BEGAN).toISOString();
  sessions.saveSession({ id: "call", createdAt, transcript, aiNotes, notes: "mine" });
  const summarise = vi.fn(async (_text: string): Promise<string | null> => "Ships by Thursday.");
  const file = vi.fn((id: string, summary: string) => {
    const record = sessions.loadSession(id);
    return sessions.saveSession({ ...record, aiNotes: summary }).persisted;
  });
  /** Each start of the app makes a new one. */
  const start = (markDir = baseDir) =>
    createOwedRecap({ baseDir: markDir, sessions, summarise, file, now: () => BEGAN + laterMs });
  return { start, summarise, file, saved: () => sessions.loadSession("call") };
}

function discussion(id: string, turnCount = SAID.length): Discussion {
  const begun = new Discussion(BEGAN, id);
  for (const text of SAID.slice(0, turnCount)) begun.transcript.add({ text });
  return begun;
}

test("the next start that reaches the model writes the summary into the saved discussion, once", async () => {
  const { start, summarise, file, saved } = open();
  start().owe(discussion("call"));
  start().owe(discussion("other")); // another recording, of which nothing was saved
  for (let at = 0; at < 9; at++) start().owe(discussion(`try ${at}`, 1)); // tried out
  summarise.mockResolvedValueOnce(null); // no network yet
  file.mockReturnValueOnce(false); // the disk is full
  for (let starts = 0; starts < 4; starts++) await start().writeOwed();
  expect(summarise).toHaveBeenCalledTimes(3);
  expect(summarise.mock.lastCall?.[0]).toMatch(/^Ana: Who ships it\?\nMe: I will\./);
  expect(saved()).toMatchObject({ aiNotes: "Ships by Thursday.", notes: "mine" });
});

test("a summary stays owed although the list can't be read when the next one joins it", async () => {
  const { start, summarise } = open();
  start().owe(discussion("call"));
  const heldOpen = vi.fn(folder).mockImplementationOnce(() => {
    throw new Error("EBUSY");
  });
  const next = start(heldOpen);
  next.owe(discussion("other"));
  next.owe(discussion("other")); // with its next words
  await start().writeOwed();
  expect(summarise).toHaveBeenCalledOnce();
});

test("a discussion with nothing to note is asked about once", async () => {
  const { start, summarise, saved } = open();
  start().owe(discussion("call"));
  summarise.mockResolvedValue("");
  for (let starts = 0; starts < 3; starts++) await start().writeOwed();
  expect(summarise).toHaveBeenCalledOnce();
  expect(saved()).toMatchObject({ aiNotes: "" });
});

test.each([
  { name: "has a summary", given: { aiNotes: "Already written." } },
  { name: "is too short", given: { said: ["Hello?"] } },
  { name: "is over a week old", given: { laterMs: 700_000_000 } },
])("writes nothing for a discussion that $name", async ({ given }) => {
  const { start, summarise } = open(given);
  start().owe(discussion("call"));
  await start().writeOwed();
  expect(summarise).not.toHaveBeenCalled();
});

test("a summary that an older build owed is written, too", async () => {
  const { start, saved } = open();
  writeFileSync(folder("summary-owed.json"), JSON.stringify([BEGAN]));
  await start().writeOwed();
  expect(saved()).toMatchObject({ aiNotes: "Ships by Thursday." });
});

const FRIDAY = Date.parse("2024-03-15T16:30:00.000Z");
const MONDAY = Date.parse("2024-03-18T08:00:00.000Z");

test("a call after which the computer was shut down for the weekend gets its summary on Monday", async () => {
  const baseDir = () => folder();
  const sessions = createSessions({ secureStore: createTestSecureStore("ada"), baseDir });
  const call = new Discussion(FRIDAY, "call");
  for (const [at, text] of SAID.entries()) call.transcript.add({ text, ts: FRIDAY + 10_000 * at });
  const createdAt = new Date(FRIDAY).toISOString();
  sessions.saveSession({ id: "call", createdAt, transcript: call.transcript.recent() });

  const summarise = vi.fn(async () => "Ships by Thursday.");
  const file = vi.fn(() => true);
  const startAt = (now: number) =>
    createOwedRecap({ baseDir, sessions, summarise, file, now: () => now });
  startAt(FRIDAY).owe(call);
  await startAt(MONDAY).writeOwed();
  expect(file.mock.calls).toEqual([["call", "Ships by Thursday."]]);
});

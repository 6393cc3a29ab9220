/*
 * Runs the record writer against session files in a test folder, on a clock that moves only when
 * told to. Tests open their own discussion, change its words or summary, then save at once or
 * advance past the three-second delay, and read the result back through the sessions. Failures are
 * staged by replacing one method of that sessions object, which the writer looks up at every call.
 */
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestSecureStore } from "#dev/test-kit/settings.ts";
import { createSessions } from "../sessions.ts";
import { createDiscussions } from "./discussion.ts";
import { createRecords } from "./records.ts";

const folder = testFolder();

function open() {
  const clock = createTestClock();
  const sessions = createSessions({
    secureStore: createTestSecureStore("ada"),
    baseDir: () => folder(),
  });
  const discussions = createDiscussions({
    clock,
    send: () => {},
    newId: sessions.newId,
    micKeys: () => [],
    ntInvitedNames: () => [],
  });
  const told: string[] = [];
  const records = createRecords({
    clock,
    sessions,
    discussions,
    isRecording: () => true,
    provider: () => "test",
    saved: () => {},
    unsaved: (why) => void told.push(why),
  });
  discussions.ntOpenDiscussion();
  const discussion = discussions.current();
  const { id, transcript } = discussion;
  // The writer learns of a turn only through `changed`, which also starts the save timer.
  const say = (text: string, speaker = "Speaker 2") => {
    const turn = transcript.add({ channel: "them", speaker, text, ts: 1000 + transcript.length });
    records.changed(discussion);
    return turn;
  };
  return { clock, sessions, discussions, records, discussion, id, say, told };
}

test("words are in the record within five seconds, and the page only adds to them", async () => {
  const { clock, sessions, records, id, say } = open();
  // With no record stored yet, this writes one that takes its start time from the live discussion.
  records.add({ id, notes: "Ask Ana", exchanges: [] }); // typed before the first word
  say("We ship on Friday.");
  await clock.advance(5_000);
  // Stored fields win over the empty transcript and createdAt; only the notes get through.
  records.add({ id, notes: "Ask Ana and Ben", transcript: [], createdAt: "" });
  expect(sessions.listIds(9)).toEqual([id]);
  expect(sessions.loadSession(id)).toMatchObject({
    notes: "Ask Ana and Ben",
    transcript: [{ text: "We ship on Friday." }],
    createdAt: new Date(clock.now() - 5_000).toISOString(),
  });
});

test("a summary that the user has changed is replaced only once they ask for another", () => {
  const { sessions, records, discussion, id } = open();
  const summarise = (notes: string) => {
    // Set on every call, because a successful write clears it to null.
    discussion.summary = { notes, speakers: [] };
    records.changed(discussion);
    records.save();
    return sessions.loadSession(id)?.aiNotes;
  };
  summarise("Ship it.");
  records.add({ id, aiNotes: "Ship it on Friday.", isSummaryEdited: true });
  expect(summarise("Ship it soon.")).toBe("Ship it on Friday.");
  // Drops the edited flag alone. The summary refused above is already used up, so another has to
  // arrive.
  records.allowSummary(id);
  expect(summarise("Ship it now.")).toBe("Ship it now.");
});

test("a record that can't be read now is not written over, and gets its words later", async () => {
  const { clock, sessions, records, id, say, told } = open();
  say("First.");
  records.save();
  // The file still exists, so null means unreadable, not absent, and the write throws before it
  // can replace the first turn.
  const load = vi.spyOn(sessions, "loadSession").mockReturnValue(null); // another program holds it open
  say("Second.");
  expect(records.save()).toBe(false);
  await clock.advance(5_000);
  // Two saves have failed by now, the direct one and the timer's at 3 s, but the reason is told
  // once until a write succeeds.
  expect(told).toEqual(["unreadable"]);
  load.mockRestore();
  // The failure at 3 s queued another try for 6 s, which falls within this step.
  await clock.advance(5_000);
  expect(sessions.loadSession(id)?.transcript).toMatchObject([
    { text: "First." },
    { text: "Second." },
  ]);
});

test.each([
  { shown: "", names: ["Tom Baker", "Tom Baker", "Tom Baker"] },
  { shown: "Tom", names: ["Them", "Tom Baker", "Them"] },
])(
  "a new name for “Them” reaches the record; shown in the call's window as “$shown”",
  async ({ shown, names }) => {
    const { clock, sessions, records, discussion, id, say } = open();
    for (const name of ["Ana", "Tom"]) {
      const turn = say(`I am ${name}.`, "Them");
      if (turn) discussion.screenNames.set(turn, name);
    }
    records.save();
    // Without a shown name the stored record is edited at once; with one, the change waits for the
    // timed save.
    expect(records.rename(id, "Them", " Tom  Baker ", shown)).toBe(true);
    say("Bye.", discussion.renames.labelFor("Them"));
    await clock.advance(5_000);
    const { transcript = [] } = sessions.loadSession(id) ?? {};
    expect(transcript.map((turn) => Object(turn).speaker)).toEqual(names);
  },
);

test("a discussion that could not be deleted still gets its last words", async () => {
  const { clock, sessions, records, id, say } = open();
  say("First.");
  records.save();
  vi.spyOn(sessions, "deleteSession").mockReturnValue(false); // another program holds it open
  // The file remains, so the id isn't marked as removed and later changes are still queued.
  expect(records.remove(id)).toBe(false);
  say("Second.");
  await clock.advance(5_000);
  expect(sessions.loadSession(id)?.transcript).toHaveLength(2);
});

test("a discussion that the user deletes stays deleted, unless the page brings it back", async () => {
  const { clock, sessions, records, id, say } = open();
  say("First.");
  records.save();
  const record = sessions.loadSession(id);
  records.remove(id);
  say("Second.");
  await clock.advance(5_000);
  expect(sessions.listIds(9)).toEqual([]);
  // Lifts the removal and queues the live discussion: the given record holds one turn, the timed
  // save writes both.
  records.add({ ...record });
  await clock.advance(5_000);
  expect(sessions.loadSession(id)?.transcript).toHaveLength(2);
});

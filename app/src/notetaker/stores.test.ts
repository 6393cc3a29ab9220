/*
 * Checks how discussions, notes and the meeting's context are sealed, listed and kept on disk,
 * mostly when something goes wrong: a locked secure store, another user's key, damaged bytes or
 * files that appear late. The stores work on real files in a test folder. Calling open again gives
 * new stores over the same files, as after a relaunch, while lock makes encryption unavailable
 * until the spy is restored. Several tests follow one rule: text that the user has not been shown
 * is put before new text and not overwritten.
 */
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestSecureStore } from "#dev/test-kit/settings.ts";
import { createRecapStore } from "./recap-store.ts";
import { createSessionFiles } from "./session-files.ts";
import { createSessions } from "./sessions.ts";

const folder = testFolder();
const CREATED_AT = "2024-03-15T14:30:00.000Z";

/**
 * A different user gets a secure store that cannot open what the others sealed. A different
 * account gets another folder. Sessions and files share one secure store, so one lock covers both.
 */
function open({ user = "ada", account = "" } = {}) {
  const secureStore = createTestSecureStore(user);
  const baseDir = () => folder(account);
  return {
    sessions: createSessions({ secureStore, baseDir }),
    files: createSessionFiles({ store: createRecapStore(secureStore), baseDir }),
    lock: () => vi.spyOn(secureStore, "isEncryptionAvailable").mockReturnValue(false),
  };
}

test("a discussion is one sealed file, however hostile its fields, and only its account lists it", () => {
  const { sessions } = open();
  // The id and the date both try to climb out of the folder, and the date is 300 characters long.
  // The directory listing below shows that the file still lands in sessions, under the id that was
  // returned.
  const first = sessions.saveSession({
    id: "../x",
    createdAt: "../a b".repeat(50),
    profile: "x/y",
    notes: "secret",
  });
  // Spreading the first result keeps its id, so this replaces the file and adds no second one.
  sessions.saveSession({
    ...first,
    title: "Launch",
    speakerSuggestions: [{ label: "Them", name: "Ana", from: "guess" }],
  });

  expect(readdirSync(folder("sessions"))).toEqual([`${first.id}.json.enc`]);
  expect(readFileSync(folder("sessions", `${first.id}.json.enc`), "latin1")).not.toContain(
    "secret",
  );
  // New stores have nothing in memory, so this must come from the disk. The speaker suggestions
  // are not there, as they are not saved.
  const loaded = open().sessions.loadSession(first.id);
  expect(loaded).toMatchObject({ title: "Launch", profile: "x/y", notes: "secret" });
  expect(loaded).not.toHaveProperty("speakerSuggestions");
  expect(open({ account: "other" }).sessions.listSessions()).toEqual([]);
});

test("a record that another install sealed is listed as unreadable and can be deleted", () => {
  const { id } = open({ user: "ben" }).sessions.saveSession({ createdAt: CREATED_AT });
  const { sessions } = open();
  sessions.saveSession({ title: "Today", transcript: [{}] });
  // The sealed content cannot be opened here, so the date of the unreadable record has to come
  // from outside it. The newest discussion comes first.
  const listed = sessions.listSessions();
  expect(listed).toMatchObject([
    { title: "Today", turnCount: 1 },
    { id, createdAt: "2024-03-15T14:30:00", unreadable: true },
  ]);
  // Separates a record that will stay unreadable from one that only waits for the secure store to
  // be unlocked.
  expect(listed[1]).not.toHaveProperty("locked");
  expect([sessions.deleteSession(id), sessions.deleteSession(id)]).toEqual([true, false]);
});

test.each([
  { name: "what was only asked", record: {}, title: "You asked: Which month was the best?" },
  { name: "a call without a title", record: { transcript: [{}] }, title: "Discussion" },
  { name: "a call with a title", record: { transcript: [{}], title: "Launch" }, title: "Launch" },
])("the list calls $name “$title”", ({ record, title }) => {
  const { sessions } = open();
  // The line break in the question has to become a space in the title.
  const exchanges = [{ question: "Which month was\nthe best?", answer: "June." }];
  sessions.saveSession({ exchanges, ...record });
  expect(sessions.listSessions()).toMatchObject([{ title }]);
});

test("while the secure store is locked nothing is written, and earlier versions stay", () => {
  const { sessions, files, lock } = open();
  const { id } = sessions.saveSession({ notes: "first" });
  files.writeNotes("first");
  const locked = lock();
  expect([
    sessions.saveSession({ id, notes: "second" }).persisted,
    files.writeNotes("second"),
  ]).toEqual([false, false]);
  // It must not be offered for deletion as a damaged one.
  expect(sessions.listSessions()).toMatchObject([{ id, unreadable: true, locked: true }]);
  locked.mockRestore();
  // The failed saves left the files of the first ones untouched.
  expect([sessions.loadSession(id)?.notes, files.readNotes()]).toEqual(["first", "first"]);
});

test("an older build's plain files are read, and sealed as soon as that is possible", () => {
  const { sessions, files, lock } = open();
  writeFileSync(join(sessions.getSessionDir(), "old.json"), JSON.stringify({ title: "Old" }));
  // Starts with a byte order mark, which must not show up in the text.
  writeFileSync(files.notesPath(), "\ufeffhello");
  const read = () => [sessions.listSessions()[0]?.title, files.readNotes()];

  const locked = lock();
  // Reading works while locked, but the plain file stays, because it can be replaced only once a
  // sealed copy can be written.
  expect([read(), readdirSync(folder("sessions"))]).toEqual([["Old", "hello"], ["old.json"]]);
  locked.mockRestore();
  // This read does the sealing, so the next one has to open the sealed copies.
  read();
  expect([read(), readdirSync(folder("sessions"))]).toEqual([["Old", "hello"], ["old.json.enc"]]);
  expect(readFileSync(files.notesPath(), "latin1")).not.toContain("hello");
});

test("thoughts that could not be read are not lost by what is written next", () => {
  const { files, lock } = open();
  files.writeNotes("first");
  const locked = lock();
  expect([files.readNotes(), files.writeNotes(""), files.writeNotes("second")]).toEqual([
    "",
    false,
    false,
  ]);
  locked.mockRestore();
  // Two steps of the same typing. The unread "first" is put in front once, and "second" replaces
  // "sec", so the result is not "first", "sec" and "second" in a row.
  expect([files.writeNotes("sec"), files.writeNotes("second")]).toEqual([true, true]);
  expect(files.readNotes()).toBe("first\n\nsecond");
  // The whole text has been read by now, so what is written next replaces all of it.
  files.writeNotes("third");
  expect(files.readNotes()).toBe("third");

  const damaged = Buffer.from("v10 damaged");
  writeFileSync(files.notesPath(), damaged);
  files.readNotes();
  files.writeNotes("fourth");
  // The damaged bytes are moved to a file beside the notes, unchanged, before the new text takes
  // their place.
  const aside = readdirSync(folder()).find((name) => name.includes(".corrupt-")) ?? "";
  expect([files.readNotes(), readFileSync(folder(aside))]).toEqual(["fourth", damaged]);
});

test("a meeting's context that could not be read is used later, and not lost by what is typed next", () => {
  const saved = open();
  const save = (files: typeof saved.files, text: string) => {
    files.setMeetingContext(text);
    return files.persistMeetingContext();
  };
  save(saved.files, "Agenda");
  // The lock is set before loading, so the saved context cannot be opened at launch.
  const relaunch = () => {
    const { files, lock } = open();
    const locked = lock();
    files.loadMeetingContext();
    return { files, locked };
  };

  const idle = relaunch();
  expect(idle.files.getMeetingContext()).toBe("");
  idle.locked.mockRestore();
  // No second load is needed: the getter tries again once the store is unlocked.
  expect(idle.files.getMeetingContext()).toBe("Agenda");

  const { files, locked } = relaunch();
  expect(save(files, "Guests")).toBe(false);
  locked.mockRestore();
  expect([save(files, "Guests"), files.getMeetingContext()]).toEqual([true, "Agenda\n\nGuests"]);
  // The merged text was returned just before, so saving "Guests" alone now counts as the user's
  // own edit and drops "Agenda".
  expect([save(files, "Guests"), files.getMeetingContext()]).toEqual([true, "Guests"]);

  // This store stays locked, yet clearing the context takes effect, and the load through the
  // unlocked store finds nothing. Notes differ: an empty write while they cannot be read is
  // refused.
  const cleared = relaunch().files;
  save(cleared, "");
  saved.files.setMeetingContext("");
  saved.files.loadMeetingContext();
  expect(saved.files.getMeetingContext()).toBe("");
});

test("an earlier build's thoughts and context that move in late are not lost by what is typed next", () => {
  const { files } = open();
  files.loadMeetingContext();
  // The store has now seen that there are no notes. It must not rely on that later, as the files
  // are written behind its back.
  expect([files.readNotes(), files.writeNotes("")]).toEqual(["", true]);
  writeFileSync(files.notesPath(), "before");
  writeFileSync(files.meetingContextPath(), "Agenda");

  files.writeNotes("sin");
  files.writeNotes("since");
  expect(files.readNotes()).toBe("before\n\nsince");
  files.setMeetingContext("Guests");
  files.persistMeetingContext();
  expect(files.getMeetingContext()).toBe("Agenda\n\nGuests");
});

test("they are not lost either if they move in after something was typed and cleared, or was not saved", () => {
  const { files, lock } = open();
  const write = (text: string) => {
    files.setMeetingContext(text);
    return [files.writeNotes(text), files.persistMeetingContext()];
  };
  const moveIn = () =>
    [files.notesPath(), files.meetingContextPath()].forEach((path) => writeFileSync(path, "old"));
  const stored = () => [files.readNotes(), files.getMeetingContext()];
  files.loadMeetingContext();
  files.readNotes();

  // After typing and clearing, the store could take the file for its own empty one. It has to
  // notice the text that moved in.
  write("typed");
  write("");
  moveIn();
  write("new");
  expect(stored()).toEqual(["old\n\nnew", "old\n\nnew"]);

  write("");
  const locked = lock();
  // A failed save must not count as stored. Otherwise the later write of the same "new" would pass
  // over the old text that arrived in between.
  expect(write("new")).toEqual([false, false]);
  locked.mockRestore();
  moveIn();
  write("new");
  expect(stored()).toEqual(["old\n\nnew", "old\n\nnew"]);
});

test.each([Buffer.from("v10 damaged"), Buffer.from([0xff, 0xfe]), Buffer.from("a\0b")])(
  "a notes file that is neither sealed by us nor text reads as empty and is left alone (%#)",
  (bytes) => {
    const { files } = open();
    writeFileSync(files.notesPath(), bytes);
    // Reading alone changes nothing on disk. Damaged notes are moved aside only when something new
    // is written.
    expect([files.readNotes(), readFileSync(files.notesPath())]).toEqual(["", bytes]);
  },
);

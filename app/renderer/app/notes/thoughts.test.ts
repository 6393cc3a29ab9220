/*
 * Follows the user's thoughts from the box to the store and into the record of a call, across
 * pauses, stops, reloads and restarts. A text can belong to the call that has just ended, to the
 * next one, or to both, and the tests tell these apart by what main.records() holds and what the
 * box shows after a new launch. Long waits let delayed saves finish before the app starts again.
 */
import { expect, test, vi } from "vitest";
import {
  call,
  click,
  launch,
  loadPage,
  main,
  press,
  restoreOldest,
  settle,
  start,
  typeThoughts,
  useNotesPage,
} from "#dev/test-kit/page/notes-page.chromium.ts";
import { byId, field } from "../elements.ts";
import { flushCommits } from "../saving/index.ts";

useNotesPage();

/** Starts the app again a while later. Returns the thoughts that the page then has. */
async function afterRestart(): Promise<string> {
  // Longer than the 700 ms typing pause, so a waiting save is sent before the restart.
  await settle(10_000);
  await launch();
  return field("notes-body").value;
}

test("thoughts are stored once, after a pause in typing", async () => {
  const notesSet = vi.spyOn(main.ov, "notesSet");
  for (const text of ["a", "ab", "abc"]) {
    typeThoughts(text);
    // Each pause is shorter than SAVE_MS, and each new text starts the timer again. After the last
    // one 600 ms have passed, so the 100 ms below complete the 700.
    await settle(600);
  }
  expect([notesSet.mock.calls.length, byId("notes-status").textContent]).toEqual([0, "Saving…"]);
  await settle(100);
  // One call with the last text alone; the second argument is the account epoch under which it was
  // typed.
  expect([notesSet.mock.calls, byId("notes-status").textContent]).toEqual([[["abc", 1]], "Saved"]);
  await settle(1_200);
  expect(byId("notes-status").textContent).toBe("");
});

test("thoughts that reached the box without an event are stored before the app quits", async () => {
  // Setting the value fires no input event, so takeBox has not run and no save is waiting.
  field("notes-body").value = "Dictated.";
  await flushCommits();
  expect(await main.ov.notesGet()).toBe("Dictated.");
});

test("thoughts kept from last time belong to the next recording, even if the page was never opened", async () => {
  await main.ov.notesSet("Kept from yesterday", 1);
  await loadPage();
  await call("Good morning.");
  main.stop();
  // A second recording starts with nothing carried over: the kept text went into the first record
  // and the store is empty again.
  await start();
  expect(main.records()).toMatchObject([{ notes: "Kept from yesterday" }]);
  expect(await main.ov.notesGet()).toBe("");
});

test("questions typed in the evening are there for tomorrow's call", async () => {
  typeThoughts("Ask Ben who pays for the train");
  expect(await afterRestart()).toBe("Ask Ben who pays for the train");
});

test("questions typed after a call are there for the next one, also after a restart", async () => {
  main.start();
  main.say("See you tomorrow.");
  main.stop();
  await settle(1_000);
  typeThoughts("Ask Ben who pays for the train");
  expect(await afterRestart()).toBe("Ask Ben who pays for the train");
});

test("a call is listed once, also if something was typed before it began", async () => {
  typeThoughts("Ask Ben who pays for the train");
  await settle(10_000);
  main.start();
  main.say("Good morning.");
  main.stop();
  await settle(10_000);
  // A single record must hold both the text typed beforehand and the words said later.
  expect(main.records()).toMatchObject([
    { notes: "Ask Ben who pays for the train", transcript: [{ text: "Good morning." }] },
  ]);
});

test("what was typed during a call stays with it, and only the rest is there after a restart", async () => {
  main.start();
  typeThoughts("Order paper");
  main.say("See you tomorrow.");
  main.stop();
  expect(await afterRestart()).toBe("");
  main.start();
  typeThoughts("Call Tom");
  main.stop();
  // "Call Tom" was in the box at the stop, so linesWithout takes that line away and leaves the one
  // typed afterwards.
  typeThoughts("Call Tom\nAsk Ben who pays for the train");
  expect(await afterRestart()).toBe("Ask Ben who pays for the train");
});

test("a list with headings comes back as it was typed", async () => {
  main.start();
  typeThoughts("Tom:\n- paper\n\nAna:\n- the map");
  main.stop();
  await settle(1_000);
  // "Tom:", "Ana:", "- the map" and the blank line occur in the old list as well. Each old line
  // cancels one match only, so the first five lines go and the second set survives whole; dropping
  // every known line would leave just "- the train" and "- lunch".
  const next = "Tom:\n- the train\n\nAna:\n- the map\n\n- lunch";
  typeThoughts(`Tom:\n- paper\n\nAna:\n- the map\n${next}`);
  expect(await afterRestart()).toBe(next);
});

test("what was typed for the next call outlives the record of the last one", async () => {
  main.start();
  typeThoughts("Order paper");
  main.say("See you tomorrow.");
  main.stop();
  await settle(1_000);
  typeThoughts("Order paper\nAsk Ben who pays for the train");
  await press("#nt-tab-sessions");
  click(".nt-delete");
  await settle(10_000);
  expect(main.records()).toEqual([]);
  await launch();
  expect(field("notes-body").value).toBe("Ask Ben who pays for the train");
});

test("thoughts on a call whose record can't be saved are there after a restart", async () => {
  const { sessionSave } = main.ov;
  main.start();
  // While the record is not saved, scheduleNotesSave stores the whole text instead of what
  // typedForNext would leave, so the thoughts are not lost with the record.
  main.ov.sessionSave = async () => ({ persisted: false, reason: "write-failed" }) as never;
  typeThoughts("Order paper");
  main.stop();
  await settle(10_000);
  main.ov.sessionSave = sessionSave;
  await launch();
  expect(field("notes-body").value).toBe("Order paper");
});

test("what was typed for the next call stays when an earlier one is restored", async () => {
  main.start();
  typeThoughts("Order paper");
  main.say("See you tomorrow.");
  main.stop();
  await settle(10_000);
  await launch();
  typeThoughts("Ask Ben who pays for the train");
  await settle(10_000);
  await restoreOldest();
  await settle(10_000);
  // Both texts share the box after the restore, yet the record below keeps its own line and the
  // restart brings back only the other.
  expect(field("notes-body").value).toBe("Order paper\nAsk Ben who pays for the train");
  expect(main.records()).toMatchObject([{ notes: "Order paper" }]);
  await launch();
  expect(field("notes-body").value).toBe("Ask Ben who pays for the train");
});

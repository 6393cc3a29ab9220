import { expect, test } from "vitest";
import {
  call,
  copied,
  main,
  press,
  restoreOldest,
  settle,
  typeThoughts,
  useNotesPage,
} from "#dev/test-kit/page/notes-page.chromium.ts";
import { byId, field } from "../../elements.ts";
import { finishExchange, startExchange, streamToken } from "../../exchanges.ts";
import { notes } from "../state.ts";

useNotesPage();

test("Restore saves what it replaces, opens the record itself, and waits for the end of a recording", async () => {
  const first = await call("Old meeting.");
  main.stop();
  await settle();
  const [old] = structuredClone(main.records());
  await call("New meeting.");
  await restoreOldest();
  expect(byId("nt-thoughts").hidden).toBe(true);
  main.stop();
  typeThoughts("Typed after the meeting");
  await restoreOldest();
  expect(byId("nt-thoughts").hidden).toBe(false);
  expect(document.activeElement).toBe(byId("nt-tab-thoughts"));
  typeThoughts("Added later");
  main.summarise(first, "Summary written again");
  await settle(10_000);
  expect(main.records()).toMatchObject([
    {
      id: old?.id,
      createdAt: old?.createdAt,
      notes: "Added later",
      aiNotes: "Summary written again",
      transcript: [{ text: "Old meeting." }],
    },
    { notes: "Typed after the meeting", transcript: [{ text: "New meeting." }] },
  ]);
});

test("Restore opens the saved discussion itself, and the next call leaves it", async () => {
  const first = await call("We ship on Friday.");
  main.stop();
  main.summarise(first, "We ship on Friday.");
  await call("Hello.");
  main.stop();
  await restoreOldest();
  typeThoughts("Tell Ann"); // it may be meant for the next call, so it is in both
  await settle(10_000);
  await call("Good morning.");
  main.stop();
  await settle(10_000);
  expect(main.records()).toMatchObject([
    { notes: "Tell Ann", transcript: [{ text: "We ship on Friday." }] },
    { notes: "", transcript: [{ text: "Hello." }] },
    { notes: "Tell Ann", aiNotes: "", transcript: [{ text: "Good morning." }] },
  ]);
});

test.each([
  { when: "after the next call", between: () => {} },
  {
    when: "after another account was signed in",
    between() {
      main.signIn("grace");
      main.signIn("ada");
    },
  },
])("Restore brings back the words and the transcript $when", async ({ between }) => {
  await call("We ship on Friday.");
  typeThoughts("Ship it");
  main.stop();
  await call("Hello.");
  main.stop();
  await settle();
  between();
  await settle();
  await restoreOldest();
  expect(field("notes-body").value).toBe("Ship it");
  expect(notes.sessionTurns).toMatchObject([{ text: "We ship on Friday." }]);
  // The Transcript tab shows the main process's.
  expect(await main.ov.ntTranscriptGet()).toMatchObject([{ text: "We ship on Friday." }]);
});

test("a call that is restored before its summary has come stays one discussion", async () => {
  const first = await call("We ship on Friday.");
  main.stop();
  await restoreOldest();
  typeThoughts("Tell Ann");
  main.summarise(first, "We ship on Friday.");
  await settle(10_000);
  expect(main.records()).toMatchObject([{ notes: "Tell Ann", aiNotes: "We ship on Friday." }]);
  expect(byId("notes-ai").textContent).toBe("We ship on Friday.");
});

test("a restored discussion is saved again only once it is changed, and then with its transcript", async () => {
  await call("See you on Friday.");
  typeThoughts("Bring cake");
  main.stop();
  await settle();
  await restoreOldest();
  await restoreOldest();
  await settle(10_000);
  expect(main.records()).toHaveLength(1);
  await press("#notes-copy");
  expect(copied()).toContain("See you on Friday.");
  typeThoughts("Bring two cakes");
  await settle(10_000);
  const transcript = [{ text: "See you on Friday." }];
  expect(main.records()).toMatchObject([{ notes: "Bring two cakes", transcript }]);
  await call("Hello.");
  main.stop();
  await settle();
  expect(main.records()).toMatchObject([{ transcript }, { transcript: [{ text: "Hello." }] }]);
});

test("the next recording begins without the notes of a restored discussion", async () => {
  await call("Old words.");
  typeThoughts("Bring cake");
  main.stop();
  await settle();
  await restoreOldest();
  await call("New words.");
  main.stop();
  await settle();
  expect(main.records()).toMatchObject([
    { notes: "Bring cake", transcript: [{ text: "Old words." }] },
    { notes: "", transcript: [{ text: "New words." }] },
  ]);
});

test("a question about something else does not double a restored discussion", async () => {
  await call("We ship on Friday.");
  main.stop();
  await call("Hello.");
  main.stop();
  await restoreOldest();
  startExchange("moxel", "What is the weather like?");
  streamToken("It is sunny.");
  finishExchange();
  await settle(10_000);
  const shipped = main
    .records()
    .filter(({ transcript }) => JSON.stringify(transcript).includes("We ship on Friday."));
  expect(shipped).toHaveLength(1);
});

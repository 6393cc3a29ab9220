import { expect, test, vi } from "vitest";
import {
  call,
  isMarked,
  loadPage,
  main,
  restoreOldest,
  settle,
  start,
  typeInto,
  typeThoughts,
  useNotesPage,
} from "#dev/test-kit/page/notes-page.chromium.ts";
import { byId, field } from "../elements.ts";
import { toggleCapture } from "../listening/index.ts";

useNotesPage();

/** Presses the button. The microphone opens when the returned function is called. */
function pressStart(): () => void {
  let open = () => {};
  vi.spyOn(main.ov, "audioFarSide").mockImplementationOnce(
    () => new Promise((resolve) => (open = () => resolve("native"))),
  );
  void toggleCapture();
  return () => open();
}

test("a meeting becomes one record, from its first words to its summary", async () => {
  typeThoughts("Ask about the paper");
  const recorded = await start();
  const { startedAt } = recorded;
  main.say("Is that the paper?", { channel: "you", speaker: "You", startedAt: startedAt + 5 });
  main.say("The quote came in.", { startedAt });
  main.stop();
  main.summarise(recorded, "## In short\nThe paper costs more.");
  await settle();
  expect(main.records().at(-1)).toMatchObject({
    id: recorded.id,
    createdAt: new Date(startedAt).toISOString(),
    title: "The paper costs more.",
    notes: "Ask about the paper",
    transcript: [{ text: "The quote came in." }, { text: "Is that the paper?" }],
  });
  expect(main.records().filter(({ transcript }) => transcript.length > 0)).toHaveLength(1);
});

test("the next meeting takes nothing of the last one, whose late words still reach its record", async () => {
  const first = await call("First meeting.");
  typeThoughts("Typed during the first");
  main.stop();
  await settle(10_000);
  typeInto("notes-ai-edit", "Summary by hand");
  typeInto("nt-find", "First");
  const second = await start();
  const byHand = { notes: "Typed during the first", aiNotes: "Summary by hand" };
  expect(main.records()).toMatchObject([byHand]);
  main.say("Second meeting.");
  main.say("Last words of the first.", {}, first);
  main.summarise(first, "Summary of the first");
  main.stop();
  await settle(1_000);
  expect(main.records()).toMatchObject([
    {
      notes: "Typed during the first",
      aiNotes: "Summary by hand",
      transcript: [{ text: "First meeting." }, { text: "Last words of the first." }],
    },
    { id: second.id, notes: "", aiNotes: "", transcript: [{}] },
  ]);
  expect([field("notes-body").value, field("nt-find").value, await main.ov.notesGet()]).toEqual([
    "",
    "",
    "",
  ]);
});

test("what is typed after a stop goes along into the next discussion, and stays in the last one", async () => {
  await call("First meeting.");
  main.stop();
  typeThoughts("Order paper");
  await settle(1_000); // the microphone is closed
  const open = pressStart();
  typeThoughts("Order paper\nAsk Ana");
  await start();
  open();
  const typed = "Order paper\nAsk Ana";
  expect(main.records()).toMatchObject([{ notes: typed }]);
  expect(field("notes-body").value).toBe(typed);
  await settle(5_000);
  expect(await main.ov.notesGet()).toBe(typed);
  expect(main.records()).toMatchObject([{ notes: typed }, { notes: typed }]);
  main.stop();
  await start();
  expect(field("notes-body").value).toBe("");
});

test("what is typed between two calls is there in the second one", async () => {
  await call("We ship on Friday.");
  typeThoughts("Ship it");
  main.stop();
  await settle(10_000);
  typeThoughts("Ship it\nQuestions for Ben");
  await settle(10_000);
  await call("Hello Ben.");
  expect(field("notes-body").value).toBe("Questions for Ben");
  main.stop();
  await settle(10_000);
  expect(main.records()).toMatchObject([
    { notes: "Ship it\nQuestions for Ben" },
    { notes: "Questions for Ben" },
  ]);
});

test("the thoughts of a meeting that the button started stay out of one that a card starts", async () => {
  const open = pressStart();
  await call("First meeting.");
  typeThoughts("Order paper");
  main.stop();
  await start();
  expect(main.records()).toMatchObject([{ notes: "Order paper" }]);
  expect(field("notes-body").value).toBe("");
  open();
});

test("an earlier version of a changed summary does not join the next meeting after a relaunch", async () => {
  const recorded = await call("We need paper.");
  main.stop();
  main.summarise(recorded, "Speaker 2 buys paper.");
  await settle(1_000);
  typeInto("notes-ai-edit", "Tom buys paper.");
  await settle(10_000);
  await loadPage();
  await call("Another meeting.");
  main.stop();
  await settle(10_000);
  expect(main.records()).toMatchObject([{ aiNotes: "Tom buys paper." }, { aiNotes: "" }]);
});

test("a start without a microphone leaves no record, and the thoughts stay", async () => {
  typeThoughts("Agenda");
  await call("Half a word");
  await settle(6_000);
  expect(main.records()).toHaveLength(1);
  main.undo();
  main.say("A late line");
  await settle(10_000);
  expect([main.records(), field("notes-body").value]).toEqual([[], "Agenda"]);
});

test.each([
  { typed: "", shown: "Order paper" },
  { typed: "For the next one", shown: "For the next one" },
])(
  "a start that is refused shows the meeting before it, unless “$typed” was typed",
  async (given) => {
    const first = await call("First meeting.");
    main.stop();
    typeThoughts("Order paper");
    main.summarise(first, "Tom buys paper.");
    await start();
    if (given.typed) typeThoughts(given.typed);
    main.refuse();
    await settle(10_000);
    expect(field("notes-body").value).toBe(given.shown);
    expect(isMarked()).toBe(!given.typed); // the unread summary is back too
    expect(main.records()[0]).toMatchObject({ notes: "Order paper", transcript: [{}] });
    expect(main.records()).toHaveLength(1);
    expect(await main.ov.ntTranscriptGet()).toHaveLength(given.typed ? 0 : 1);
  },
);

test.each(["a start that is undone", "Restore"])(
  "the last words of a meeting reach its record after %s",
  async (next) => {
    const first = await call("First words.");
    main.stop();
    await settle();
    if (next === "Restore") await restoreOldest();
    else {
      await start();
      main.undo();
    }
    main.say("Last words.", {}, first);
    main.summarise(first, "Summary of the meeting");
    await settle(10_000);
    expect(main.records()[0]).toMatchObject({
      aiNotes: "Summary of the meeting",
      transcript: [{ text: "First words." }, { text: "Last words." }],
    });
    expect(JSON.stringify(main.records().slice(1))).not.toMatch(/Last words|Summary/);
  },
);

test("a call whose page is loaded again stays one record, with the words and thoughts of both halves", async () => {
  const recorded = await call("Before.");
  typeThoughts("Ask about the price.");
  await settle(10_000);
  await loadPage();
  expect(field("notes-body").value).toBe("Ask about the price.");
  main.say("After.");
  main.stop();
  await start();
  main.summarise(recorded, "Summary of the call");
  await settle(10_000);
  expect(main.records()).toMatchObject([
    {
      id: recorded.id,
      notes: "Ask about the price.",
      aiNotes: "Summary of the call",
      transcript: [{ text: "Before." }, { text: "After." }],
    },
  ]);
});

test("a page that is loaded again after a call shows it, and its summary", async () => {
  const recorded = await call("We need paper.");
  typeThoughts("Order paper");
  main.stop();
  const typed = "Order paper\nAsk Ben";
  typeThoughts(typed);
  await settle(1_000);
  await loadPage();
  main.summarise(recorded, "Tom buys paper.");
  await settle(10_000);
  expect([field("notes-body").value, byId("notes-ai").textContent]).toEqual([
    typed,
    "Tom buys paper.",
  ]);
  expect(main.records()).toMatchObject([{ notes: typed, aiNotes: "Tom buys paper." }]);
  await start();
  expect(field("notes-body").value).toBe("Ask Ben");
});

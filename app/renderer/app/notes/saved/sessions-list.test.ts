import { expect, test } from "vitest";
import {
  call,
  click,
  main,
  press,
  settle,
  typeThoughts,
  useNotesPage,
} from "#dev/test-kit/page/notes-page.chromium.ts";

useNotesPage();

test("discussions older than the newest fifty are a press away", async () => {
  await call("Good morning.");
  main.stop();
  await settle();
  const [record] = main.records();
  for (let at = 1; at <= 60; at += 1) main.sessions.saveSession({ ...record, id: `old-${at}` });
  await press("#nt-tab-sessions");
  const count = () => document.querySelectorAll(".nt-session").length;
  expect(count()).toBe(50);
  await press(".nt-older");
  expect([count(), document.querySelector(".nt-older")]).toEqual([61, null]);
});

test("a double-click on Delete spares the discussion that moves under the pointer", async () => {
  for (const words of ["First.", "Second."]) {
    await call(words);
    main.stop();
    await settle();
  }
  await press("#nt-tab-sessions");
  for (const detail of [1, 2]) {
    document.querySelector(".nt-delete")?.dispatchEvent(new MouseEvent("click", { detail }));
    await settle();
  }
  expect(main.records()).toHaveLength(1);
});

test("a deleted discussion does not come back with its summary", async () => {
  const recorded = await call("Forget this.");
  click("#nt-tab-sessions");
  main.stop();
  await settle();
  await press(".nt-delete");
  main.summarise(recorded, "Summary");
  await settle(10_000);
  expect(main.records()).toEqual([]);
});

test("a deleted discussion leaves nothing on the page, and what is typed next is kept", async () => {
  const recorded = await call("Forget this.");
  typeThoughts("Secret");
  await settle(10_000);
  await press("#nt-tab-sessions");
  await press(".nt-delete");
  expect(main.records()).toHaveLength(1); // notes are still taken
  main.stop();
  main.summarise(recorded, "Summary");
  await settle();
  await press(".nt-delete");
  expect([main.records(), await main.ov.notesGet(), await main.ov.ntTranscriptGet()]).toEqual([
    [],
    "",
    [],
  ]);
  typeThoughts("Agenda");
  await settle(10_000);
  await press("#nt-tab-sessions");
  click(".nt-delete");
  await settle(10_000);
  expect([main.records(), await main.ov.notesGet()]).toEqual([[], "Agenda"]);
  await call("Good morning.");
  main.stop();
  await settle();
  expect(main.records()).toMatchObject([
    { notes: "Agenda", transcript: [{ text: "Good morning." }] },
  ]);
});

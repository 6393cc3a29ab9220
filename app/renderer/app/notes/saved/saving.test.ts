import { expect, test, vi } from "vitest";
import {
  call,
  main,
  openOldest,
  settle,
  start,
  typeThoughts,
  useNotesPage,
} from "#dev/test-kit/page/notes-page.chromium.ts";
import { startExchange, streamToken } from "../../exchanges.ts";
import { flushCommits, hasUnsaved } from "../../saving/index.ts";

useNotesPage();

test("a question asked without any notes is saved with its answer so far, and shown in Sessions", async () => {
  startExchange("ask", "Why is the sky blue?");
  streamToken("Air");
  await flushCommits(); // a quit waits for this
  expect(main.records()).toMatchObject([
    { exchanges: [{ question: "Why is the sky blue?", answer: "Air" }] },
  ]);
  await openOldest();
  expect(document.querySelector(".nt-kept")?.textContent).toMatch(/Why is the sky blue\?\s*Air/);
});

test("a discussion that can't be saved is saved later, also after the next start", async () => {
  await call("Hard to save.");
  typeThoughts("Free some space");
  main.state.isDiskFull = true;
  main.stop();
  await start();
  await settle(20_000);
  expect([main.records(), main.state.unsaved]).toEqual([[], ["write-failed"]]);
  main.state.isDiskFull = false;
  main.stop(); // saves the next discussion, and must not cancel the retry
  await settle(10_000);
  expect(main.records()).toMatchObject([
    { notes: "Free some space", transcript: [{ text: "Hard to save." }] },
  ]);
});

test("a refused discussion would be lost by a sign-out, but not by that of the next account", async () => {
  main.state.isDiskFull = true;
  startExchange("ask", "Why is it hard to save?");
  await flushCommits();
  expect(hasUnsaved()).toBe(true);
  main.signIn("grace");
  expect(hasUnsaved()).toBe(false);
  startExchange("ask", "Why is it still hard?");
  await flushCommits();
  expect(hasUnsaved()).toBe(true);
  main.state.isDiskFull = false;
  await flushCommits();
  expect(hasUnsaved()).toBe(false);
});

test("a quit waits for the save of a stop that is queued behind another", async () => {
  await call("Hello.");
  const save = main.ov.sessionSave.bind(main.ov);
  let answer = () => {};
  vi.spyOn(main.ov, "sessionSave").mockImplementationOnce(async (record) => {
    await new Promise<void>((resolve) => (answer = resolve));
    return save(record);
  });
  await settle(5_000);
  main.say("Bye.");
  main.stop();
  const quit = flushCommits().then(() => main.records()[0]?.transcript.length);
  await settle();
  answer();
  expect(await quit).toBe(2);
});

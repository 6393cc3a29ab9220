import { expect, test } from "vitest";
import {
  call,
  main,
  openOldest,
  settle,
  typeInto,
  typeThoughts,
  useNotesPage,
} from "#dev/test-kit/page/notes-page.chromium.ts";
import { byId, field } from "../elements.ts";
import { flushCommits } from "../saving/index.ts";
import { notes } from "./state.ts";

useNotesPage();

test("a change of account saves nothing into the new one, and shows its own thoughts", async () => {
  main.state.account = "grace";
  await main.ov.notesSet("Theirs", 1);
  main.state.account = "ada";
  await call("Confidential.");
  typeThoughts("Mine");
  await flushCommits(); // signing out waits for this
  await settle(5_000);
  const before = structuredClone(main.records());
  expect(before).toMatchObject([{ notes: "Mine", transcript: [{ text: "Confidential." }] }]);
  await openOldest();
  expect(byId("nt-sessions").textContent).toContain("Confidential.");
  const asked = ["meeting-qa-input", "nt-find"];
  for (const id of asked) typeInto(id, "Confidential");
  typeThoughts("Mine, and more");
  main.signIn("grace");
  expect(byId("nt-sessions").textContent).toBe("");
  expect(asked.map((id) => field(id).value)).toEqual(["", ""]);
  main.stop();
  await settle(60_000);
  expect([field("notes-body").value, await main.ov.notesGet()]).toEqual(["Theirs", "Theirs"]);
  expect(JSON.stringify(main.records())).not.toMatch(/Confidential|Mine/);
  main.state.account = "ada";
  expect(main.records()).toEqual(before);
});

test("a recorded meeting does not join the next one after its account has signed in again", async () => {
  const recorded = await call("First meeting.");
  typeThoughts("Order paper");
  main.stop();
  main.summarise(recorded, "Tom buys paper.");
  await flushCommits();
  main.signIn("ada");
  await settle();
  expect([field("notes-body").value, notes.aiNotesText]).toEqual(["", ""]);
  typeThoughts("Agenda");
  await settle(60_000);
  main.signIn("ada");
  await settle();
  expect(field("notes-body").value).toBe("Agenda");
});

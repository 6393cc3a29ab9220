import { expect, test, vi } from "vitest";
import {
  call,
  click,
  main,
  press,
  settle,
  typeInto,
  typeThoughts,
  useNotesPage,
} from "#dev/test-kit/page/notes-page.chromium.ts";
import { byId } from "../../elements.ts";

useNotesPage();

test("Undo brings back deleted discussions, with the summary that came meanwhile", async () => {
  const first = await call("First meeting.");
  main.stop();
  const recorded = await call("Second meeting.");
  typeThoughts("Order paper");
  main.stop();
  await press("#nt-tab-sessions");
  const before = structuredClone(main.records());
  click(".nt-delete");
  await settle(15_000);
  click(".nt-delete");
  await settle(15_000);
  main.summarise(recorded, "Summary of the second");
  await settle();
  expect(main.records()).toEqual([]);
  const save = vi.spyOn(main.ov, "sessionSave").mockRejectedValue(new Error("disk full"));
  await press("#notice .ot-btn");
  save.mockRestore();
  expect(byId("notice").textContent).toContain("Couldn’t bring the discussion back.");
  click("#notice .ot-btn");
  await settle(5_000);
  const [one, two] = before;
  expect(main.records()).toEqual([
    one,
    { ...two, title: "Summary of the second", aiNotes: "Summary of the second" },
  ]);
  expect(document.querySelectorAll(".nt-session")).toHaveLength(2);
  main.say("Last words.", {}, first);
  await settle(5_000);
  expect(main.records()[0]).toMatchObject({ transcript: [{}, { text: "Last words." }] });
});

test("Undo keeps the user's changes to the summary when a new one comes later", async () => {
  const recorded = await call("Call Ann.");
  main.summarise(recorded, "- [ ] Call Ann");
  click("#nt-sum-edit");
  typeInto("notes-ai-edit", "- [x] Call Ann");
  main.stop();
  await press("#nt-tab-sessions");
  await press(".nt-delete");
  await press("#notice .ot-btn");
  main.summarise(recorded, "- [ ] Call Ann and Bob");
  await settle();
  expect(main.records().at(-1)?.aiNotes).toBe("- [x] Call Ann");
});

test.each([
  { name: "after 20 seconds", pass: () => settle(20_000) },
  {
    name: "when another account is signed in",
    pass: async () => main.signIn("ada"),
  },
])("a deletion can't be taken back $name", async ({ pass }) => {
  await call("Forget this.");
  main.stop();
  await press("#nt-tab-sessions");
  await press(".nt-delete");
  expect(byId("notice")).toMatchObject({ hidden: false });
  await pass();
  expect(byId("notice")).toMatchObject({ hidden: true });
});

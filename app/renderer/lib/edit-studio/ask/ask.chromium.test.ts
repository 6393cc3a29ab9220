import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import {
  byKey,
  conversation,
  focusedKey,
  madeState,
  main,
  press,
  reopen,
  said,
  show,
  showMade,
  startPage,
  waiting,
  useEditStudio,
} from "#dev/test-kit/page/edit-studio.chromium.ts";
import { deferred } from "#main/shared/async.ts";

useEditStudio();

test("Ctrl+Z and Ctrl+Y step between the versions", async () => {
  await showMade();
  await press("part.cuts", "{Control>}z{/Control}");
  await expect.poll(said).toBe("Back to version 1");
  await userEvent.keyboard("{Control>}y{/Control}");
  await expect.poll(said).toBe("Forward to version 2");
});

test("“undo that” and “redo”, typed to Moxel, step between the versions, and are no priced change", async () => {
  await showMade();
  await press("ask.field", "Undo that.{Enter}");
  await expect.poll(said).toBe("Back to version 1");
  expect([focusedKey(), byKey("ask.field")]).toMatchObject(["ask.field", { value: "" }]);
  await press("ask.field", "redo{Enter}");
  await expect.poll(said).toBe("Forward to version 2");
  expect(main.asked.filter((name) => name.startsWith("ask "))).toEqual([]);
});

test("“undo that”, said aloud, first takes back a change that waits, and says when nothing is left", async () => {
  await showMade();
  byKey("tl.clip-1").click();
  await press("hand.end.later", "{Enter}");
  main.sayStep("undo");
  expect([waiting(), main.asked]).toEqual([undefined, expect.not.arrayContaining(["undo"])]);
  main.sayStep("undo");
  await expect.poll(said).toBe("Back to version 1");
  main.sayStep("undo");
  expect(said()).toBe("There’s nothing to undo");
});

test("“export it”, said aloud or typed to Moxel, brings the Export sheet up", async () => {
  await showMade();
  main.sayStep("export");
  expect(focusedKey()).toBe("export.codec.0");
  await userEvent.keyboard("{Escape}");
  await press("ask.field", "Export it.{Enter}");
  expect(focusedKey()).toBe("export.codec.0");
  expect(main.asked.filter((name) => name.startsWith("ask "))).toEqual([]);
  await userEvent.keyboard("{Escape}");
});

test("“play it” and “put it in Final Cut”, said aloud or typed to Moxel, press the Studio's own buttons", async () => {
  await showMade();
  const playing = () => byKey("preview.play").ariaLabel;
  const before = playing();
  main.sayStep("play");
  expect(playing()).not.toBe(before);
  main.sayStep("play");
  expect(playing()).not.toBe(before);
  main.sayStep("pause");
  expect(playing()).toBe(before);
  await press("ask.field", "put this edit into my project{Enter}");
  expect(said()).toBe("Export this edit as a movie to use it in another app");
  expect(main.asked.filter((name) => name.startsWith("ask "))).toEqual([]);
});

test("an Undo that takes long leaves the keys to the question, and its button in its place", async () => {
  await showMade();
  const undone = deferred<void>();
  main.undoing = undone.promise;
  const place = byKey("history.undo").getBoundingClientRect().x;
  byKey("history.undo").focus();
  byKey("history.undo").click();
  await press("ask.field", "Sho");
  undone.resolve();
  await expect.poll(said).toBe("Back to version 1");
  await userEvent.keyboard("rter");
  expect(byKey("ask.field")).toHaveProperty("value", "Shorter");
  expect(byKey("history.redo").getBoundingClientRect().x).toBeGreaterThan(place);
  expect(byKey("history.undo").getBoundingClientRect().x).toBe(place);
  await press("ask.field", "{Control>}a{/Control}{Backspace}");
});

test("a refused ask gives the words back, and the conversation outlasts a new version", async () => {
  await showMade();
  main.refusal = { why: "unavailable" };
  await press("ask.field", "Make it{Shift>}{Enter}{/Shift}warmer{Enter}");
  await expect.poll(() => conversation().at(-1)).toMatch(/^Moxel couldn’t answer/);
  expect(main.asked).toContain("ask Make it warmer");
  expect(byKey("ask.field")).toHaveProperty("value", "Make it\nwarmer");

  main.refusal = null;
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => conversation().at(-1)).toBe("Moxel has your change on its card");
  await userEvent.keyboard("And then");
  show({ ...madeState(), ask: { busy: false, asked: true, left: true } });
  await expect.poll(() => conversation().at(-1)).toBe("Your edit is as it was.");
  await showMade(5); // newer than any version that was shown
  expect(conversation().slice(-3)).toEqual([
    "Moxel has your change on its card",
    "Your edit is as it was.",
    "Version 5 is ready.",
  ]);

  // as after a reload of the page
  startPage();
  await expect.poll(() => conversation().at(-1)).toBe("Version 5 is ready.");
  expect(byKey("ask.field")).toHaveProperty("value", "And then");
});

test("a question that was not sent outlasts the window", async () => {
  await showMade();
  await press("ask.field", "{Control>}a{/Control}Make it warmer");
  reopen(madeState());
  await expect.poll(() => byKey("ask.field")).toHaveProperty("value", "Make it warmer");
  await press("ask.field", "{Control>}a{/Control}{Backspace}");
  reopen(madeState());
  await expect.poll(() => byKey("ask.field")).toHaveProperty("value", "");
});

/** Opens another edit in the same window. */
function fieldOf(edit: string) {
  show(madeState(2, {}, { id: edit }));
  return expect.poll(() => byKey("ask.field"));
}

test("a question that was not sent stays with its edit when another opens in the window", async () => {
  await showMade();
  await press("ask.field", "{Control>}a{/Control}Make it warmer");
  await fieldOf("pond").toHaveProperty("value", "");
  await fieldOf("lake").toHaveProperty("value", "Make it warmer");
  await press("ask.field", "{Control>}a{/Control}{Backspace}");
});

test.each([
  {
    name: "refused after another edit has opened goes back to its own edit",
    end: { why: "closed", line: "No internet." },
    told: "No internet.",
    words: "Make it warmer",
  },
  {
    name: "taken after another edit has opened does not come back",
    end: { why: "closed", taken: true },
    told: "Moxel has your change on its card",
    words: "",
  },
])("a question that is $name", async ({ end, told, words }) => {
  await showMade();
  const answered = deferred<void>();
  main.answering = answered.promise;
  main.refusal = end;
  await press("ask.field", "{Control>}a{/Control}Make it warmer{Enter}");
  await fieldOf("pond").toHaveProperty("value", "");
  answered.resolve();
  main.refusal = null;
  main.answering = null;
  await expect.poll(() => document.body.textContent).toContain(told);
  expect(byKey("ask.field")).toHaveProperty("value", "");
  await fieldOf("lake").toHaveProperty("value", words);
  await press("ask.field", "{Control>}a{/Control}{Backspace}");
});

import { expect, test } from "vitest";
import { clickOn, pressKeys } from "#dev/test-kit/at-desktop.ts";
import { createDesktop } from "./desktop.ts";
import { column } from "./scene.ts";
import { scenes } from "./scenes.ts";

test("a click in a field places the caret, and typing inserts there", () => {
  const desk = createDesktop(scenes.evening);
  clickOn(desk, "E-mail");
  desk.type("ada@example.org");
  pressKeys(desk, "home");
  desk.type("👩‍🌾 ");
  pressKeys(desk, "left");
  pressKeys(desk, "backspace");
  expect(desk.state.front?.name).toBe("Accounts");
  expect(desk.focusedField()?.text.value).toBe(" ada@example.org");
});

test("typing replaces the selection, and undo restores it", () => {
  const desk = createDesktop(scenes.evening);
  clickOn(desk, "Name");
  pressKeys(desk, "cmd", "a");
  pressKeys(desk, "shift", "b");
  expect(desk.focusedField()?.text.value).toBe("B");
  pressKeys(desk, "cmd", "z");
  expect(desk.focusedField()?.text.value).toBe("Ada Winther");
});

test("a text that is typed in several runs is undone in one step, a pasted one by itself", () => {
  const desk = createDesktop(scenes.evening);
  clickOn(desk, "Name");
  pressKeys(desk, "end");
  for (const run of [" of the old", " lending libr", "ary"]) desk.type(run);
  pressKeys(desk, "cmd", "a");
  pressKeys(desk, "cmd", "c");
  pressKeys(desk, "end");
  pressKeys(desk, "cmd", "v");
  pressKeys(desk, "cmd", "z");
  expect(desk.focusedField()?.text.value).toBe("Ada Winther of the old lending library");
  pressKeys(desk, "cmd", "z");
  expect(desk.focusedField()?.text.value).toBe("Ada Winther");
});

test("a password field shows dots, reports no value and cannot be copied", () => {
  const desk = createDesktop(scenes.evening);
  clickOn(desk, "Password");
  desk.type("plum-tree");
  pressKeys(desk, "cmd", "a");
  pressKeys(desk, "cmd", "c");
  expect(desk.find("Password")).toMatchObject({ secure: true, value: "", focused: true });
  expect(desk.readClipboard().size).toBe(0);
  expect(JSON.stringify(desk.lay().windows)).not.toContain('"text":"plum-tree"');
});

test("Return presses the default button and Escape the cancel button", () => {
  const desk = createDesktop(scenes.evening);
  clickOn(desk, "Name");
  pressKeys(desk, "return");
  expect(desk.words().some((word) => word.text === "Saved.")).toBe(true);
  pressKeys(desk, "escape");
  expect(desk.find("Library account")).toBeUndefined();
  expect(desk.state.front?.name).toBe("Drafts");
});

test.each(["mac", "windows"] as const)("on %s a menu opens and its item acts", (system) => {
  const desk = createDesktop(scenes.charts, { system });
  clickOn(desk, "File");
  clickOn(desk, "Export");
  clickOn(desk, "As Table");
  expect(desk.find("Share “Visitors”")?.focused).toBe(true);
  clickOn(desk, "Labels"); // the sheet blocks what is under it
  expect(desk.find("Send")).toBeDefined();
  clickOn(desk, "Send");
  expect(desk.find("Send")).toBeUndefined();
  expect(desk.find("Thousands a month · shared")).toBeDefined();
});

test("links, buttons and typed addresses lead to the browser's pages", () => {
  const desk = createDesktop(scenes.morning);
  desk.bringToFront(5_000_640);
  clickOn(desk, "Opening hours");
  expect(desk.find("harbourmuseum.example/hours")?.kind).toBe("field");
  clickOn(desk, "harbourmuseum.example/hours"); // selects it
  desk.type("harbourmuseum.example/tickets\n");
  expect(desk.find("Continue to payment")).toBeDefined();
});

test("a helper's background click neither moves the pointer nor changes the front app", () => {
  const desk = createDesktop(scenes.morning);
  const before = { front: desk.state.front, pointer: desk.pointer() };
  const at = desk.find("Sum")?.at ?? { x: 0, y: 0 };
  desk.click({ x: at.x + 4, y: at.y + 4 }, { by: "helper", pid: 5_000_612 });
  expect({ front: desk.state.front, pointer: desk.pointer() }).toEqual(before);
});

test("a reply starts empty after another was sent", () => {
  const desk = createDesktop(scenes.morning);
  clickOn(desk, "Reply");
  desk.type("Friday suits me.");
  expect(desk.find("Message")?.value).toBe("Friday suits me.");
  clickOn(desk, "Send");
  clickOn(desk, "Reply");
  expect(desk.find("Message")?.value).toBe("");
});

test("words behind another window are not reported", () => {
  const desk = createDesktop(scenes.morning);
  const seen = () => desk.words().some((word) => word.text === "Four");
  expect(seen()).toBe(false);
  desk.bringToFront(5_000_640);
  expect(seen()).toBe(true);
});

test.each([
  { where: "a document", scene: scenes.evening, typed: ["\nand then".repeat(30)] },
  { where: "a terminal", scene: scenes.terminal, typed: ["npm run build", "\n"] },
])("typing past the bottom of $where keeps the caret in view", ({ scene, typed }) => {
  const desk = createDesktop(scene);
  desk.showNotch(1, { width: 200, height: 32, content: column({}) });
  for (const text of typed) desk.type(text);
  desk.bringToFront(desk.state.front?.pid ?? 0); // lays the window out anew
  const [, front] = desk.lay().windows;
  const caret = front?.layout.carets[0];
  const window = front?.data.at;
  expect(caret && window && caret.y + caret.height < window.y + window.height).toBe(true);
});

import { expect, test } from "vitest";
import { formatKeys, keysText, keyWordsTable, modsText } from "./format-keys.ts";

test.each([
  { keys: "cmd+return", mac: "⌘↩", win: "Ctrl+Enter" },
  { keys: "cmd+delete", mac: "⌘⌫", win: "Ctrl+Backspace" },
  { keys: "delete", mac: "Delete", win: "Backspace" },
  { keys: "Shift + Command + E", mac: "⇧⌘E", win: "Ctrl+Shift+E" },
  { keys: "fn+f5", mac: "fn F5", win: "Fn+F5" },
  { keys: "cmd+fn+left", mac: "⌘ fn ←", win: "Ctrl+Fn+Left arrow" },
  { keys: "cmd+ctrl+space", mac: "⌃⌘Space", win: "Ctrl+Space" },
  { keys: "win+shift+s", mac: "⇧⊞S", win: "Win+Shift+S" },
  { keys: "cmd", mac: "⌘", win: "Ctrl" },
  { keys: "cmd+constructor", mac: "⌘CONSTRUCTOR", win: "Ctrl+CONSTRUCTOR" },
  { keys: "up+down", mac: "Up Arrow Down Arrow", win: "Up arrow+Down arrow" },
  { keys: "", mac: "", win: "" },
])("$keys is shown as $mac and $win", ({ keys, mac, win }) => {
  expect(formatKeys(keys, keyWordsTable("mac"))).toBe(mac);
  expect(formatKeys(keys, keyWordsTable("win"))).toBe(win);
});

test("keys that the parser rejects are not shown", () => {
  expect(keysText("⇧⌘D", "mac")).toBe("⇧⌘D");
  expect(keysText("cmd++", "mac")).toBe("");
});

test("modifiers are shown in the system's order, without unknown ones", () => {
  expect(modsText(["Super", "option", "hyper", " shift "], "mac")).toBe("⌥⇧⌘");
  expect(modsText(["shift", "control", "cmd"], "win")).toBe("Ctrl+Shift");
});

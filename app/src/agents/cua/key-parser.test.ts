import { expect, test } from "vitest";
import { gateSpec } from "./key-parser.ts";

test.each([
  { keys: "Return", mac: "return" },
  { keys: "⇧⌘D", mac: "cmd+shift+d" },
  { keys: "⌘ + ⌫", mac: "cmd+delete" },
  { keys: "shift+Option+Command+Z", mac: "cmd+alt+shift+z" },
  { keys: "super+shift+z", mac: "cmd+shift+z" },
  { keys: "shift+Win+R", mac: "win+shift+r" },
  { keys: "cmd", mac: "cmd" },
  { keys: "Ctrl + v", mac: "ctrl+v", win: "cmd+v" },
  { keys: "cmd+D", mac: "cmd+shift+d" },
  { keys: "ctrl+cmd+v", mac: "cmd+ctrl+v", win: "cmd+v" },
  { keys: "cmd+,", mac: "cmd+comma" },
  { keys: "cmd++", mac: null },
  { keys: "⌘+", mac: null },
  { keys: "a+b", mac: null },
  { keys: "hyper+x", mac: null },
  { keys: "constructor", mac: null },
  { keys: "", mac: null },
  { keys: { keys: "a" }, mac: null },
])("$keys parses as $mac", ({ keys, mac, win = mac }) => {
  expect(gateSpec(keys, "mac")).toBe(mac);
  expect(gateSpec(keys, "win")).toBe(win);
});

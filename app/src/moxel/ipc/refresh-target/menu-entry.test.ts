import { expect, test } from "vitest";
import { control, menuEntry } from "#dev/test-kit/controls.ts";
import type { LedgerTarget } from "../../grounding/scene-ledger/index.ts";
import { menuEntriesNamed, openMenuEntry } from "./menu-entry.ts";

const lastOpen = { bounds: { x: 0, y: 0, w: 90, h: 20 } }; // where it was when the menu was last open
const menus = [
  menuEntry("m12", "File > Save As…", lastOpen),
  menuEntry("m13", "Edit > Save As…", lastOpen),
  menuEntry("m14", "File > Print", lastOpen),
];

test.each([
  { ref: { token: "M12", label: "save as..." }, is: ["File > Save As…"] },
  { ref: { token: "m12", label: "Print" }, is: [] },
  { ref: { token: "m12" }, is: ["File > Save As…"] },
  { ref: { label: "file > save  as", isMenuPath: true }, is: ["File > Save As…"] },
  { ref: { label: "Save As", byName: true }, is: ["File > Save As…", "Edit > Save As…"] },
  { ref: { label: "Save As" }, is: [] },
  { ref: { key: "menu:File > Print", label: "x" }, is: ["File > Print"] },
])("$ref names $is", ({ ref, is }) => {
  expect(menuEntriesNamed(ref, { menus })).toEqual(is);
});

test("trusts an open menu entry only if it is unique and the read includes the menu bar", () => {
  const bar = control("n1", "File", { role: "AXMenuBarItem", win: null });
  const item = { ...control("n2", "Print", { role: "AXMenuItem", win: null }), path: "File" };
  const open = (...targets: LedgerTarget[]) =>
    openMenuEntry(["File > Print"], targets)?.token ?? null;
  const flat = { ...item, bounds: { x: 0, y: 0, w: 0, h: 20 } };
  expect([open(bar, item), open(item), open(bar, item, item), open(bar, flat)]).toEqual([
    "n2",
    null,
    null,
    null,
  ]);

  // on Windows both lie in the window, whose bar has a name of its own
  const inWindow = [
    { ...bar, win: 0 },
    { ...item, win: 0, path: "Application > File" },
  ];
  expect(open(...inWindow)).toBe("n2");
});

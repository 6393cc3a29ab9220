/*
 * Checks the scene ledger's functions against small hand-made ledgers, so that each expected value
 * can be worked out from the numbers in the test. The path followed is that of a turn: controls
 * and menus are ranked and written as a text block, a reply's reference or an estimated point is
 * led back to one element, and two reads are compared. Geometry is in global points, while the
 * block and the snapped points use picture pixels, so tests that cross between them supply a
 * frame.
 */
import { describe, expect, test } from "vitest";
import { appLedger } from "#dev/test-kit/agent/app-scene.ts";
import { control, menuEntry } from "#dev/test-kit/controls.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import {
  diffLedgers,
  escapeSceneText,
  formatLedger,
  type LedgerTarget,
  ownNameInList,
  rankControls,
  rankMenus,
  resolveViaLedger,
  type SceneLedger,
  snapPointViaLedger,
} from "./index.ts";

/**
 * The default size of 40x20 is part of several expectations, such as the doubled 80x40 in the
 * block and the gaps between buttons in the snapping test.
 */
const box = (x: number, y: number, w = 40, h = 20): Box => ({ x, y, w, h });
/**
 * `more` is spread last, so a test can replace the empty menus or the 1440x900 view.
 */
const ledgerOf = (targets: LedgerTarget[], more: Partial<SceneLedger> = {}): SceneLedger => ({
  targets,
  menus: [],
  viewBox: box(0, 0, 1440, 900),
  ...more,
});

// ---- the block ------------------------------------------------------------------------------------------------------

test("lists one line per element of a chart, the requested one first", () => {
  const lines = formatLedger(appLedger("Charts"), { said: "How do I share this?" }).split("\n");
  expect(lines[0]).toBe("[MOXEL_SCENE] Charts · Visitors.chart");
  expect(lines[1]).toBe('n28 AXButton "Share" bounds=2286,544,104x30');
  expect(lines).toContain('n12 AXImage "Jun, 286" bounds=2060,463,42x335');
  // The slice starts at the first title line, so the assertion does not depend on how many
  // controls come before it. Share is listed ahead of New because the question mentions it.
  const menus = lines.slice(lines.findIndex((line) => line.endsWith('"File" menu')));
  expect(menus.slice(0, 5)).toEqual([
    'n29 "File" menu',
    'n30 "Edit" menu',
    'n31 "View" menu',
    'm5 "File > Share" ⇧⌘S',
    'm1 "File > New" ⌘N',
  ]);
  expect(lines.at(-1)).toBe("[/MOXEL_SCENE]");
});

test("describes disabled and scrolled-away controls and field text, and omits positions without a frame", () => {
  const ledger = ledgerOf(
    [
      control("n1", "Pay", { enabled: false, bounds: box(20, 40) }),
      control("n2", "Help", { bounds: box(20, 4000) }),
      control("n3", "Name", { role: "AXTextField", value: "Ada", bounds: box(20, 80) }),
    ],
    { frame: { resizeScale: 1, displayScale: 2, displayBounds: { x: 10, y: 0 } } },
  );
  // The frame subtracts the display's origin and doubles: x is (20 - 10) * 2 = 20, and n3's y is
  // 80 * 2 = 160. The slice drops the opening and closing tags. n2 at y 4000 lies below the
  // 900-point view, so it gets a note in place of a position.
  expect(formatLedger(ledger).split("\n").slice(1, -1)).toEqual([
    'n3 AXTextField "Name" bounds=20,160,80x40 value="Ada"',
    'n1 AXButton "Pay" bounds=20,80,80x40 disabled',
    'n2 AXButton "Help" out-of-view',
  ]);
  expect(formatLedger({ ...ledger, frame: null })).not.toContain("bounds=");
});

test("keeps the block short for thousands of elements, and includes the requested menus", () => {
  const rows = Array.from({ length: 2000 }, (_, i) => control(`n${i}`, `Row ${i} of a long list`));
  const commands = Array.from({ length: 500 }, (_, i) => menuEntry(`m${i}`, `Edit > Command ${i}`));
  // The entry that the request names stands last, behind 500 others, so a block cut simply by
  // order would lose it.
  const ledger = ledgerOf(rows, { menus: [...commands, menuEntry("m900", "File > Export")] });
  const block = formatLedger(ledger, { said: "export it" });
  expect(block.length).toBeLessThan(16_200);
  expect(block).toContain('m900 "File > Export"');
  // As a substring this also covers Command 90 to 99, so none of those eleven entries may appear.
  expect(block).not.toContain("Command 9");
});

// Brackets become look-alikes, a run of white space becomes one space, even at the end, and
// backticks are spaced apart so that they cannot open a fence. The thumb takes two UTF-16 units,
// so a limit of 3 would split it after "ok"; it is dropped whole.
test.each([
  { text: "[TARGET:n1:Pay]", max: undefined, safe: "⟦TARGET:n1:Pay⟧" },
  { text: "a\r\n\t b\u2028c\u00a0", max: undefined, safe: "a b c " },
  { text: "````moxel", max: undefined, safe: "` ` ` `moxel" },
  { text: "x".repeat(300), max: 80, safe: "x".repeat(80) },
  { text: "ok👍", max: 3, safe: "ok" },
  { text: null, max: 5, safe: "" },
])("on-screen $text cannot form a tag", ({ text, max, safe }) => {
  expect(escapeSceneText(text, max)).toBe(safe);
});

test("ranks controls by visible, then named, then mentioned, then near", () => {
  // Each control differs in the trait that decides its place. The pointer at 110,110 is inside
  // Near, Chart matches "table" through its help text, and Export comes first although it is
  // disabled, because the request names it. Away stays last although it is selected, and the
  // nameless n8 is left out.
  const ledger = ledgerOf(
    [
      control("n1", "Far", { bounds: box(1200, 800) }),
      control("n2", "Near", { bounds: box(100, 100) }),
      control("n3", "Background", { win: 1 }),
      control("n4", "Chart", { help: "Adds a table" }),
      control("n5", "Export", { enabled: false }),
      control("n6", "Off", { enabled: false }),
      control("n7", "Away", { bounds: box(0, 5000), selected: true }),
      control("n8", ""),
    ],
    { cursorPos: { x: 110, y: 110 } },
  );
  const ranked = rankControls(ledger, ["table", "export"], 0, "export the table");
  expect(ranked.map((it) => it.label)).toEqual([
    "Export",
    "Chart",
    "Near",
    "Far",
    "Background",
    "Off",
    "Away",
  ]);
});

test("lists each menu title once, from the commands and then from the bar", () => {
  const bar = [
    control("n1", "Edit", { role: "AXMenuBarItem" }),
    control("n2", "Window", { role: "AXMenuBarItem" }),
  ];
  const menus = [
    menuEntry("m1", "File > New"),
    menuEntry("m2", "Edit > Copy"),
    menuEntry("m3", "File > Open"),
  ];
  const { titles, items, total } = rankMenus(menus, ["open"], bar);
  // Edit is in both sources and appears once, with the bar's token. File has no bar item here, so
  // its token is empty.
  expect(titles.map(({ token, path }) => [token, path])).toEqual([
    ["", "File"],
    ["n1", "Edit"],
    ["n2", "Window"],
  ]);
  expect(items.map(({ token }) => token)).toEqual(["m3", "m1", "m2"]);
  // Titles count too: three titles and three commands.
  expect(total).toBe(6);
  expect(rankMenus([], [], bar)).toMatchObject({ titlesOnly: true, total: 2 });
});

// ---- references -----------------------------------------------------------------------------------------------------

describe("a reference finds", () => {
  // The right edge is at x = 100 + 200 = 300, which the handle's box from 294 to 304 straddles.
  const clip = box(100, 300, 200, 50);
  // Several entries compete on purpose: n4 is the name field of n3 and shares its label, Save is
  // close to "Save As…", and two controls are called Close. The pointer at 30,30 is inside n7,
  // which settles the last pair.
  const ledger = ledgerOf(
    [
      control("n1", "File", { role: "AXMenuBarItem", bounds: box(50, 0) }),
      control("n2", "Save", { bounds: box(10, 100) }),
      control("n3", "Intro", { role: "AXLayoutItem", bounds: clip }),
      control("n4", "Intro", { role: "AXTextField", nameOf: "n3", bounds: box(100, 300) }),
      control("n5", "end handle", {
        role: "AXHandle",
        parent: "n3",
        bounds: box(294, 300, 10, 50),
      }),
      control("n6", "Close", { bounds: box(1300, 800) }),
      control("n7", "Close", { bounds: box(20, 20) }),
    ],
    { menus: [menuEntry("m3", "File > Save As…")], cursorPos: { x: 30, y: 30 } },
  );
  // A token that matches wins over the label, as "Open" is ignored for n2. One that matches
  // nothing, like "_plan_x", leaves the choice to the label.
  test.each([
    {
      said: "a token, however written",
      ref: { token: " N2", label: "Open" },
      token: "n2",
      match: "token",
    },
    {
      said: "a name",
      ref: { token: "_plan_x", label: "the save button" },
      token: "n2",
      match: "fuzzy",
    },
    {
      said: "a command by its whole path",
      ref: { label: "File > Save As…" },
      token: "m3",
      match: "exact",
    },
    { said: "a command by its name", ref: { label: "Save As…" }, token: "m3", match: "exact" },
    { said: "an item, not its name field", ref: { label: "Intro" }, token: "n3", match: "exact" },
    {
      said: "of two equal names the one near the pointer",
      ref: { label: "Close" },
      token: "n7",
      match: "exact",
    },
  ])("$said", ({ ref, token, match }) => {
    expect(resolveViaLedger(ref, ledger)).toMatchObject({ token, match, grounded: true });
  });

  test("the handle on an edge, and a strip where there is none", () => {
    expect(resolveViaLedger({ label: "Intro", edge: "right" }, ledger)).toMatchObject({
      token: "n5",
      key: "end handle",
      role: "AXHandle",
      bounds: box(294, 300, 10, 50),
      parent: "n3",
      elementBounds: clip,
    });
    // No handle belongs to the top edge, so the result is a strip 16 points high centred on it: y
    // = 300 - 8 = 292, across the full width.
    const strip = resolveViaLedger({ token: "n3", edge: "top" }, ledger);
    expect(strip).toMatchObject({ token: "n3", edge: "top", bounds: box(100, 292, 200, 16) });
    // "middle" is not an edge, so the whole element comes back.
    expect(resolveViaLedger({ token: "n3", edge: "middle" }, ledger)).toMatchObject({
      bounds: clip,
    });
  });

  test("a closed menu's command with its menu bar title", () => {
    // The edge is ignored for a closed menu, which has no rectangle to take it from. The bar title
    // is what can still be pointed at.
    expect(resolveViaLedger({ token: "m3", edge: "left" }, ledger)).toEqual({
      kind: "menu",
      grounded: true,
      match: "token",
      token: "m3",
      key: "menu:File > Save As…",
      role: "AXMenuItem",
      label: "Save As…",
      bounds: null,
      path: "File > Save As…",
      shortcut: "",
      menuBar: { token: "n1", key: "file", label: "File", bounds: box(50, 0) },
    });
  });

  test("nothing for an unknown name, without mutating the ledger", () => {
    // A deep copy is needed, since comparing the ledger with itself would pass even after a
    // change.
    const before = structuredClone(ledger);
    for (const ref of [{ label: "Print" }, { token: "n99" }, { token: "n99", label: " " }, null])
      expect(resolveViaLedger(ref, ledger)).toBeNull();
    // A successful lookup is checked as well, one that has to choose between two equal names.
    resolveViaLedger({ label: "Close" }, ledger);
    expect(ledger).toEqual(before);
  });
});

// ---- points ---------------------------------------------------------------------------------------------------------

test.each([
  { said: "a button in its cell", at: [110, 110], hit: "n2", near: ["n2"] },
  { said: "between two buttons", at: [148, 110], hit: undefined, near: ["n2", "n3"] },
  { said: "an empty place", at: [600, 600], hit: undefined, near: [] },
])("$said: $hit", ({ at: [x = 0, y = 0], hit, near }) => {
  // The two scales cancel out here, so a picture pixel is one point and x only gains the display's
  // 1000: 110 becomes 1110, inside Bold.
  const frame = { resizeScale: 2, displayScale: 2, displayBounds: { x: 1000, y: 0 } };
  // The toolbar contains the first two points but is dropped as Bold's parent. At x = 1148 Bold
  // ends 8 points to the left and Italic starts 7 to the right, both within the radius of 20, so
  // there are two candidates and no hit. Italic is disabled and still counts.
  const ledger = ledgerOf(
    [
      control("n1", "Tools", { role: "AXToolbar", bounds: box(1090, 95, 200, 40) }),
      control("n2", "Bold", { bounds: box(1100, 100), parent: "n1" }),
      control("n3", "Italic", { bounds: box(1155, 100), enabled: false }),
    ],
    { frame, viewBox: box(1000, 0, 1440, 900) },
  );
  const snapped = snapPointViaLedger({ x, y }, ledger);
  expect(snapped.hit?.token).toBe(hit);
  expect(snapped.candidates.map((it) => it.token)).toEqual(near);
  // Without a frame the point cannot be placed on the screen, so nothing is near it.
  expect(snapPointViaLedger({ x, y }, { ...ledger, frame: null }).candidates).toEqual([]);
});

test("diffs two ledgers into added, removed, moved and changed elements", () => {
  const field = control("n1", "Name", { key: "name" });
  const before = ledgerOf([field, control("n2", "Next", { key: "next" })], { windowTitle: "One" });
  // Elements are paired by key, not by token: n2 keeps its token but has a new key, so it counts
  // as one element gone and another come.
  const after = ledgerOf(
    [
      { ...field, value: "Ada", selected: true, bounds: box(0, 30) },
      control("n2", "Done", { key: "done" }),
    ],
    { windowTitle: "Two" },
  );
  expect(diffLedgers(before, after)).toEqual({
    appeared: ["done"],
    disappeared: ["next"],
    moved: ["name"],
    selectionChanged: ["name"],
    valueChanged: [{ key: "name", from: "", to: "Ada" }],
    windowChanged: true,
  });
  // With no earlier ledger, everything in the later one has appeared.
  expect(diffLedgers(null, before)).toMatchObject({ appeared: ["name", "next"], disappeared: [] });
});

test("treats a file name in a list as personal, but not a form field", () => {
  const entry = (token: string, label: string, y: number) =>
    control(token, label, { role: "AXTextField", value: label, bounds: box(10, y, 180, 18) });
  // Two headings stand above two entries whose value equals their label. Search is in the same
  // column but holds no value, so it is a form field.
  const files = [
    control("n1", "Name", { bounds: box(0, 0, 200, 20) }),
    control("n2", "Size", { bounds: box(200, 0, 80, 20) }),
    entry("n3", "Holiday.jpg", 30),
    entry("n4", "Taxes.pdf", 60),
    control("n5", "Search", { role: "AXTextField", bounds: box(10, 90, 180, 18) }),
  ];
  const named = (token: string, targets = files) => ownNameInList({ token }, { targets });
  // The arrow function matters: passing `named` itself to map would hand it the index as
  // `targets`.
  expect(["n3", "n4", "n5", "n1", "n9"].map((it) => named(it))).toEqual([
    "Holiday.jpg",
    "Taxes.pdf",
    "",
    "",
    "",
  ]);
  // With Taxes.pdf gone, a single entry is left, which does not make a list.
  expect(named("n3", files.slice(0, 3))).toBe("");
});

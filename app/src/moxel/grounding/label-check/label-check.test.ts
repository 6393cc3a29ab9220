import { describe, expect, test } from "vitest";
import type { Box } from "#page/lib/common/geometry.ts";
import { type LedgerTarget, resolveViaLedger, type SceneLedger } from "../scene-ledger/index.ts";
import { labelCheckedHit, toolbarOnlyBrowser } from "./index.ts";

const box = (x: number, y: number, w = 80, h = 24): Box => ({ x, y, w, h });
const is = (
  token: string,
  role: string,
  label: string,
  more: Partial<LedgerTarget> = {},
): LedgerTarget => ({
  token,
  role,
  label,
  bounds: box(Number(token.slice(1)) * 100, 0),
  win: 0,
  ...more,
});

const WITHHELD = "withheld";
/** Returns where a mark with that token and label ends up. */
function markOf(ledger: SceneLedger, token: string, label: string, edge?: string): string {
  const hit = resolveViaLedger({ token, label, edge }, ledger);
  return labelCheckedHit(hit, label, edge, ledger)?.token ?? WITHHELD;
}

describe("in a dialog", () => {
  const ledger: SceneLedger = {
    menus: [],
    targets: [
      is("n1", "AXMenuBarItem", "File", { win: null }),
      is("n2", "AXTextField", "File name", { bounds: box(300, 100) }),
      is("n3", "AXButton", "Save", { bounds: box(900, 100) }),
      is("n4", "AXButton", "Save", { bounds: box(400, 100), enabled: false }),
      is("n5", "AXButton", "Save", { bounds: box(310, 100), win: 1 }),
      is("n6", "AXPopUpButton", "font size"),
      is("n7", "AXButton", "Bold", { bounds: box(0, 200, 24, 24) }),
      is("n8", "AXStaticText", "Choose a place"),
      is("n9", "AXButton", "Line spacing", { help: "Set the line spacing" }),
      is("n10", "AXRow", "Downloads"),
      is("n11", "AXButton", "Options"),
      is("n12", "AXPopUpButton", "File Format:"),
    ],
  };
  test.each([
    { said: "its own name", token: "n3", label: "Save", mark: "n3" },
    {
      said: "a neighbour's token: the nearest of that name in the window",
      token: "n2",
      label: "the Save button",
      mark: "n4",
    },
    { said: "a kind of thing alone", token: "n2", label: "the button", mark: WITHHELD },
    { said: "a menu, on a menu", token: "n6", label: "size menu", mark: "n6" },
    { said: "a letter on a small button", token: "n7", label: "the B button", mark: "n7" },
    { said: "the words of its help", token: "n9", label: "set the line spacing", mark: "n9" },
    { said: "a menu, on a button", token: "n11", label: "Insert menu", mark: WITHHELD },
    { said: "a menu, on plain text", token: "n8", label: "Insert menu", mark: "n8" },
    { said: "the Apple menu", token: "n10", label: "Apple menu", mark: WITHHELD },
    { said: "a menu of the bar", token: "n1", label: "File menu", mark: "n1" },
    { said: "a menu of the bar, elsewhere", token: "n2", label: "File menu", mark: WITHHELD },
    { said: "a list with a bar menu's word", token: "n12", label: "File Format menu", mark: "n12" },
    { said: "a path", token: "n2", label: "File > Save", mark: "n2" },
  ])("$said: “$label” on $token marks $mark", ({ token, label, mark }) => {
    expect(markOf(ledger, token, label)).toBe(mark);
  });

  test("a mark that was found by its label is left alone", () => {
    const hit = resolveViaLedger({ label: "Options" }, ledger);
    expect(labelCheckedHit(hit, "Insert menu", null, ledger)).toBe(hit);
  });
});

test("a value under a column keeps its mark when it is called by the column's name", () => {
  const header = is("n1", "AXButton", "Date", { bounds: box(0, 0, 200, 20) });
  const value = is("n2", "AXStaticText", "Yesterday", { bounds: box(10, 40) });
  const elsewhere = is("n3", "AXButton", "Date", { bounds: box(500, 300) });
  expect(markOf({ menus: [], targets: [header, value] }, "n2", "Date")).toBe("n2");
  expect(markOf({ menus: [], targets: [header, value, elsewhere] }, "n2", "Date")).toBe("n3");
});

test("checks an edge against its element, and moves it with the mark", () => {
  const clip = (token: string, label: string, x: number) =>
    is(token, "AXButton", label, { bounds: box(x, 0) });
  const handle = is("n3", "AXHandle", "end", { parent: "n1", bounds: box(76, 0, 8, 24) });
  const ledger = { menus: [], targets: [clip("n1", "Intro", 0), clip("n2", "Outro", 100), handle] };
  expect(markOf(ledger, "n1", "Intro", "right")).toBe("n3");
  const hit = resolveViaLedger({ token: "n1", edge: "right" }, ledger);
  expect(labelCheckedHit(hit, "Outro", "right", ledger)).toMatchObject({
    token: "n2",
    edge: "right",
    bounds: box(172, 0, 16, 24),
  });
});

describe("in a browser whose page was not read", () => {
  const ledger: SceneLedger = {
    bundle: "com.google.Chrome",
    menus: [],
    targets: [
      is("n1", "AXTab", "Harbour Museum tickets", { bounds: box(0, 0, 200, 30) }),
      is("n2", "AXTextField", "harbour.example/tickets", { bounds: box(0, 40, 700, 30) }),
      is("n3", "AXButton", "Show side panel", { bounds: box(800, 40, 90, 30) }),
    ],
  };
  test.each([
    { token: "n1", label: "tickets", mark: WITHHELD },
    { token: "n1", label: "the Harbour Museum tab", mark: "n1" },
    { token: "n1", label: "the Library window", mark: WITHHELD },
    { token: "n1", label: "Harbour Museum tickets", mark: "n1" },
    { token: "n2", label: "the search box", mark: "n2" },
    { token: "n2", label: "the browser’s address bar", mark: "n2" },
    { token: "n2", label: "e-mail field", mark: WITHHELD },
    { token: "n2", label: "Chrome", mark: WITHHELD },
    { token: "n3", label: "Opening hours", mark: WITHHELD },
  ])("“$label” on $token marks $mark", ({ token, label, mark }) => {
    expect(markOf(ledger, token, label)).toBe(mark);
  });

  test("treats a browser like any other app once its page is read", () => {
    const page = is("n4", "AXWebArea", "Harbour Museum");
    expect(toolbarOnlyBrowser(ledger)).toBe(true);
    expect(toolbarOnlyBrowser({ ...ledger, targets: [...ledger.targets, page] })).toBe(false);
    expect(toolbarOnlyBrowser({ ...ledger, bundle: "com.apple.Pages" })).toBe(false);
  });
});

describe("in a page with menus of its own", () => {
  const icon = (x: number) => ({ bounds: box(x, 80, 32, 32) });
  const ledger: SceneLedger = {
    bundle: "com.apple.Safari",
    menus: [],
    targets: [
      is("n1", "AXMenuBarItem", "File", { win: null }),
      is("n2", "AXMenuBarItem", "View", { win: null }),
      is("n3", "AXWebArea", "Untitled document"),
      is("n4", "AXMenuItem", "File"),
      is("n5", "AXMenuItem", "View"),
      is("n6", "AXButton", "More options", icon(360)),
      is("n7", "AXButton", "Navigation", icon(420)),
      is("n8", "AXButton", "Ada Kowalska", icon(480)),
      is("n9", "AXTextField", "Where are you going?", { bounds: box(400, 200, 300, 32) }),
      is("n10", "AXButton", "Search", { bounds: box(710, 200, 80, 32) }),
    ],
  };
  test.each([
    { token: "n6", label: "three-dot menu" },
    { token: "n7", label: "hamburger menu" },
    { token: "n8", label: "profile menu" },
    { token: "n4", label: "File menu" },
    { token: "n5", label: "View menu" },
    { token: "n9", label: "search field" },
  ])("“$label” stays on $token", ({ token, label }) => {
    expect(markOf(ledger, token, label)).toBe(token);
  });
});

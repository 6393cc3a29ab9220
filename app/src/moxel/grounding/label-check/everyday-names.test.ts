import { expect, test } from "vitest";
import { type LedgerTarget, resolveViaLedger, type SceneLedger } from "../scene-ledger/index.ts";
import { labelCheckedHit } from "./index.ts";

const is = (
  token: string,
  role: string,
  label: string,
  more: Partial<LedgerTarget> = {},
): LedgerTarget => ({
  token,
  role,
  label,
  win: 0,
  bounds: { x: Number(token.slice(1)) * 60, y: 80, w: 32, h: 32 },
  ...more,
});

const wide = { x: 400, y: 200, w: 300, h: 32 };
const page: SceneLedger = {
  bundle: "com.apple.Safari",
  menus: [],
  targets: [
    is("n1", "AXMenuBarItem", "File", { win: null }),
    is("n2", "AXMenuBarItem", "View", { win: null }),
    is("n3", "AXWebArea", "Untitled document"),
    is("n4", "AXMenuItem", "File"), // the page has menus of its own
    is("n5", "AXMenuItem", "View"),
    is("n6", "AXButton", "More options"),
    is("n7", "AXButton", "Navigation"),
    is("n8", "AXButton", "Ada Kowalska"),
    is("n9", "AXTextField", "Where are you going?", { bounds: wide }),
    is("n10", "AXButton", "Search", { bounds: { ...wide, x: 710, w: 80 } }),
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
  const found = resolveViaLedger({ token, label }, page);
  expect(labelCheckedHit(found, label, null, page)?.token).toBe(token);
});

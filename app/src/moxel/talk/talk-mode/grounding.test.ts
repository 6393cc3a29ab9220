import { expect, test } from "vitest";
import { menuEntry } from "#dev/test-kit/controls.ts";
import type { SceneLedger } from "#main/moxel/grounding/scene-ledger/index.ts";
import { parseScript } from "#page/lib/moxel/script/beats/index.ts";
import { groundTargets, provisionalStepTarget } from "./grounding.ts";

const element = (token: string, role: string, label: string, x: number, y: number) => ({
  token,
  key: label,
  role,
  label,
  bounds: { x, y, w: 100, h: 20 },
});
const ledger: SceneLedger = {
  viewBox: { x: 0, y: 0, w: 1280, h: 800 },
  targets: [
    element("n1", "AXButton", "Archive", 600, 50),
    element("n2", "AXButton", "Print", 800, 50),
    element("n3", "AXButton", "Submit", 600, 2000),
    element("n4", "AXMenuBarItem", "File", 100, 0),
    element("n5", "AXButton", "Name", 0, 100),
    element("n6", "AXButton", "Size", 100, 100),
    { ...element("n7", "AXTextField", "Tax return", 0, 130), value: "Tax return" },
    { ...element("n8", "AXTextField", "Holiday", 0, 160), value: "Holiday" },
    { ...element("n10", "AXTextField", "Budget 2024.xlsx", 0, 190), value: "Budget 2024.xlsx" },
    element("n9", "AXMenuItem", "File > Close", 100, 30),
  ],
  menus: [menuEntry("m1", "File > Export")],
};
const lastOf = (script: string, said = "") =>
  groundTargets(parseScript(script), ledger, said).at(-1);

test.each([
  {
    name: "moves to the control that its label names",
    script: "[TARGET:n1:Print]",
    beat: { token: "n2", key: "Print" },
  },
  {
    name: "goes on the title of a closed menu",
    script: "[TARGET:m1:Export]",
    beat: { label: "File > Export", key: "File", ledgerKind: "menu-title" },
  },
  {
    name: "marks a listed name that its step says",
    script: "[NARRATE:Open Tax return.]\n[TARGET:n7:Tax return]",
    beat: { grounded: true },
  },
  {
    name: "marks a listed name that the user said",
    script: "[TARGET:n7:Tax return]",
    said: "my tax return?",
    beat: { grounded: true },
  },
])("a target $name", ({ script, said, beat }) => {
  expect(lastOf(script, said)).toMatchObject(beat);
});

test.each([
  { asked: "Where’s my budget?", script: "[NARRATE:Right here.]\n[TARGET:n10:Budget 2024.xlsx]" },
  { asked: "Which is new?", script: "[NARRATE:Budget 2024 is.]\n[TARGET:n10:Budget 2024.xlsx]" },
])("marks a file that “$asked” or its answer names in part", ({ asked, script }) => {
  const [, mark] = groundTargets(parseScript(script), ledger, asked, asked);
  expect(mark).toMatchObject({ grounded: true });
});

test.each([
  { script: "[TARGET:n1:Delete slider]", withheld: "label-not-token" },
  { script: "[TARGET:n3:Submit]", withheld: "off-screen" },
  { script: "[NARRATE:Tax return.]\n[STEP]\n[TARGET:n7:Tax return]", withheld: "own-name-unsaid" },
])("$script is withheld as $withheld, whatever its own tag says", ({ script, withheld }) => {
  expect(lastOf(script, script)).toEqual({ kind: "target", withheld });
});

test("an unknown target is left for the overlay to find", () => {
  expect(lastOf("[TARGET:n99:Zoom]")).toEqual({ kind: "target", token: "n99", label: "Zoom" });
});

test.each([
  ["1) Press Print {n2}", "Print"],
  ["1. In the File menu choose Close {n9}", "File > Close"],
  ["1. Open the Apple menu {n2}", undefined],
  ["2. Press Print {n2}", undefined],
  ["1. Press Print", undefined],
  ["1. Press Submit {n3}", undefined],
])("the plan line %j outlines %s", (line, key) => {
  expect(provisionalStepTarget(line, ledger, "")?.key).toBe(key);
});

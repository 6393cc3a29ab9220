import { expect, test } from "vitest";
import { control } from "#dev/test-kit/controls.ts";
import type { LedgerTarget, SceneLedger } from "../../grounding/scene-ledger/index.ts";
import { findAgain, privateNameAt } from "./find-again.ts";

const target = (token: string, label: string, y: number, more: Partial<LedgerTarget> = {}) =>
  control(token, label, { win: 0, bounds: { x: 10, y, w: 180, h: 18 }, ...more });

test("finds a control scrolled out of its window but does not mark it", () => {
  const windows = [
    { index: 0, title: "Form", bounds: { x: 0, y: 0, w: 300, h: 400 }, focused: true },
  ];
  const at = (y: number): SceneLedger => ({
    targets: [target("n1", "Save", y)],
    menus: [],
    windows,
  });
  expect(findAgain({ label: "Save" }, at(380), null)).toMatchObject({ is: "element" });
  expect(findAgain({ label: "Save" }, at(420), null)).toEqual({ is: "off-screen" });
});

test.each([
  { name: "a dialog over it", order: ["dialog", "main"], in: "main", is: "off-screen" },
  { name: "its panel in front", order: ["panel", "main"], in: "panel", is: "element" },
  { name: "its open list in front", order: ["main", ""], in: "", is: "element" },
])("looks for a control with $name", ({ order, in: own, is }) => {
  const windows = order.map((title, index) => ({
    index,
    title,
    bounds: { x: 0, y: 0, w: 300, h: 400 },
    focused: title === "dialog" || (title === "main" && !order.includes("dialog")),
  }));
  const targets = [target("n1", "Portrait", 80, { win: order.indexOf(own) })];
  expect(findAgain({ label: "Portrait" }, { targets, menus: [], windows }, null)?.is).toBe(is);
});

test("marks a file only when the user named it", () => {
  const file = (token: string, name: string, y: number) =>
    target(token, name, y, { role: "AXTextField", value: name });
  const header = (token: string, name: string, x: number) =>
    target(token, name, 0, { bounds: { x, y: 0, w: 200, h: 20 } });
  const ledger = {
    targets: [
      header("n1", "Name", 0),
      header("n2", "Size", 200),
      file("n3", "Holiday.jpg", 30),
      file("n4", "Taxes.pdf", 60),
      file("n5", "CV.pdf", 90),
      file("n6", "报告.docx", 120),
    ],
    menus: [],
  };
  const asked = (y: number, said: string) => privateNameAt({ x: 50, y }, said, ledger);
  const generic = [65, 95, 125].map((y) => asked(y, "how do I open a file"));
  expect(generic).toEqual(["Taxes.pdf", "CV.pdf", "报告.docx"]);
  const named = [
    asked(65, "open my taxes"),
    asked(95, "how do I send my CV"),
    asked(125, "打开报告"),
  ];
  expect(named).toEqual(["", "", ""]);
});

import { expect, test } from "vitest";
import type { Row } from "../sections/index.ts";
import { heldOptionsLine, rowOf } from "./rows.ts";

const ROW: Row = { id: "look", label: "Look", kind: "menu", path: "a.b", value: 1 };

test.each<{ name: string; row: Partial<Row>; shared?: string[]; expected: object | null }>([
  { name: "an unknown picker", row: { kind: "choose", pick: "disk" as "music" }, expected: null },
  { name: "a request that isn't the brand kit's", row: { kind: "choose" }, expected: null },
  { name: "a row without a label", row: { label: " " }, expected: null },
  {
    name: "a short reason",
    row: { held: { why: "held until read" }, note: "A note" },
    expected: { reason: "until read", more: "A note", note: null },
  },
  {
    name: "a reason the card says",
    row: { held: { why: "off" } },
    shared: ["off"],
    expected: { reason: null, more: null, heldBy: "card-held-page" },
  },
  {
    name: "a long reason",
    row: { held: { why: "w".repeat(60) } },
    expected: { reason: null, more: `Held: ${"w".repeat(60)}` },
  },
  {
    name: "a long note",
    row: { note: "n".repeat(60) },
    expected: { note: null, more: "n".repeat(60) },
  },
  {
    name: "a short note with more",
    row: { note: "Short", more: "and the rest." },
    expected: { note: "Short", more: "And the rest" },
  },
])("a row with $name", ({ row, shared, expected }) => {
  const drawn = rowOf("page", { ...ROW, ...row }, shared);
  if (expected) expect(drawn).toMatchObject(expected);
  else expect(drawn).toBeNull();
});

test("held options are grouped by their reason", () => {
  const option = (label: string, why: string) => ({ value: label, label, held: { why } });
  const row = rowOf("page", {
    ...ROW,
    options: [option("A", "one"), option("B", "two"), option("C", "one")],
  });
  expect(heldOptionsLine(row?.options ?? [])).toBe("A, C: one. B: two");
});

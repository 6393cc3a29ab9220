import { expect, test } from "vitest";
import { buildCatalog, lookup, overview, sectionFor } from "./index.ts";

const docs = [
  { rel: "plans/RB-1204.md", text: "A long script that never spells its own name." },
  { rel: "log.md", text: "RB-1204 failed. INV-77 INV-77 INV-77" },
  { rel: "other.md", text: "INV-77 INV-77 INV-77 __proto__ constructor" },
  { rel: "Night_Shift_Rota.xlsx", text: "## Sheet1\n\n| Ada | 7 |" },
  {
    rel: "marigold.txt",
    text: "# The ship\n\n## Crew\n\n## Masts\n\n## Log\nXK-01 XK-02 XK-03 XK-04 XK-05 XK-06 XK-07",
  },
];
const catalog = buildCatalog(docs);

test.each([
  ["the file that is named for it", "RB-1204", "plans/RB-1204.md"],
  ["nobody on a tie", "INV-77", null],
])("an identifier belongs to %s", (_, id, owner) => {
  expect(catalog.byId.get(id)?.owner).toBe(owner);
});

test("one more mention settles a tie", () => {
  const more = buildCatalog([...docs.slice(1, 3), { rel: "third.md", text: "INV-77 ".repeat(4) }]);
  expect(more.byId.get("INV-77")).toMatchObject({ owner: "third.md", display: "INV-77" });
});

test.each([
  ["did you run RB-1204 today", "RB-1204"],
  ["did you run r b 1204 today", "RB-1204"],
  ["did you run RB 1204 today", "RB-1204"],
  ["look at night_shift_rota", "NIGHT_SHIFT_ROTA"],
  ["look at night_shift_rota.xlsx please", "NIGHT_SHIFT_ROTA.XLSX"],
  ["it is m a r i g o l d", "MARIGOLD"],
  ["nothing, constructor, __proto__, l o g", undefined],
])("%s", (said, id) => {
  expect(lookup(catalog, said)[0]?.id).toBe(id);
});

const GUIDE =
  "# Guide\nIntro\n## Pumps\nStart P-100.\n### Filters\nClean them.\n## Valves\nß V-200.\n";

test.each([
  ["a heading's whole block", "p-100", "## Pumps\nStart P-100.\n### Filters\nClean them."],
  ["the last block", "V-200", "## Valves\nß V-200.\n"],
  ["nothing of a document that never writes it", "RB-9", null],
])("the section is %s", (_, id, text) => {
  const section = sectionFor(GUIDE, id);
  expect(section && GUIDE.slice(section.start, section.end)).toBe(text);
});

test("a card names the headings and the first identifiers", () => {
  const { card, title } = catalog.docs[4] ?? {};
  expect(title).toBe("The ship");
  expect(card).toBe(
    "The ship — Crew · Masts · Log — covers XK-01, XK-02, XK-03, XK-04, XK-05, XK-06 +1",
  );
  expect(catalog.docs[3]?.title).toBe("Night_Shift_Rota");
});

test.each([
  [
    "procedure",
    "1. Cast off\n2. Sail\n- [ ] Eat\n2024-01-01 a\n2024-01-02 b\n2024-01-03 c\n2024-01-04 d",
  ],
  ["reference", "| a | b |\n|---|---|\n| 1 | 2 |\n| 3 | 4 |"],
  ["log", "2024-01-01 a\n- 2/1/2024 b\n[2024-01-03] c\n2024-01-04 d"],
  ["notes", "1. Cast off\nand go"],
])("a %s is known by its lines", (kind, text) => {
  expect(buildCatalog([{ rel: "a", text }]).docs[0]?.kind).toBe(kind);
});

test("the overview lists procedures first, and counts what is left", () => {
  const many = Array.from({ length: 30 }, (_, i) => ({ rel: `n${i}.md`, text: "x" }));
  const lines = overview(buildCatalog([...many, { rel: "Do.md", text: "1. a\n2. b\n3. c" }])).split(
    "\n",
  );
  expect(lines.slice(0, 2)).toEqual(["Documents available to me:", "- [procedure] Do"]);
  expect(lines.slice(25)).toEqual(["- …and 7 more documents"]);
  expect(overview(null)).toBe("");
});

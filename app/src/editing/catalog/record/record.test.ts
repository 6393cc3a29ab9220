/*
 * Exercises the record module through its index: key chords, the ranking and telling of templates,
 * the digest's size limit, catalog hashes, and versions and days. The tests are pure calls without
 * files or a clock, and the current time is passed in. Small builders supply a valid control,
 * template and catalog, so that each test states only the fields it depends on.
 */
import { expect, test } from "vitest";
import {
  CATALOG_V,
  type CatalogTemplate,
  catalogHash,
  cmpVersion,
  commandsetKeys,
  digest,
  type EditorCatalog,
  glyphsOf,
  menuSeenRecently,
  menuShortcutKeys,
  priorityOf,
  requestOf,
  templateFull,
} from "./index.ts";

// The last row holds the right keys in the wrong order: a chord with shift before cmd is refused,
// not reordered.
test.each([
  ["cmd+shift+e", "⇧⌘E"],
  ["cmd+ctrl+alt+left", "⌃⌥⌘←"],
  ["cmd+shift+slash", "⇧⌘/"],
  ["shift+cmd+e", null],
])("%s shows as %s", (keys, glyphs) => {
  expect(glyphsOf(keys)).toBe(glyphs);
});

// Rows list only the fields that matter, as toMatchObject ignores the others. An arrow carries the
// keypad and function flags by itself and stays pressable, while the same flags on "5" or "a"
// leave `keys` null.
test.each([
  { character: "E", modifiers: "", read: { keys: "shift+e", glyphs: "⇧E" } },
  { character: "e", modifiers: "shift command", read: { keys: "cmd+shift+e" } },
  { character: "?", modifiers: "command", read: { keys: "cmd+shift+slash" } },
  { character: "\uf702", modifiers: "function keypad option", read: { keys: "alt+left" } },
  { character: "5", modifiers: "keypad", read: { keys: null, glyphs: "5 (keypad)", keypad: true } },
  { character: "a", modifiers: "function", read: { keys: null, glyphs: "fn A", fn: true } },
  { character: "ß", modifiers: "command", read: { keys: null, glyphs: "ß" } },
  { character: "", modifiers: "command", read: null },
])("a binding of $character with $modifiers", ({ character, modifiers, read }) => {
  const binding = commandsetKeys({ characterString: character, modifiers });
  if (read) expect(binding).toMatchObject(read);
  else expect(binding).toBeNull();
});

// Function keys stop at F20, so "F21" is no key. A lone "⌘" leaves nothing to press after its
// modifier.
test.each([
  ["⇧⌘E", "cmd+shift+e"],
  ["⌥⌘←", "cmd+alt+left"],
  ["⌘space", "cmd+space"],
  ["⌘?", "cmd+shift+slash"],
  ["F5", "f5"],
  ["F21", null],
  ["⌘", null],
  ["", null],
])("the menu shortcut %s is %s", (shown, keys) => {
  expect(menuShortcutKeys(shown)).toBe(keys);
});

/**
 * A candidate control earns no points in priorityOf, so the ranking test swaps in a used one.
 */
const control = { name: "Size", key: "9999/1/2", verified: "candidate" as const };
const template = (changes: Partial<CatalogTemplate> = {}): CatalogTemplate => ({
  kind: "title",
  uid: "~/Titles.localized/Sea/Sea.moti",
  name: "Sea breeze",
  source: "user",
  pack: "Sea",
  category: "Sea",
  controls: [control],
  ...changes,
});

test("ranks what was asked for by name, kind and id", () => {
  const request = requestOf({
    words: "a sea BREEZE title",
    kinds: ["effect", "film", "title"],
    uids: ["/Users/a/Sea.moti", "~/Titles.localized/Sea/Sea.moti"],
  });
  const used = { ...control, verified: "used" as const };
  // 1000 for the id, 500 for the used control, 50 for the kind, and 2 × 100 for "sea" and
  // "breeze". "Sea" also stands in the pack and the category but counts once.
  expect(priorityOf(template({ controls: [used] }), request)).toBe(1750);
  // The absolute path doesn't fit the pattern for ids and is dropped.
  expect(request.uids.size).toBe(1);
});

test("a template tells at most 400 controls, and counts the others", () => {
  const controls = Array.from({ length: 450 }, () => control);
  const told = templateFull(template({ controls: [{ ...control, key: null }, ...controls] }));
  expect(told.controls).toHaveLength(400);
  // Of 451 controls 400 are listed. The other 51 are the one without a key and the 50 beyond the
  // limit.
  expect(told).toMatchObject({ controls_total: 451, controls_unkeyed: 51, pack: "Sea" });
  expect(told).not.toHaveProperty("category");
});

const catalog = (changes: Partial<EditorCatalog> = {}): EditorCatalog => ({
  v: CATALOG_V,
  editor: "finalcut",
  bundle: "com.apple.FinalCut",
  app: null,
  built_at: "2026-01-05T09:00:00.000Z",
  commands: [],
  templates: [],
  plugins: {},
  problems: [],
  fingerprint: null,
  hash: "",
  ...changes,
});

test("a digest keeps to 64 KB and tells first what was asked for", () => {
  // "Ü" takes two bytes in UTF-8, so a limit measured in characters would let the digest grow too
  // large.
  const many = Array.from({ length: 3000 }, (_, at) =>
    template({ name: `Ünnamed ${at}`, pack: null }),
  );
  const told = digest(catalog({ templates: [...many, template({ name: "Wave" })] }), {
    words: "wave",
  });
  expect(Buffer.byteLength(JSON.stringify(told))).toBeLessThanOrEqual(64 * 1024);
  expect(told).toMatchObject({ templates_total: 3001 });
  // "Wave" comes last in the catalog but first here. The entry at 99 shows that at least 100
  // templates fitted.
  expect(told["templates"]).toMatchObject({ 0: { name: "Wave", detail: "full" }, 99: {} });
});

test("the hash tells a change of content, not a new build", () => {
  const hash = catalogHash(catalog());
  expect(catalogHash(catalog({ built_at: "2027", hash: "old" }))).toBe(hash);
  expect(catalogHash(catalog({ plugins: { fxplug: [] } }))).not.toBe(hash);
});

test("versions and days are compared as such", () => {
  expect(["1.10", "1.9", "1.9.1", "2"].toSorted(cmpVersion)).toEqual(["1.9", "1.9.1", "1.10", "2"]);
  expect(cmpVersion("25.0", "25")).toBe(0);
  expect(cmpVersion("25.1 beta", "25.0")).toBeGreaterThan(0);
  // February 4, as months count from 0. January 5 is exactly 30 days earlier and still counts,
  // January 4 is 31. The late hour has no effect, because only days are compared.
  const now = Date.UTC(2026, 1, 4, 23);
  expect(menuSeenRecently("2026-01-05", now)).toBe(true);
  expect(menuSeenRecently("2026-01-04", now)).toBe(false);
  expect(menuSeenRecently("soon", now)).toBe(false);
});

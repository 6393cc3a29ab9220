/*
 * Checks the wording of the Knowledge page: which skills get a row and with what controls, how a
 * folder's counts become one line, and which documents are named as left out. The inputs are plain
 * rows and counts made by two small helpers or written in the tables.
 */
import { describe, expect, test } from "vitest";
import type { AppSkillRow, SkillRow } from "#bridge/types/skills.ts";
import { KnowledgeView } from "./knowledge-view.ts";

const skill = (slug: string, source: SkillRow["source"], hasError = false): SkillRow => ({
  slug,
  name: slug,
  description: "About it",
  tools: [],
  hasError,
  source,
});
const guide = (slug: string, source: AppSkillRow["source"]): AppSkillRow => ({
  slug,
  name: slug,
  description: "",
  urls: [],
  bundles: [],
  bundlePrefixes: [],
  source,
  body: "",
});

test("only the user's own skills have rows, each with what can be done to it", () => {
  // The learned skill stands before the added ones, so the expected order below can only come from
  // the grouping. The bundled skill is in the active set too, and still must not get a row.
  const skills = [
    skill("moxel-code", "bundled"),
    { ...skill("walk", "learned"), name: 'Share \\"it\\"' },
    skill("voice", "added"),
    skill("broken", "added", true),
  ];
  const apps = [guide("mail", "bundled"), guide("charts", "user")];
  const rows = KnowledgeView.ownSkillRows(skills, apps, new Set(["voice", "moxel-code"]));
  expect(rows.map(({ slug, toggle, on, remove }) => [slug, toggle, on, remove])).toEqual([
    ["voice", true, true, true],
    ["broken", true, false, true],
    ["walk", true, false, false],
    ["charts", false, false, true],
  ]);
  // The stored name carries a backslash before each quote, and the row must show it without them.
  expect(rows[2]?.name).toBe('Share "it"');
  expect(rows[1]?.hint).toBe("Its file can’t be read");
  expect(KnowledgeView.builtInShown({ ok: true, skills: apps })).toBe(true);
  // Without its first entry the list holds just the user's own guide, which doesn't count as built
  // in.
  expect(KnowledgeView.builtInShown({ ok: true, skills: apps.slice(1) })).toBe(false);
});

describe("a knowledge folder", () => {
  // In the long case 1 ignored and 2 large files add up to 3 skipped. The endings .key and .mov
  // tie at 1, and only three are shown, so the one listed first is kept.
  test.each([
    { status: null, says: "empty" },
    { status: { fileCount: 2, filesSeen: 2, bytes: 2048 }, says: "2 files read · 2 KB" },
    {
      status: {
        fileCount: 164,
        filesSeen: 355,
        bytes: 1.5 * 1024 ** 2,
        chunks: 1200,
        ignored: 1,
        skippedLarge: 2,
        unsupported: 9,
        unsupportedByExt: { ".key": 1, ".psd": 5, ".zip": 2, ".mov": 1 },
        locked: 1,
        noCoreFiles: true,
      },
      says:
        "164 of 355 files read · 1.5 MB · 1,200 chunks · 3 skipped · 9 unreadable (5 .psd, 2 .zip, 1 .key) · " +
        "1 PDF is locked with a password · add memories.md for always-on context",
    },
  ])("is described as $says", ({ status, says }) => {
    expect(KnowledgeView.describeCorpus(status)).toBe(says);
  });

  test("names the documents that the user can bring in", () => {
    // Files of an unsupported type don't count here, however many there are.
    expect(KnowledgeView.leftOut({ unsupported: 3 })).toBeNull();
    const { text, title } = KnowledgeView.leftOut({ notLocal: 2, locked: 1 }) ?? {};
    expect(text).toBe("2 only in the cloud, 1 locked PDF");
    // The sentences follow a fixed order, cloud documents before locked ones, whatever the order
    // of the counts.
    expect(title).toMatch(/^2 documents aren’t downloaded .* Download them.*without the password/);
    expect(KnowledgeView.leftOut({ overLimit: true })?.text).toBe("Part of this large folder");
    expect(KnowledgeView.leftOut({ needsTool: 1 })?.text).toBe("1 PDF that can’t be read yet");
  });
});

/*
 * Checks the property list reader on texts and on real files, and the folder walk on a small tree.
 * The text cases go straight to parsePlistXml, wrapped by one helper where they need a full
 * document. The disk cases make their files in a test folder and pass null for the tools, so
 * plutil never runs.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { parsePlistXml, readPlist } from "./plist.ts";
import { walk } from "./walk.ts";

const list = (body: string) =>
  `<?xml version="1.0"?><!DOCTYPE plist><plist version="1.0">${body}</plist>`;

// Covers three traps at once: "__proto__" has to stay a plain key, "&amp;lt;" is decoded once and
// not twice, and white space is dropped from data and around an integer.
test("reads every kind of value", () => {
  const text = list(
    `<dict><key>__proto__</key><string>a &amp;lt; &#x1F9A6;</string><key>n</key><array>
     <integer> -3 </integer><real>3</real><true/><date>2026-01-05</date><data> QU
     I= </data><dict/></array></dict><!-- end -->`,
  );
  const read = parsePlistXml(text);
  expect(Object.entries(read ?? {})).toEqual([
    ["__proto__", "a &lt; 🦦"],
    ["n", [-3, 3, true, "2026-01-05", "QUI=", {}]],
  ]);
  expect(parsePlistXml("<plist></plist>")).toBeNull();
});

// Each text breaks one rule, and toThrow looks for the message as a part of the error's own. The
// long run of unclosed comments must fail at the first of them.
test.each([
  { text: list("<true></true>"), message: "<true> is not a property list value" },
  { text: list("<dict><key>a</key></dict>"), message: "a dict key with no value" },
  { text: list("<dict><key>a</key><true/><true/></dict>"), message: "a dict value with no key" },
  { text: list("<integer>3.0</integer>"), message: "a bad integer" },
  { text: list("<string>a&nbsp;b</string>"), message: "unknown entity &nbsp;" },
  { text: list("<string>&#x110000;</string>"), message: "bad character reference" },
  { text: list("<string>a<!-- b --></string>"), message: "markup inside <string>" },
  { text: list("<array><string></array>"), message: "</array> closes <string>" },
  { text: list("<true/><true/>"), message: "two root values" },
  { text: `${list("<true/>")}<true/>`, message: "text after the property list" },
  { text: "<plist><!-- ".repeat(99_999), message: "an unclosed comment" },
  { text: "<plist><array>", message: "the property list is not closed" },
  { text: list("<array>".repeat(256) + "</array>".repeat(256)), message: "nests too deeply" },
])("refuses: $message", ({ text, message }) => {
  expect(() => parsePlistXml(text)).toThrow(message);
});

// The plist element takes a place on the stack too, so 255 arrays make 256 open elements, the most
// that is allowed. With 256 arrays the next tag finds 257 and throws.
test("nests to 255 lists", () => {
  expect(parsePlistXml(list("<array>".repeat(255) + "</array>".repeat(255)))).toHaveLength(1);
});

describe("on disk", () => {
  const folder = testFolder();

  test("a binary list needs plutil", async () => {
    writeFileSync(folder("Info.plist"), "bplist00");
    await expect(readPlist(folder("Info.plist"), null)).rejects.toThrow("needs plutil");
  });

  // Nothing ever writes to this pipe, so an open that blocks would hang the test.
  test("a named pipe is refused, not waited for", async () => {
    execFileSync("mkfifo", [folder("Info.plist")]);
    await expect(readPlist(folder("Info.plist"), null)).rejects.toThrow("not a file");
  });

  test("a walk is ordered, bounded, and follows no links", async () => {
    // "b" is made first, so the sorted result can't come from the order of creation. The "._"
    // files match the pattern too, yet must not be listed.
    for (const name of ["b", "a"]) {
      mkdirSync(folder(name));
      writeFileSync(folder(name, "1.cube"), "");
      writeFileSync(folder(name, "._1.cube"), "");
    }
    symlinkSync(folder("a"), folder("c"));
    const paths = async (options?: object) => {
      const { entries, truncated } = await walk(folder(), { match: /cube$/, ...options });
      return [...entries.map(({ path }) => path.slice(folder().length)), truncated];
    };
    expect(await paths()).toEqual(["/a/1.cube", "/b/1.cube", false]);
    // Two matches would fit within 4, so the bound counts more than the matches.
    expect(await paths({ max: 4 })).toEqual(["/a/1.cube", true]);
    // At depth 0 the folders are listed although their names don't match the pattern. The link "c"
    // is absent, and stopping at the depth doesn't count as truncated.
    expect(await paths({ maxDepth: 0, dirs: true })).toEqual(["/a", "/b", false]);
  });
});

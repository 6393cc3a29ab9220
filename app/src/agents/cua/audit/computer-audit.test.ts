/*
 * Runs the daily log against real files in a test folder, with a test clock that sets the day. The
 * tests put a state on disk, write or prune through the audit, and then read back the bytes, modes
 * and names. They hold the log to its limits: listed fields only, one file for a day in UTC, a
 * fixed size, and no exception when the disk refuses.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createComputerAudit, DAY_MAX_BYTES, sanitizeRecord } from "./computer-audit.ts";

const folder = testFolder();

function auditAt(time: string) {
  const clock = createTestClock(Date.parse(time));
  return { clock, audit: createComputerAudit({ dir: folder("agent-audit"), clock }) };
}

test("a record is one private line, without anything that was typed or seen", () => {
  const { audit } = auditAt("2026-12-21T23:59:59.999Z");
  // Some values break the form of their field. In app, the line break and the invisible character
  // become spaces, and the cut at 60 leaves 5 + 2 + 53 characters. 50.5 is not a whole number, and
  // "most" and "glass" are not among the listed words, so those fields are left out.
  const record = {
    type: "action",
    at: "1999",
    app: "Notes\n\u200b" + "x".repeat(80),
    display: 2,
    member: "type",
    text: "hunter2",
    text_chars: 7,
    text_from_task: false,
    point_img: { x: 10.456, y: "left", note: "hunter2" },
    point_dip: {},
    kept: "most",
    kept_pct: 50.5,
    through: "glass",
    screenshot: "iVBOR",
  } as const;
  expect(audit.write(record)).toBe(true);
  const file = folder("agent-audit", "computer-2026-12-21.jsonl");
  // Compared as a string, so the order of the fields counts too: point_img comes before
  // text_chars, although the record gives them the other way round.
  expect(readFileSync(file, "utf8")).toBe(
    `${JSON.stringify({
      type: "action",
      at: "2026-12-21T23:59:59.999Z",
      app: `Notes  ${"x".repeat(53)}`,
      display: "2",
      member: "type",
      point_img: { x: 10.46 },
      point_dip: {},
      text_chars: 7,
      text_from_task: false,
    })}\n`,
  );
  // The mask drops the file type bits that mode also holds.
  expect([statSync(folder("agent-audit")).mode & 0o777, statSync(file).mode & 0o777]).toEqual([
    0o700, 0o600,
  ]);
});

// A shortcut may be logged as it is. A key that types a character may not, because single presses
// would spell out the text.
test.each([
  ["cmd+c", "cmd+c"],
  ["Return", "Return"],
  ["ctrl+shift+T", "ctrl+shift+T"],
  ["shift+f5", "shift+f5"],
  ["shift+a", "char"],
  ["alt+e", "char"],
  ["space", "char"],
  ["7", "char"],
  ["cmd", "char"],
  ["constructor", "char"],
])("the key %s is logged as %s", (keys, logged) => {
  expect(sanitizeRecord({ type: "nonsense", keys })).toEqual({ type: "action", keys: logged });
});

test("a day's file stops growing at its limit, and the next day starts another", async () => {
  const { audit, clock } = auditAt("2026-12-21T23:59:59.000Z");
  const full = folder("agent-audit", "computer-2026-12-21.jsonl");
  mkdirSync(folder("agent-audit"));
  const line = `${JSON.stringify({ type: "end", at: "2026-12-21T23:59:59.000Z" })}\n`;
  // Leaves room for exactly one line. The first write ends at the limit, which is allowed, and the
  // second would pass it.
  writeFileSync(full, "x".repeat(DAY_MAX_BYTES - line.length));
  expect([audit.write({ type: "end" }), audit.write({ type: "end" })]).toEqual([true, false]);
  expect(statSync(full).size).toBe(DAY_MAX_BYTES);
  await clock.advance(1000);
  expect(audit.write({ type: "end" })).toBe(true);
  expect(readdirSync(audit.dir)).toContain("computer-2026-12-22.jsonl");
});

test("only this log's old files are removed", () => {
  const { audit } = auditAt("2026-12-21T10:00:00Z");
  // The folder does not exist yet, which counts as nothing to remove.
  expect(audit.prune()).toBe(0);
  mkdirSync(audit.dir);
  // Thirty days back is 21 November, 10:00. A file's day counts from midnight UTC, so the 21st is
  // too old and the 22nd is not. The .bak name fails the pattern, whatever its date.
  const names = [
    "computer-2026-11-21.jsonl",
    "computer-2026-11-21.jsonl.bak",
    "computer-2026-11-22.jsonl",
  ];
  for (const name of names) writeFileSync(folder("agent-audit", name), "");
  expect(audit.prune()).toBe(1);
  expect(names.map((name) => existsSync(folder("agent-audit", name)))).toEqual([false, true, true]);
});

test("a folder that cannot be made costs only the log", () => {
  // With a file at the folder's path, making the folder throws, and write turns that into false.
  writeFileSync(folder("agent-audit"), "a file is in the way");
  expect(auditAt("2026-12-21T10:00:00Z").audit.write({ type: "end" })).toBe(false);
});

import { chmodSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createVoiceReport } from "./voice-report.ts";
import { createFileAppend } from "./file-append.ts";
import { createTurnLog } from "./turn-log.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "turns-"));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));
const read = () => readFileSync(join(folder, "turns.jsonl"), "utf8");

test("keeps only the newest lines, including those of an existing file", () => {
  writeFileSync(join(folder, "turns.jsonl"), "1\n2\n");
  chmodSync(join(folder, "turns.jsonl"), 0o644);
  const append = createFileAppend({ dir: folder, maxLines: 3 });
  expect(["3", "4", "5"].map(append)).toEqual([true, true, true]);
  expect(read()).toBe("3\n4\n5\n");
  expect(statSync(join(folder, "turns.jsonl")).mode & 0o777).toBe(0o600);
});

test.each([
  { said: "an empty line", dir: () => folder, line: "" },
  { said: "two lines in one", dir: () => folder, line: "a\nb" },
  { said: "no folder", dir: () => null, line: "a" },
  { said: "a folder that cannot be made", dir: () => join("/dev/null", "x"), line: "a" },
])("$said is refused without a throw", ({ dir, line }) => {
  expect(createFileAppend({ dir })(line)).toBe(false);
});

test("a spoken turn leaves one line with the time of each stage", async () => {
  const clock = createTestClock();
  const turnLog = createTurnLog({ append: createFileAppend({ dir: folder }), clock });
  let narrationPending = true;
  const report = createVoiceReport({
    turnLog,
    clock,
    narrationPending: () => narrationPending,
  });
  turnLog.begin({ via: "tap", since: 12 });
  await clock.advance(300);
  turnLog.time("chat");
  report(7, "asked");
  report(7, "sending");
  await clock.advance(200);
  report(7, "playing");
  await clock.advance(100);
  report(7, "playing");
  report(7, "ended"); // a narrated line is still to come
  narrationPending = false;
  turnLog.begin({ via: "typed" });
  await clock.advance(400);
  report(7, "ended");
  report(7, "stopped");
  turnLog.flush();

  const lines = read()
    .trim()
    .split("\n")
    .map((line) => JSON.parse(line) as unknown);
  expect(lines).toMatchObject([
    { via: "tap", since: 12, chat: 300, tts_req: 300, cold: true, playing: 500, end: "done" },
    { via: "typed", end: "open", ms: 400 },
  ]);
});

test("ignores a report for an utterance that nine newer ones have followed", () => {
  const clock = createTestClock();
  const lines: string[] = [];
  const append = (line: string) => lines.push(line) > 0;
  const turnLog = createTurnLog({ append, clock });
  const report = createVoiceReport({ turnLog, clock, narrationPending: () => false });
  turnLog.begin({ via: "typed" });
  for (let gen = 1; gen <= 9; gen++) report(gen, "asked");
  report(1, "ended");
  expect(lines).toEqual([]);
  report(2, "ended");
  expect(lines).toHaveLength(1);
});

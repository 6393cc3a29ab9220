import { appendFileSync, utimesSync } from "node:fs";
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createEditingAudit, sanitizeRecord } from "./audit.ts";

const folder = testFolder();

test("a record keeps only what is allowed, so nothing said or named can enter", () => {
  const kinds = Array.from({ length: 12 }, (_, at) => `kind-${at}`);
  expect(
    sanitizeRecord({
      type: "nonsense",
      from: "running",
      to: "nowhere",
      why: "the user's own words",
      plan_hash: "a".repeat(63),
      blocked: kinds,
      file: { name: "/Users/me/Talk.fcpxml", bytes: 12 },
      xmllint: { ok: true, version: "one" },
      text: "hello",
    }),
  ).toEqual({
    type: "fact",
    from: "running",
    blocked: kinds.slice(0, 10),
    file: { bytes: 12 },
    xmllint: { ok: true },
  });
});

test("an edit's records are read back in order, without a torn line", () => {
  const audit = createEditingAudit({ dir: folder("audit"), clock: createTestClock() });
  expect(audit.read("edit-1")).toEqual([]);
  audit.write("edit-1", { type: "transition", from: "idle", to: "intake" });
  audit.write("edit-1", { type: "stop", via: "voice" });
  appendFileSync(folder("audit", "edit-1.jsonl"), '{"type":"qc"');
  expect(audit.read("edit-1")).toMatchObject([
    { runId: "edit-1", type: "transition" },
    { type: "stop", via: "voice" },
  ]);
  expect(audit.write("../edit-1", { type: "stop" })).toBe(false);
  expect(audit.read("../edit-1")).toEqual([]);
});

test("a full log takes no more", () => {
  const audit = createEditingAudit({ dir: folder(), clock: createTestClock(), maxRunBytes: 100 });
  expect(audit.write("edit-1", { type: "stop" })).toBe(true);
  expect(audit.write("edit-1", { type: "stop" })).toBe(false);
  expect(audit.read("edit-1")).toHaveLength(1);
});

test("old logs go, and then all but the newest 200", () => {
  const clock = createTestClock();
  const audit = createEditingAudit({ dir: folder(), clock });
  const aged = (name: string, days: number) => {
    audit.write(name, { type: "stop" });
    const at = clock.now() / 1000 - days * 86_400;
    utimesSync(folder(`${name}.jsonl`), at, at);
  };
  aged("old", 31);
  for (let at = 0; at < 203; at += 1) aged(`run-${at}`, at / 100);
  expect(audit.prune()).toBe(4);
  expect([audit.read("run-199"), audit.read("run-200"), audit.read("old")]).toMatchObject([
    [{ type: "stop" }],
    [],
    [],
  ]);
});

import {
  appendFileSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { TelemetrySink } from "./event-sink.ts";

let folder = "";
let time = 0;
const now = () => time;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "events-"));
  time = Date.UTC(2026, 0, 31, 23, 59);
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

test("writes nothing while disabled or for an unknown event name", () => {
  const rootDir = join(folder, "telemetry");
  const sink = new TelemetrySink({ userDataDir: folder });
  expect(sink.capture("app_opened")).toEqual({ ok: false, reason: "disabled" });
  sink.setEnabled(true);
  expect(sink.capture("app_opend")).toMatchObject({ reason: "unknown-event", name: "app_opend" });
  expect(existsSync(rootDir)).toBe(false);
  expect(sink.capture("app_opened")).toMatchObject({ ok: true });
  expect(existsSync(rootDir)).toBe(true);
});

test("attaches breadcrumbs to the next event only", () => {
  const sink = new TelemetrySink({ enabled: true, rootDir: folder, now });
  for (let step = 1; step <= 33; step += 1) sink.breadcrumb("", `${step} ${"x".repeat(300)}`);
  sink.capture("agent_run", { steps: 3 });
  sink.capture("agent_run");
  const [first, second] = sink.readDay("2026-01-31");
  expect(first).toMatchObject({ event: "agent_run", properties: { steps: 3 } });
  expect(first).toHaveProperty("breadcrumbs.length", 32);
  expect(first).toHaveProperty("breadcrumbs.0.message", `2 ${"x".repeat(238)}`);
  expect(second).toMatchObject({ properties: {}, breadcrumbs: [] });
});

test("writes one file per day, skips damaged lines and purges only event files", () => {
  const sink = new TelemetrySink({ enabled: true, rootDir: folder, now });
  sink.capture("app_opened");
  time += 60_000;
  sink.capture("app_switch");
  appendFileSync(join(folder, "events-2026-02-01.jsonl"), '{"half\n{"event":"later"}\n');
  writeFileSync(join(folder, "notes.txt"), "mine");
  expect(sink.readDay()).toMatchObject([{ event: "app_switch" }, { event: "later" }]);
  expect(sink.readDay("../events-2026-02-01")).toEqual([]);
  expect(sink.purge()).toEqual({ ok: true, deleted: 2 });
  expect(readdirSync(folder)).toEqual(["notes.txt"]);
});

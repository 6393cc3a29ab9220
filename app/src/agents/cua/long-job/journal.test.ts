import { mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import { createJobJournal } from "./journal.ts";
import { createJob } from "./record.ts";

const HOUR_MS = 3_600_000;
/** Before any file that the test writes gets its own time. */
const NOW = 1_700_000_000_000;
const folders: string[] = [];
afterEach(() => {
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true });
});

function setUp() {
  const account = mkdtempSync(join(tmpdir(), "ottervale-jobs-"));
  folders.push(account);
  const signedIn = { account: account as string | null };
  const start = () =>
    createJobJournal({ accountDir: () => signedIn.account, clock: { now: () => NOW } });
  const journal = start();
  const dir = join(account, "agent-jobs");
  /** Saves a job as if `hours` ago. */
  function save(task: string, hours: number, ended?: string): string {
    const apps = [{ bundle: "com.apple.notes", name: "Notes" }];
    const job = createJob({ task, apps, boxMs: HOUR_MS, now: NOW, permits: [] });
    if (ended) job.end(ended);
    expect(journal.save(job.toJSON())).toEqual({ ok: true });
    const at = (NOW - hours * HOUR_MS) / 1000;
    utimesSync(join(dir, `${job.id}.json`), at, at);
    return job.id;
  }
  return { journal, start, dir, save, signedIn };
}

test("the newest job that never ended is offered again, for half a day", () => {
  const { start, dir, save } = setUp();
  save("too old", 13);
  expect(start().unfinished()).toBeNull();
  save("older", 5);
  const newer = save("newer", 2);
  save("ended", 1, "succeeded");
  writeFileSync(join(dir, "00000000.json"), "[]");
  expect(start().unfinished()).toMatchObject({ id: newer, task: "newer" });
});

test("a job that this run of the app began is not offered while it works", () => {
  const { journal, start, save } = setUp();
  const id = save("at work", 0);
  expect(journal.unfinished()).toBeNull();
  expect(start().unfinished()).toMatchObject({ id });
});

test("only the ten newest jobs are kept, and only for their own account", () => {
  const { journal, start, dir, save, signedIn } = setUp();
  const first = save("first", 11);
  for (let hours = 10; hours > 0; hours--) save(`job ${hours}`, hours);
  expect(readdirSync(dir)).toHaveLength(10);
  expect(journal.load(first)).toBeNull();
  signedIn.account = null;
  expect(start().unfinished()).toBeNull();
  expect(journal.load("../../settings")).toBeNull();
});

/**
 * NAME     journal: saves long jobs, so that one that a quit or a crash cut off can be offered again
 * PURPOSE  A saved job grants nothing. Picking it up takes a new card and a new yes.
 * SCOPE    createJobJournal; one file for each job, in the signed-in account's own folder
 */
import { readdirSync, rmSync, statSync } from "node:fs";
import { basename, isAbsolute, join } from "node:path";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { readTextIfExists, writeFileAtomicSync } from "#main/shared/files.ts";
import { createLog } from "#main/shared/log.ts";
import { parseRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { JobJSON } from "./record.ts";

const log = createLog("job-journal");

const FOLDER = "agent-jobs";
const MAX_BYTES = 256 * 1024;
/** For each account. */
const KEEP = 10;
const UNFINISHED_MS = 12 * 3_600_000;
const FILE_RE = /^[0-9a-f]{8,32}\.json$/;

export interface JobJournal {
  /** The earlier record of the job stays as it was unless the answer is ok. */
  readonly save: (
    job: JobJSON,
  ) => { ok: true } | { ok: false; why: "no-account" | "too-large" | "unwritable" };
  /** Returns the record as it was saved. Read it with `fromJSON`. */
  readonly load: (id: string) => UnknownRecord | null;
  /** The newest job that an earlier run of the app never ended, unless it is too old to pick up. */
  readonly unfinished: (maxAgeMs?: number) => UnknownRecord | null;
}

interface Deps {
  /** The signed-in account's folder. Read at every call, because another account can sign in. */
  accountDir: () => string | null;
  clock: Pick<Clock, "now">;
}

export function createJobJournal({ accountDir, clock }: Deps): JobJournal {
  /** The jobs of this run of the app. One may still be at work. */
  const current = new Set<string>();

  function folder(): string | null {
    const account = attempt(accountDir);
    return account && isAbsolute(account) ? join(account, FOLDER) : null;
  }

  function fileOf(id: string): string | null {
    const dir = folder();
    const name = `${id}.json`;
    return dir && FILE_RE.test(name) ? join(dir, name) : null;
  }

  return {
    save(job) {
      const file = fileOf(job.id);
      if (!file) return { ok: false, why: "no-account" };
      current.add(job.id);
      const text = JSON.stringify(job);
      if (Buffer.byteLength(text) > MAX_BYTES) return { ok: false, why: "too-large" };
      try {
        writeFileAtomicSync(file, text);
      } catch (error) {
        log.warn("a job was not saved:", error);
        return { ok: false, why: "unwritable" };
      }
      for (const old of newestFirst(folder()).slice(KEEP)) attempt(() => rmSync(old.path));
      return { ok: true };
    },
    load(id) {
      const file = fileOf(id);
      return file ? read(file) : null;
    },
    unfinished(maxAgeMs = UNFINISHED_MS) {
      const oldest = clock.now() - maxAgeMs;
      for (const { path, savedAt } of newestFirst(folder())) {
        if (savedAt < oldest) return null;
        if (current.has(basename(path, ".json"))) continue;
        const job = read(path);
        if (job && (job["ended"] ?? null) === null) return job;
      }
      return null;
    },
  };
}

function newestFirst(dir: string | null): { path: string; savedAt: number }[] {
  const names = (dir && attempt(() => readdirSync(dir))) || [];
  return names
    .filter((name) => FILE_RE.test(name))
    .flatMap((name) => {
      const path = join(dir ?? "", name);
      const stat = attempt(() => statSync(path));
      return stat?.isFile() ? [{ path, savedAt: stat.mtimeMs }] : [];
    })
    .toSorted((a, b) => b.savedAt - a.savedAt);
}

function read(path: string): UnknownRecord | null {
  const isUsable = (attempt(() => statSync(path).size) ?? Number.POSITIVE_INFINITY) <= MAX_BYTES;
  const job = isUsable ? parseRecord(attempt(() => readTextIfExists(path)) ?? "") : null;
  return typeof job?.["task"] === "string" ? job : null;
}

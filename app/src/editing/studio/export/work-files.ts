/**
 * NAME     work-files: removes what an export wrote beside its movie before the movie was whole
 * PURPOSE  An app that is killed can't clean up, so the next start does.
 * SCOPE    createWorkFiles, for the Studio's export. `clear` also runs at start-up.
 */
import { randomBytes } from "node:crypto";
import { readdirSync, rmSync } from "node:fs";
import { isAbsolute, join, parse } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { readTextIfExists, writeFileAtomicSync } from "#main/shared/files.ts";
import { createLog } from "#main/shared/log.ts";
import { parseRecord } from "#main/shared/values.ts";

const log = createLog("studio");
const NAME = /^\.export-[0-9a-f]{12}$/;

/** A hidden name of its own. It is short, since the exporter adds to it. */
export const workName = (): string => `.export-${randomBytes(6).toString("hex")}`;

export interface WorkFiles {
  /** Notes where the movie is being made. */
  begin(work: string): void;
  /** Removes what is left of the export that began last. */
  clear(): void;
}

/** `record` is the file that keeps the note. */
export function createWorkFiles(record: string): WorkFiles {
  let current: string | null = null;

  function noted(): string | null {
    const work = parseRecord(attempt(() => readTextIfExists(record)) ?? "")?.["work"];
    return typeof work === "string" ? work : null;
  }

  return {
    begin(work) {
      current = work;
      try {
        writeFileAtomicSync(record, JSON.stringify({ work }));
      } catch (error) {
        log.warn("the export's working file was not noted:", error);
      }
    },
    clear() {
      const work = current ?? noted();
      current = null;
      if (work === null) return;
      const { dir, name } = parse(work);
      if (isAbsolute(work) && NAME.test(name)) {
        const names = attempt(() => readdirSync(dir));
        if (!names) return; // its disk is not there now
        // The exporter's own parts carry the name, too.
        for (const left of names.filter((entry) => entry.includes(name)))
          attempt(() => rmSync(join(dir, left), { recursive: true, force: true }));
      }
      attempt(() => rmSync(record, { force: true }));
    },
  };
}

/**
 * NAME     work-files: removes what an export wrote beside its movie before the movie was whole
 * PURPOSE  An app that is killed can't clean up, so the next start does, and tells the user which movie is missing.
 * SCOPE    createWorkFiles, for the Studio's export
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
  /** Notes where the movie is being made, and its name. */
  begin(work: string, movie: string): void;
  /** The account that exports was left: if a quit cuts the movie short, the next start doesn't name it. */
  forgetName(): void;
  /** Removes what the export left. A quit that cut it short is kept in mind for the next start. */
  end(isWhole: boolean): void;
  /** For start-up. Returns the name of the movie that the last quit cut short. */
  recover(): string | null;
}

interface Note {
  work: string;
  /** Null once the user was told, or has signed out. */
  movie: string | null;
}

/** `record` is the file that keeps the note. */
export function createWorkFiles(record: string, quitting: () => boolean): WorkFiles {
  let current: Note | null = null;

  function read(): Note | null {
    const { work, movie } = parseRecord(attempt(() => readTextIfExists(record)) ?? "") ?? {};
    if (typeof work !== "string") return null;
    return { work, movie: typeof movie === "string" ? movie : null };
  }

  function write(note: Note): void {
    try {
      writeFileAtomicSync(record, JSON.stringify(note));
    } catch (error) {
      log.warn("the export's working file was not noted:", error);
    }
  }

  /** Returns false while its disk is not there. */
  function remove(work: string): boolean {
    const { dir, name } = parse(work);
    if (!isAbsolute(work) || !NAME.test(name)) return true;
    const names = attempt(() => readdirSync(dir));
    // The exporter's own parts carry the name, too.
    for (const left of names?.filter((entry) => entry.includes(name)) ?? [])
      attempt(() => rmSync(join(dir, left), { recursive: true, force: true }));
    return names !== undefined;
  }

  const forget = () => attempt(() => rmSync(record, { force: true }));

  return {
    begin(work, movie) {
      current = { work, movie };
      write(current);
    },
    forgetName() {
      if (!current) return;
      current = { ...current, movie: null };
      write(current);
    },
    end(isWhole) {
      const isGone = current === null || remove(current.work);
      current = null;
      if (isGone && (isWhole || !quitting())) forget();
    },
    recover() {
      const note = read();
      if (!note) return null;
      if (remove(note.work)) forget();
      else write({ ...note, movie: null });
      return note.movie;
    },
  };
}

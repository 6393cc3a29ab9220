/**
 * NAME     proof-file: a small JSON record on disk that a failed read never costs
 * NOTES    A file that exists and can't be read as a record is moved aside before it would be replaced.
 */
import { readFileSync, renameSync, statSync } from "node:fs";
import { errorCode } from "#main/shared/errors.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";
import { parseRecord, type UnknownRecord } from "#main/shared/values.ts";

export const MAX_BYTES = 4 * 1024 * 1024;

export interface ProofFile {
  path: string;
  /** Null for a file that is absent, too large, or no record that `accepts` takes. */
  read(): UnknownRecord | null;
  write(record: object): void;
}

export function createProofFile(
  path: string,
  {
    now,
    accepts = () => true,
  }: { now: () => number; accepts?: (record: UnknownRecord) => boolean },
): ProofFile {
  /** What is written next was made from the last read, so a read that failed decides, not a new one. */
  let hasRead = false;
  const load = () => {
    try {
      if (statSync(path).size > MAX_BYTES) return null;
      const record = parseRecord(readFileSync(path, "utf8"));
      return record && accepts(record) ? record : null;
    } catch {
      return null;
    }
  };
  return {
    path,
    read() {
      const record = load();
      hasRead = record !== null;
      return record;
    },
    write(record) {
      if (!hasRead) setAside(path, now());
      writeFileAtomicSync(path, textOf(record));
      hasRead = true;
    },
  };
}

export function textOf(record: object): string {
  return `${JSON.stringify(record, null, 1)}\n`;
}

/** Throws for a file that can't be moved either. */
function setAside(path: string, now: number): void {
  try {
    renameSync(path, `${path}.corrupt-${now}`);
  } catch (error) {
    if (errorCode(error) !== "ENOENT") throw error;
  }
}

/**
 * NAME     record-file: a small JSON record in the data folder
 * PURPOSE  The greeting and the welcome remember what each account has seen.
 * SCOPE    recordFile. Both of its functions throw when the file cannot be accessed.
 */
import { join } from "node:path";
import { readTextIfExists, writeFileAtomicSync } from "#main/shared/files.ts";
import { parseRecord } from "#main/shared/values.ts";

export function recordFile(folder: string, name: string) {
  const path = join(folder, name);
  return {
    load: () => parseRecord(readTextIfExists(path) ?? ""),
    save: (record: object) => writeFileAtomicSync(path, JSON.stringify(record)),
  };
}

/**
 * NAME     find-exports: the exports that a folder holds
 * NOTES    Links and hidden files don't count.
 */
import type { Dirent } from "node:fs";
import { join } from "node:path";

/** The document inside an export that is a bundle. */
export const INFO = "Info.fcpxml";

export interface FoundExport {
  stem: string;
  /** Below the folder. */
  rel: string;
  bundle: boolean;
}

/** With a `name`, only the exports of that name. */
export function findExports(entries: readonly Dirent[], name?: string | null): FoundExport[] {
  return named(entries, /^([^.].*)\.fcpxml(d?)$/i, name).flatMap(({ entry, stem, isBundle }) => {
    if (isBundle ? !entry.isDirectory() : !entry.isFile()) return [];
    return { stem, rel: isBundle ? join(entry.name, INFO) : entry.name, bundle: isBundle };
  });
}

/** Premiere Pro's own XML. */
export function findSequenceExports(
  entries: readonly Dirent[],
  name?: string | null,
): FoundExport[] {
  return named(entries, /^([^.].*)\.xml()$/i, name)
    .filter(({ entry }) => entry.isFile())
    .map(({ entry, stem }) => ({ stem, rel: entry.name, bundle: false }));
}

function named(entries: readonly Dirent[], form: RegExp, name: string | null | undefined) {
  return entries.flatMap((entry) => {
    const [whole, found = "", mark] = form.exec(entry.name) ?? [];
    const stem = found.normalize("NFC");
    if (!whole || (name && stem !== name.normalize("NFC"))) return [];
    return { entry, stem, isBundle: Boolean(mark) };
  });
}

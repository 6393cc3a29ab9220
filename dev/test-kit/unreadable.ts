/**
 * NAME     unreadable: makes reads of a file fail for a while
 * PURPOSE  Tests "fails once, then works" against a real file, also as root, which ignores permissions.
 * SCOPE    Exports whileUnreadable.
 * NOTES    The file is replaced by a link to itself: reads fail, but an atomic write would still replace it.
 */
import { lstatSync, renameSync, symlinkSync } from "node:fs";

/** Restores the file afterwards, unless `task` has overwritten it. */
export async function whileUnreadable<T>(file: string, task: () => T | Promise<T>): Promise<T> {
  const aside = `${file}.aside`;
  renameSync(file, aside);
  symlinkSync(file, file);
  try {
    return await task();
  } finally {
    if (lstatSync(file, { throwIfNoEntry: false })?.isSymbolicLink()) renameSync(aside, file);
  }
}

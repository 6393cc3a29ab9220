/**
 * NAME     check-importable: holds a file to the job's folder and to the bytes that passed the check
 */
import { readFile, realpath, stat } from "node:fs/promises";
import { extname, isAbsolute, relative, sep } from "node:path";
import { sha256 } from "#main/shared/values.ts";
import type { DtdVerdict } from "../check-fcpxml.ts";

export interface Importable {
  file: string;
  /** The file must lie in it. */
  jobDir: string;
  /**
   * The earlier check's result, which names the file and the hash of the bytes that it saw.
   */
  verdict: DtdVerdict | null;
}
export type NotImportable =
  | "not-fcpxml"
  | "no-job-folder"
  | "unreadable"
  | "outside-job-folder"
  | "inside-library"
  | "not-a-file"
  | "not-validated"
  | "changed-since-validated";

/** `file` in the answer is the real path. */
export async function checkImportable({
  file,
  jobDir,
  verdict,
}: Importable): Promise<
  { ok: true; file: string; sha256: string } | { ok: false; why: NotImportable }
> {
  const refused = (why: NotImportable) => ({ ok: false as const, why });
  // Tests the path as given, before the disk is touched.
  if (!isAbsolute(file) || extname(file) !== ".fcpxml") return refused("not-fcpxml");
  const folder = isAbsolute(jobDir) ? await realPathOf(jobDir) : null;
  if (!folder) return refused("no-job-folder");
  // Links are resolved first, so a link inside the job's folder is judged by where it leads.
  const real = await realPathOf(file);
  if (!real) return refused("unreadable");

  const inside = relative(folder, real);
  // An empty result is the folder itself, and ".." or "../x" lies outside. A file named
  // "..x.fcpxml" stays allowed, because the separator is part of the test.
  if (!inside || inside === ".." || inside.startsWith(`..${sep}`) || isAbsolute(inside))
    return refused("outside-job-folder");
  // Asked again, since a link named .fcpxml can lead to a file of another kind.
  if (extname(real) !== ".fcpxml") return refused("not-fcpxml");
  if (real.split(sep).some((part) => /\.fcpbundle$/i.test(part))) return refused("inside-library");
  const found = await stat(real).catch(() => null);
  if (!found) return refused("unreadable");
  if (!found.isFile()) return refused("not-a-file");

  // Both sides are real paths, so two spellings of one file still match.
  if (!verdict?.ok || (await realPathOf(verdict.file)) !== real) return refused("not-validated");
  const bytes = await readFile(real).catch(() => null);
  if (!bytes) return refused("unreadable");
  // Hashes the bytes as they are now: even one added newline refuses the file.
  if (sha256(bytes) !== verdict.sha256) return refused("changed-since-validated");
  return { ok: true, file: real, sha256: verdict.sha256 };
}

function realPathOf(path: string): Promise<string | null> {
  return realpath(path).catch(() => null);
}

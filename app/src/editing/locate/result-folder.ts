/**
 * NAME     result-folder: where an edit's files go
 * PURPOSE  The folder from Settings wins; the recording's own folder is the fallback.
 */
import { existsSync } from "node:fs";
import { basename, dirname, extname, isAbsolute, join } from "node:path";
import { folderProblem, pathProblem, safeName } from "#main/jobs/job-files.ts";

export interface EditFolder {
  /**
   * Null when neither folder can be used.
   */
  dir: string | null;
  /**
   * False for a folder under the root that has yet to be created.
   */
  exists: boolean;
  /** The recording's own folder. */
  own: boolean;
}

export function resultFolderFor(
  file: string,
  { root, clip }: { root?: string | null; clip?: string | null },
): EditFolder {
  // A relative root, or one whose folder has a problem, is passed over without an error.
  const named = root && isAbsolute(root) ? rootFolder(file, root, clip) : null;
  if (named) return named;
  const dir = dirname(file);
  if (!isAbsolute(file) || folderProblem(dir) !== null) {
    return { dir: null, exists: false, own: false };
  }
  return { dir, exists: true, own: true };
}

function rootFolder(
  file: string,
  root: string,
  clip: string | null | undefined,
): EditFolder | null {
  // A clip name of only spaces counts as missing: "/a/C0001.mp4" then supplies "C0001".
  const dir = join(root, safeName(clip?.trim() || basename(file, extname(file)) || "recording"));
  if (pathProblem(dir) !== null) return null;
  const exists = existsSync(dir);
  // A folder that does not exist yet is judged by its closest existing ancestor.
  if (folderProblem(exists ? dir : nearestFolder(dir)) !== null) return null;
  return { dir, exists, own: false };
}

/**
 * `dirname` returns a file system root unchanged, which ends the climb.
 */
function nearestFolder(path: string): string {
  const above = dirname(path);
  return above === path || existsSync(above) ? above : nearestFolder(above);
}

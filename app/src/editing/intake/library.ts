/**
 * NAME     library: the Final Cut library that an edit is imported into, and the folder its files go to
 */
import { mkdirSync, realpathSync } from "node:fs";
import { basename, isAbsolute, normalize } from "node:path";
import { SCRATCH_LIBRARY } from "#main/editing/fcp/proof/check-projects.ts";
import { resultFolderFor } from "#main/editing/locate/index.ts";
import { folderProblem } from "#main/jobs/job-files.ts";
import { attempt } from "#main/shared/errors.ts";
import { isRecord, recordsIn } from "#main/shared/values.ts";

export const EVENT_NAME = "Ottervale";
/** Into the recording's library, with the media left where it is. */
export const IMPORT_OPTIONS = { copy_assets: 0, suppress_warnings: 1 } as const;

/** Returns the path without slashes at its end, or null. */
export function libraryPath(path: unknown): string | null {
  if (typeof path !== "string" || !isAbsolute(path)) return null;
  const plain = normalize(path).replace(/[/\\]+$/, "");
  return /\.fcpbundle$/i.test(plain) ? plain : null;
}

/** For a recording outside every library. Returns null unless one library is the clear choice. */
export function libraryForImport(inventory: unknown): string | null {
  const { ok, libraries } = isRecord(inventory) ? inventory : {};
  const listed = ok === true ? recordsIn(libraries) : [];
  const open = listed.flatMap(({ path, events }) => {
    const library = libraryPath(path);
    if (!library || basename(library) === SCRATCH_LIBRARY) return [];
    const isOurs =
      Array.isArray(events) &&
      events.some((event) => isRecord(event) && event["name"] === EVENT_NAME);
    return [{ library, isOurs }];
  });
  const [only, ...others] = open.length > 1 ? open.filter(({ isOurs }) => isOurs) : open;
  return only && others.length === 0 ? only.library : null;
}

export interface LaneFolder {
  dir: string | null;
  /** The recording's own folder. */
  own: boolean;
}

const NO_FOLDER: LaneFolder = { dir: null, own: false };

/** Makes the folder when it is missing. */
export function laneResultFolder(
  file: string,
  options: { root?: string | null; clip?: string | null },
): LaneFolder {
  const { dir, exists, own } = resultFolderFor(file, options);
  if (!dir || !isAbsolute(dir)) return NO_FOLDER;
  if (!exists) attempt(() => mkdirSync(dir, { recursive: true, mode: 0o755 }));
  if (folderProblem(dir) !== null) return NO_FOLDER;
  // The files that a job writes are named by the folder's real path.
  return { dir: attempt(() => realpathSync(dir)) ?? dir, own };
}

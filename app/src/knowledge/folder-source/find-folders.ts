/**
 * NAME     find-folders: finds the folder that the user means by a name
 * PURPOSE  Looks in the few places where people keep their folders, and never downloads one from the cloud.
 * SCOPE    findFolders, for the folder step of a turn
 */
import { stat } from "node:fs/promises";
import { basename } from "node:path";
import { helperDeadline } from "#main/platform/io.ts";
import { isDeniedDir } from "#main/services/security/allowed-roots.ts";
import { errorCode } from "#main/shared/errors.ts";
import { CLOSED_PACKAGE_RE, SKIP_DIRS } from "../folder-read/limits.ts";
import { listFolders } from "../ingest/cloud-only/index.ts";
import { nameScore } from "./folder-name.ts";
import { type PlaceKey, placesFor, type PlacesOptions } from "./places.ts";

export interface FoundFolder {
  readonly name: string;
  readonly where: PlaceKey;
  readonly path: string;
  readonly mtimeMs?: number;
}

const LEVELS = 4;
const SEARCH_MS = 4_000;
/** In one place. */
const FOLDERS_MAX = 4_000;

/**
 * The folders whose names answer best, the ones nearest to their place first. Rejects if none is found and one of the
 * places could not be searched.
 */
export async function findFolders(said: string, options: PlacesOptions): Promise<FoundFolder[]> {
  const deadline = Date.now() + helperDeadline(SEARCH_MS);
  const found = new Map<string, { folder: FoundFolder; level: number; score: number }>();
  const consider = (path: string, where: PlaceKey, level: number, score: number): void => {
    if (score > 0 && !found.has(path)) {
      found.set(path, { folder: { name: basename(path), where, path }, level, score });
    }
  };
  const isSeveralWords = /\S\s+\S/.test(said.trim());
  const scoreOf = (name: string): number => {
    const score = nameScore(said, name);
    return score === 1 && !isSeveralWords ? 0 : score; // "art" is not the folder "Cartoons"
  };

  let isWhole = true;
  for (const [where, place] of placesFor(options)) {
    const failure = await stat(place).then(() => null, errorCode);
    if (failure !== null) {
      if (failure !== "ENOENT") isWhole = false; // such as a network drive that is away
      continue; // many people have no such folder
    }
    consider(place, where, 0, Math.max(scoreOf(where), scoreOf(basename(place))));
    let level = [place];
    for (let depth = 1; depth <= LEVELS && level.length > 0; depth += 1) {
      const listing = await listFolders(level, { deadline, max: FOLDERS_MAX });
      const { here, away, refused, failed, timedOut } = listing;
      if (refused.includes(place) || failed || timedOut) isWhole = false;
      for (const path of [...here, ...away].filter(isOwnFolder)) {
        consider(path, where, depth, scoreOf(basename(path)));
      }
      level = here.filter(isOwnFolder);
    }
  }

  if (found.size === 0 && !isWhole) throw new Error("a place could not be searched");
  const best = Math.max(...[...found.values()].map(({ score }) => score));
  const fitting = [...found.values()]
    .filter(({ score }) => score === best)
    .sort((a, b) => a.level - b.level);
  return Promise.all(fitting.map(({ folder }) => withTime(folder)));
}

/** Leaves out what the reader would not enter either. */
function isOwnFolder(path: string): boolean {
  const name = basename(path);
  const isSkipped = SKIP_DIRS.has(name) || isDeniedDir(name) || CLOSED_PACKAGE_RE.test(name);
  return !name.startsWith(".") && !isSkipped;
}

async function withTime(folder: FoundFolder): Promise<FoundFolder> {
  const status = await stat(folder.path).catch(() => null);
  return status ? { ...folder, mtimeMs: status.mtimeMs } : folder;
}

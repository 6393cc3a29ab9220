/**
 * NAME     cloud-only: tells which files and folders are only in the cloud
 * PURPOSE  Reading such a file, or listing such a folder, would download it.
 * SCOPE    Exports notLocal for files, awayFolders before a walk, and listFolders for a search level by level.
 * NOTES    Any doubt counts as "in the cloud". Nothing here throws or rejects.
 */
import { platform } from "#main/platform/index.ts";
import { helperDeadline } from "#main/platform/io.ts";
import type { StatedFile } from "#main/platform/types.ts";
import { attempt } from "#main/shared/errors.ts";
import { flagged, isPlainPath, refusedIn, runFind, runFindSync } from "./find-run.ts";
import { type FolderListing, listPlainly } from "./plain-listing.ts";

export interface AwayFoldersOptions {
  /** Folder names that are never entered. */
  skip?: readonly string[];
  /** The same, in any case. */
  skipAnyCase?: readonly string[];
  /** Never enters a folder whose name ends in a full stop and one of these, in any case. */
  skipEndings?: readonly string[];
  depth?: number;
  timeoutMs?: number;
}

const DEFAULT_DEPTH = 21;
const AWAY_MS = 10_000;
/** The system limits the length of a command. */
const ARG_BYTES = 96 * 1024;
const WILDCARD = /[/*?[\]\\]/;

export async function notLocal(entries: readonly StatedFile[]): Promise<ReadonlySet<string>> {
  try {
    const result = await platform().apps.awayFiles(entries);
    if (result.ok) return new Set(result.away);
    return result.reason === "unsupported" ? new Set() : allAway(entries);
  } catch {
    return allAway(entries);
  }
}

export function notLocalSync(entries: readonly StatedFile[]): ReadonlySet<string> {
  const away = attempt(() => platform().apps.awayFilesSync(entries));
  return away === undefined ? allAway(entries) : new Set(away);
}

function allAway(entries: readonly StatedFile[]): ReadonlySet<string> {
  return new Set(entries.map(({ full }) => full));
}

/** Returns null if it cannot be told; the folder must then not be walked. */
export async function awayFolders(
  root: string,
  options: AwayFoldersOptions = {},
): Promise<ReadonlySet<string> | null> {
  if (!isPlainPath(root)) return null;
  const find = platform().apps.toolPath("find");
  if (!find) return new Set();
  const away = new Set<string>();
  const run = await runFind(find, awayArgs(root, options), {
    deadline: Date.now() + timeoutOf(options),
    onPath: (path) => !away.add(path),
  });
  return run.ended === "closed" && isUsable(run) ? away : null;
}

export function awayFoldersSync(
  root: string,
  options: AwayFoldersOptions = {},
): ReadonlySet<string> | null {
  if (!isPlainPath(root)) return null;
  const find = platform().apps.toolPath("find");
  if (!find) return new Set();
  const run = runFindSync(find, awayArgs(root, options), timeoutOf(options));
  return run && isUsable(run) ? new Set(run.paths) : null;
}

function timeoutOf({ timeoutMs = 0 }: AwayFoldersOptions): number {
  return helperDeadline(timeoutMs > 0 ? timeoutMs : AWAY_MS);
}

/** `find` ends with status 1 if it may not list some folder, but still lists the others. */
function isUsable({ status, errors }: { status: number; errors: string }): boolean {
  return status === 0 || (status === 1 && refusedIn(errors).length > 0);
}

function awayArgs(root: string, options: AwayFoldersOptions): string[] {
  const { skip = [], skipAnyCase = [], skipEndings = [], depth = DEFAULT_DEPTH } = options;
  const names = [
    ["-name", ".?*"],
    ...skip.filter(isLiteral).map((name) => ["-name", name]),
    ...skipAnyCase.filter(isLiteral).map((name) => ["-iname", name]),
    ...skipEndings.filter(isLiteral).map((ending) => ["-iname", `?*.${ending}`]),
  ];
  const skipped = names.flatMap((name, i) => (i > 0 ? ["-o", ...name] : name));
  const levels = String(depth >= 0 ? Math.floor(depth) : DEFAULT_DEPTH);
  const open = "-type d ( ( -depth +0 (".split(" ");
  const between = ") -prune ) -o (".split(" ");
  return ["-x", root, "-maxdepth", levels].concat(open, skipped, between, flagged, [
    "-print0",
    ")",
    ")",
  ]);
}

function isLiteral(name: string): boolean {
  return name !== "" && !WILDCARD.test(name);
}

export async function listFolders(
  folders: readonly string[],
  options: {
    /** Epoch milliseconds. */
    deadline?: number;
    max?: number;
    /** Only tells which of the given folders are in the cloud. */
    self?: boolean;
  } = {},
): Promise<FolderListing> {
  const { deadline = Date.now() + helperDeadline(AWAY_MS), self = false } = options;
  const max = options.max && options.max > 0 ? options.max : Infinity;
  const given = new Set(folders.filter(isPlainPath));
  const here: string[] = [];
  const away: string[] = [];
  const refused: string[] = [];
  let seen = 0;
  const find = platform().apps.toolPath("find");
  if (!find) return self ? toListing() : listPlainly([...given], { deadline, max });

  for (const run of argRuns([...given])) {
    // A folder that is only in the cloud is printed twice, so each path waits for the next.
    let held = "";
    const release = (): void => {
      if (held && !given.has(held)) {
        here.push(held);
        seen += 1;
      }
      held = "";
    };
    const { ended, status, errors } = await runFind(find, listArgs(run, self), {
      deadline,
      onPath(path) {
        if (path === held) {
          away.push(path);
          if (!given.has(path)) seen += 1;
          held = "";
        } else {
          release();
          held = path;
        }
        return seen > max;
      },
    });
    if (ended === "closed") release();
    refused.push(...refusedIn(errors));
    if (ended === "stopped" || seen > max) return toListing({ cut: true });
    if (ended === "timed-out") return toListing({ timedOut: true });
    if (ended === "failed" || !isUsable({ status, errors })) return toListing({ failed: true });
  }
  return toListing();

  function toListing(how: Pick<FolderListing, "cut" | "timedOut" | "failed"> = {}): FolderListing {
    const kept = how.cut ? here.slice(0, Math.max(0, max - away.length)) : here;
    return { here: kept, away, refused, ...how };
  }
}

function listArgs(folders: readonly string[], self: boolean): string[] {
  const print = "-print0 -print0 ) -o -print0 )".split(" ");
  const select = ["-maxdepth", self ? "0" : "1", "-type", "d", "(", "("];
  return ["-x"].concat(folders, select, flagged, print);
}

function argRuns(folders: readonly string[]): string[][] {
  const runs: string[][] = [];
  let left = 0;
  for (const folder of folders) {
    const size = Buffer.byteLength(folder) + 1;
    if (size > left) {
      runs.push([]);
      left = ARG_BYTES;
    }
    left -= size;
    runs.at(-1)?.push(folder);
  }
  return runs;
}

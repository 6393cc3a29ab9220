/**
 * NAME     pick-source: tells what the user picked for a story
 * PURPOSE  Clips from a camera's card are copied before the card is gone. Those of a library stay where they are.
 * SCOPE    Only lists folders and reads what kind of file each path is
 */
import type { Dirent } from "node:fs";
import { readdir, stat } from "node:fs/promises";
import { basename, dirname, join, normalize, resolve } from "node:path";
import { onCameraCard } from "#main/jobs/job-files.ts";
import { pathNames } from "#main/shared/paths.ts";
import type { StorySource } from "./services.ts";

export const MAX_PATHS = 64;
const LIBRARY = /\.fcpbundle$/i;
const VIDEO = /\.(?:mov|mp4|m4v|mts|m2ts|insv|360|lrv)$/i;

/** `volumesRoot` is where the system mounts its volumes. */
export async function sourceOf(
  picked: readonly string[],
  { volumesRoot = "/Volumes" }: { volumesRoot?: string } = {},
): Promise<StorySource> {
  const paths = picked.slice(0, MAX_PATHS);
  const library = paths.map(libraryOf).find((found) => found !== null) ?? null;
  const kind = library ? "fcp-event" : await kindOf(paths, volumesRoot);
  const [first = ""] = paths;
  const isLibrary = library !== null && normalize(`${first}/`) === normalize(`${library}/`);
  return {
    kind,
    paths,
    videos: kind === "files" ? paths.filter((path) => VIDEO.test(path)).length : null,
    label: isLibrary ? basename(library).replace(LIBRARY, "") : basename(first),
    library,
  };
}

/** The library that a path lies in, or is. */
function libraryOf(path: string): string | null {
  const names = pathNames(normalize(path));
  const at = names.findIndex((name) => LIBRARY.test(name));
  return at < 0 ? null : names.slice(at + 1).reduce((inside) => dirname(inside), resolve(path));
}

async function kindOf(
  paths: readonly string[],
  volumesRoot: string,
): Promise<Exclude<StorySource["kind"], "fcp-event">> {
  const onCard = await Promise.all(
    paths.map(async (path) => onCameraCard(path) || isCardRoot(path, volumesRoot)),
  );
  if (onCard.includes(true)) return "card";
  const areFolders = await Promise.all(paths.map(isFolder));
  return areFolders.includes(true) ? "folder" : "files";
}

/** An external drive without a camera's folders is only a folder. */
async function isCardRoot(path: string, volumesRoot: string): Promise<boolean> {
  if (dirname(resolve(path)) !== resolve(volumesRoot)) return false;
  const entries: Dirent[] = await readdir(path, { withFileTypes: true }).catch(() => []);
  return entries.some((entry) => entry.isDirectory() && onCameraCard(join(path, entry.name)));
}

/** The header pass says what is wrong with a path that can't be read. */
async function isFolder(path: string): Promise<boolean> {
  return stat(path).then(
    (status) => status.isDirectory(),
    () => false,
  );
}

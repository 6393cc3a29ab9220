/**
 * NAME     volumes: tells which files lie on a memory card or an external drive
 * PURPOSE  Such clips may be gone when the film is made, or while they are read.
 */
import { realpath, stat } from "node:fs/promises";
import { join, parse, relative } from "node:path";
import { pathNames } from "#main/shared/paths.ts";

/** Where macOS mounts its disks. */
export const VOLUMES = "/Volumes";

/** Returns the path of the removable volume that holds a file, or null. `root` is where volumes are mounted. */
export function removableVolumes(root: string): (file: string) => Promise<string | null> {
  const known = new Map<string, Promise<boolean>>();
  return async (file) => {
    const [name, ...below] = pathNames(relative(root, file));
    if (!name || name === ".." || below.length === 0) return null;
    const volume = join(root, name);
    const isRemovable = known.get(volume) ?? isNotStartDisk(volume);
    known.set(volume, isRemovable);
    return (await isRemovable) ? volume : null;
  };
}

/** The start-up disk has an entry of its own among the volumes: a link to "/". */
async function isNotStartDisk(volume: string): Promise<boolean> {
  return realpath(volume).then(
    (real) => real !== "/",
    () => true,
  );
}

/**
 * True when the disk that held a file is not connected: its other clips are not there either. A folder that was only
 * deleted or moved is not meant, since nothing brings it back.
 */
export async function isDiskGone(file: string, volumesRoot = VOLUMES): Promise<boolean> {
  const { root } = parse(file);
  const [name = ".."] = pathNames(relative(volumesRoot, file));
  const disk = root === "/" && name !== ".." ? join(volumesRoot, name) : root;
  return stat(disk).then(
    () => false,
    () => true,
  );
}

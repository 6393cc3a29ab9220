/**
 * NAME     volumes: tells which files lie on a memory card or an external drive
 * PURPOSE  Such clips may be gone when the film is made, or while they are read.
 */
import { realpath, stat } from "node:fs/promises";
import { dirname, join, relative } from "node:path";
import { pathNames } from "#main/shared/paths.ts";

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

/** True when a clip's whole folder can't be reached: the clips after it are no longer there either. */
export async function isDiskGone(file: string): Promise<boolean> {
  return stat(dirname(file)).then(
    () => false,
    () => true,
  );
}

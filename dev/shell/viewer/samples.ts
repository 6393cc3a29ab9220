/**
 * NAME     samples: the sample files that a file panel offers in the viewer
 * PURPOSE  A new user has no recording on the simulated desktop, and knows no path of this computer.
 * SCOPE    samplesFor
 */
import { type Dirent, readdirSync } from "node:fs";
import { extname, join } from "node:path";

export interface Sample {
  name: string;
  path: string;
}

/** The files in `folder` and in its subfolders that the panel takes, and the subfolders if it takes folders. */
export function samplesFor(
  { filters = [], properties = [] }: Partial<Electron.OpenDialogOptions>,
  folder: string | undefined,
): Sample[] {
  if (!folder) return [];
  const extensions = new Set(filters.flatMap((filter) => filter.extensions));
  const takesFolders = properties.includes("openDirectory");
  const isTaken = (entry: Dirent) =>
    entry.isDirectory() ? takesFolders : extensions.has(extname(entry.name).slice(1));
  const inFolder = (at: string, prefix: string): Sample[] =>
    readdirSync(at, { withFileTypes: true })
      .toSorted(
        (a, b) => Number(a.isDirectory()) - Number(b.isDirectory()) || a.name.localeCompare(b.name),
      )
      .flatMap((entry) => {
        const path = join(at, entry.name);
        const own = isTaken(entry) ? [{ name: prefix + entry.name, path }] : [];
        const isTop = prefix === "" && entry.isDirectory();
        return isTop && !takesFolders ? [...own, ...inFolder(path, `${entry.name}/`)] : own;
      });
  return inFolder(folder, "");
}

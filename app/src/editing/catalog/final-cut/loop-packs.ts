/**
 * NAME     loop-packs: counts the Apple Loops on this computer by pack
 */
import { join, relative, sep } from "node:path";
import { plain } from "../record/plain-text.ts";
import type { CatalogLoops, LoopPack } from "../record/types.ts";
import { walk } from "../walk.ts";

/**
 * Searched on any computer, while the user's own folder joins only when a home folder is known.
 */
const LOOP_ROOTS = ["/Library/Audio/Apple Loops"];
const USER_LOOP_ROOT = "Library/Audio/Apple Loops";
const LOOP_EXT = /\.(?:caf|aiff?)$/i;

interface LoopSources {
  home: string | null;
  loopRoots?: readonly string[];
}

/**
 * Given loopRoots replace the defaults completely, even when the list is empty.
 */
export function loopRootsOf({ home, loopRoots }: LoopSources): readonly string[] {
  return loopRoots ?? [...LOOP_ROOTS, ...(home ? [join(home, USER_LOOP_ROOT)] : [])];
}

export async function readLoops(sources: LoopSources): Promise<CatalogLoops> {
  const roots = loopRootsOf(sources);
  const packs = new Map<string, LoopPack & { byCategory: Map<string, number> }>();
  let files = 0;
  let truncated = false;
  for (const root of roots) {
    const found = await walk(root, { match: LOOP_EXT, maxDepth: 6, max: 40_000 });
    truncated ||= found.truncated;
    files += found.entries.length;
    for (const { path } of found.entries) {
      // The file name is cut off, so "Apple/Jam Pack/Drums/a.caf" leaves Apple, Jam Pack and
      // Drums.
      const folders = relative(root, path).split(sep).slice(0, -1);
      // A single folder is a pack without a vendor. A file right in the root leaves no folders, so
      // the name is undefined and becomes "(loose)".
      const [vendor, name = "(loose)"] = folders.length > 1 ? folders : [null, folders[0]];
      // The raw names and the root make the key, so a pack found under two roots stays two packs,
      // and a null vendor stays apart from a folder called "null".
      const key = JSON.stringify([root, vendor, name]);
      const pack = packs.get(key) ?? {
        vendor: plain(vendor, 60) || null,
        name: plain(name, 120),
        root,
        files: 0,
        categories: [],
        byCategory: new Map(),
      };
      packs.set(key, pack);
      pack.files += 1;
      const category = folders[2];
      if (category) pack.byCategory.set(category, (pack.byCategory.get(category) ?? 0) + 1);
    }
  }
  // The counting map is taken out of the result and becomes the sorted categories list.
  return {
    roots: [...roots],
    files,
    truncated,
    packs: [...packs.values()].map(({ byCategory, ...pack }) => ({
      ...pack,
      categories: [...byCategory]
        .toSorted(([a], [b]) => (a < b ? -1 : 1))
        .map(([name, count]) => ({ name: plain(name, 80), files: count })),
    })),
  };
}

/**
 * NAME     presets: the names of the user's effects presets, export presets and share destinations
 */
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { plain } from "../record/plain-text.ts";
import { PROAPPS } from "./luts.ts";

const MAX_NAMES = 1000;
const EFFECTS = "Effects Presets";
const EXPORT = "Export Presets";
const SHARE = "Share Destinations";
export const PRESET_FOLDERS: readonly string[] = [EFFECTS, EXPORT, SHARE];

export async function readPresets({
  home,
}: {
  home: string | null;
}): Promise<{ effects: string[]; export: string[]; share: string[] }> {
  // With no home, or with a folder that can't be read, the list is empty.
  const names = async (folder: string, ending: RegExp) => {
    const entries = home
      ? await readdir(join(home, PROAPPS, folder), { withFileTypes: true }).catch(() => [])
      : [];
    // Hidden files and folders are left out. The ending is cut when it holds no space: "Warm
    // skin.effectsPreset" gives "Warm skin", while "Mix 2. final" stays whole.
    return entries
      .filter(({ name }) => !name.startsWith(".") && ending.test(name))
      .filter((entry) => entry.isFile())
      .map(({ name }) => plain(name.replace(/\.[^.\s]+$/, ""), 160))
      .toSorted()
      .slice(0, MAX_NAMES);
  };
  // Export presets are taken with any ending, the other two kinds only with their own.
  return {
    effects: await names(EFFECTS, /\.effectsPreset$/i),
    export: await names(EXPORT, /./),
    share: await names(SHARE, /\.fcpxdest$/i),
  };
}

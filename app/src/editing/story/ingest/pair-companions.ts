/**
 * NAME     pair-companions: finds the clip that a proxy or a thumbnail belongs to
 * SCOPE    By name alone. Whether a proxy really shows its clip is decided by its length.
 */
import { join } from "node:path";
import { stemOf } from "../../media/probe-clip/take.ts";
import type { ListedFile } from "./list-sources.ts";

export interface MasterStems {
  stems: string[];
  /** The way from the companion's folder to the clip's. */
  steps: string[];
}

const CHAPTERED_PROXY = /^GL(\d{2})(\d{4})$/i;
const SUB_PROXY = /^(.+?)S\d{2}$/i;

/** `parents` are the names of the folders above the file, the nearest last. */
export function proxyMasterStems(name: string, parents: readonly string[]): MasterStems {
  const stem = stemOf(name);
  const [chaptered, chapter, number] = CHAPTERED_PROXY.exec(stem) ?? [];
  if (chaptered) return { stems: ["GX", "GH"].map((kind) => kind + chapter + number), steps: [] };
  if (!/(?:^|\/)M4ROOT\/SUB$/i.test(parents.join("/"))) return { stems: [stem], steps: [] };
  const [, own] = SUB_PROXY.exec(stem) ?? [];
  return { stems: own ? [own] : [], steps: ["..", "CLIP"] };
}

/** Returns a lookup of the clip that stands where a companion's name says. */
export function masterFinder(
  masters: readonly ListedFile[],
): (dir: string, wanted: MasterStems) => ListedFile | null {
  const key = (dir: string, stem: string) => `${dir}\n${stem}`.toLowerCase();
  const byStem = new Map(masters.map((one) => [key(one.dir, stemOf(one.name)), one]));
  return (dir, { stems, steps }) => {
    const folder = join(dir, ...steps);
    return stems.map((stem) => byStem.get(key(folder, stem))).find(Boolean) ?? null;
  };
}

/**
 * NAME     luts: the LUTs that an edit left in its folder, as the one that Resolve is given
 * PURPOSE  Resolve sets one LUT at a time, so a grade and a film look become one table.
 */
import { copyFile, mkdir } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { cubeText, parseCubeLattice, sampleCube } from "#main/editing/analysis/colour/cube.ts";
import { LUT_DIR, SUPPORT } from "#main/editing/catalog/resolve/places.ts";
import { isPlainPath } from "#main/editing/operator-flows/job-file.ts";
import { isNumber } from "#main/shared/values.ts";

const LOOK_LUT_RE = /^ottervale-look-(?:[a-z\d-]{1,40}-)?[\da-f]{12}\.cube$/;
const GRADE_LUT_RE = /^ottervale-(?:grade|reference)-[\da-f]{12}\.cube$/;
/** In Resolve's own LUT folder. Nothing else there is touched. */
const OWN_LUTS = "Ottervale";
const NOTE = "# The colour grade, then the film look, as one table. Input and Output Rec. 709.";

export interface EditLuts {
  grade?: string;
  look?: string;
}

/** `files`: what the job wrote. `entries`: the folder's `.cube` files. `since`: when the edit was approved. */
export function finishLuts({
  files,
  entries,
  dir,
  since,
}: {
  files: readonly string[];
  entries: readonly { name: string; mtimeMs: number }[];
  dir: string;
  since?: number | null;
}): EditLuts {
  const look = files.find((file) => dirname(file) === dir && LOOK_LUT_RE.test(basename(file)));
  const grades = entries
    .filter(({ name }) => GRADE_LUT_RE.test(name))
    .toSorted((a, b) => b.mtimeMs - a.mtimeMs);
  const fresh = isNumber(since) ? grades.find(({ mtimeMs }) => mtimeMs >= since) : undefined;
  const grade = fresh ?? (grades.length === 1 ? grades[0] : undefined);
  return {
    ...(grade && isPlainPath(dir) && { grade: join(dir, grade.name) }),
    ...(look !== undefined && { look }),
  };
}

export const isInFolder = (file: unknown, dir: string): file is string =>
  isPlainPath(file) && dirname(file) === dir;

/** The second table, read at the colours that the first one gives. Throws for a text that is no 3D table. */
export function composeLuts(first: string, then: string): string {
  const [grade, look] = [parseCubeLattice(first), parseCubeLattice(then)];
  const data = new Float32Array(grade.data.length);
  for (let at = 0; at < data.length; at += 3) {
    const [r = 0, g = 0, b = 0] = grade.data.subarray(at, at + 3);
    data.set(sampleCube(look, r, g, b), at);
  }
  return cubeText({ size: grade.size, data }, "Ottervale grade and look", NOTE);
}

/** Resolve only sets a LUT that it finds in its own folders. Returns the copy's path, or null. */
export async function installLut(file: string, root: string): Promise<string | null> {
  const copy = join(root, SUPPORT, LUT_DIR, OWN_LUTS, basename(file));
  try {
    await mkdir(dirname(copy), { recursive: true });
    await copyFile(file, copy);
    return copy;
  } catch {
    return null;
  }
}

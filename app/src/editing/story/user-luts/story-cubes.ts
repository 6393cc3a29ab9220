/**
 * NAME     story-cubes: writes the LUTs that a film's colour plan made
 * SCOPE    Only the app's own cubes, into the folder "luts" of the film. A user's LUT is never copied.
 */
import { randomBytes } from "node:crypto";
import { mkdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { errorCode } from "#main/shared/errors.ts";
import { parseCubeLattice } from "../../analysis/colour/cube.ts";
import { plain } from "../../catalog/record/plain-text.ts";
import { isFullPath } from "../given-path.ts";

export interface StoryCube {
  name: string;
  text: string;
  /** Where the plan expects it. */
  path?: string;
}

/** Points on each side of every cube. */
export const STORY_LUT_SIZE = 33;
const NAME = /^[A-Za-z0-9][A-Za-z0-9._-]{0,120}\.cube$/;
const MAX_SHOWN = 60;

/** Returns the paths in the order given. Cubes that stand before one that fails are kept. */
export async function writeStoryLuts(
  storyDir: string,
  files: readonly StoryCube[],
): Promise<string[]> {
  if (!isFullPath(storyDir)) throw new TypeError("the story folder must be an absolute path");
  const folder = join(storyDir, "luts");
  const paths: string[] = [];
  for (const { name, text, path } of files) {
    if (!NAME.test(name) || name.includes(".."))
      throw new RangeError(`"${plain(name, MAX_SHOWN)}" is not a LUT file name`);
    const target = join(folder, name);
    if (path !== undefined && path !== target)
      throw new RangeError(`${name} would be written outside the story's luts folder`);
    if (parseCubeLattice(text).size !== STORY_LUT_SIZE)
      throw new RangeError(`${name} is not a ${STORY_LUT_SIZE}-point cube`);
    await mkdir(folder, { recursive: true });
    await place(target, text);
    paths.push(target);
  }
  return paths;
}

/** A crash or a full disk never leaves half a cube under the name. */
async function place(target: string, text: string): Promise<void> {
  const there = await textOf(target);
  if (there === text) return;
  if (there !== null) throw new Error(`another LUT has the name ${basename(target)} already`);
  const temporary = `${target}.${randomBytes(6).toString("hex")}.tmp`;
  try {
    await writeFile(temporary, text, { flag: "wx", mode: 0o644 });
    await rename(temporary, target);
  } finally {
    await rm(temporary, { force: true });
  }
}

async function textOf(file: string): Promise<string | null> {
  try {
    return await readFile(file, "utf8");
  } catch (error) {
    if (errorCode(error) === "ENOENT") return null;
    throw error;
  }
}

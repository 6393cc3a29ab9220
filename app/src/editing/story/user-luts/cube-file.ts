/**
 * NAME     cube-file: reads a `.cube` file of the user's
 * PURPOSE  A LUT is identified by its content. Compare its hash before use.
 * SCOPE    hashLut only hashes the file, in pieces. readCube also reads its table, which can take half a second.
 */
import { readFile, stat } from "node:fs/promises";
import { errorMessage } from "#main/shared/errors.ts";
import { sha256 } from "#main/shared/values.ts";
import { type CubeLattice, parseCubeLattice } from "../../analysis/colour/cube.ts";
import { fileSha } from "../given-path.ts";

export interface CubeFile {
  sha256: string;
  bytes: number;
  /** Points on each side of the cube. */
  size: number;
}

/** The largest file that is a colour LUT. */
export const MAX_LUT_BYTES = 64 * 1024 * 1024;

export async function hashLut(path: string): Promise<string> {
  await requireLut(path);
  return fileSha(path);
}

/** Throws a RangeError for a file that is no 3D cube. */
export async function readCube(path: string): Promise<CubeFile> {
  await requireLut(path);
  const bytes = await readFile(path);
  try {
    const { size } = parseCubeLattice(bytes.toString("utf8"));
    return { sha256: sha256(bytes), bytes: bytes.length, size };
  } catch (error) {
    throw new RangeError(`not a 3D .cube: ${errorMessage(error)}`, { cause: error });
  }
}

/** The table of a registered LUT. Throws when the file is not the one that was registered. */
export async function readLutLattice({
  path,
  sha256: registered,
}: {
  path: string;
  sha256: string;
}): Promise<CubeLattice> {
  await requireLut(path);
  const bytes = await readFile(path);
  if (sha256(bytes) !== registered) throw new RangeError("the LUT changed since it was registered");
  return parseCubeLattice(bytes.toString("utf8"));
}

async function requireLut(path: string): Promise<void> {
  const status = await stat(path);
  if (!status.isFile()) throw new RangeError("not a file");
  if (status.size > MAX_LUT_BYTES) throw new RangeError("a LUT that large is not a colour LUT");
}

/**
 * NAME     given-path: checks a path that came from a setting, a file or the user's words
 * SCOPE    isFullPath, and fileSha, which reads a file in pieces so that nothing else has to wait
 */
import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { isAbsolutePath, pathNames } from "#main/shared/paths.ts";

const MAX_PATH = 4096;
const CONTROLS = /[\u0000-\u001f\u007f]/; // eslint-disable-line no-control-regex
const PIECE_BYTES = 1024 * 1024;

/** True for an absolute path without control characters and without a step up. */
export function isFullPath(path: unknown): path is string {
  return (
    typeof path === "string" &&
    path.length >= 2 &&
    path.length <= MAX_PATH &&
    isAbsolutePath(path) &&
    !CONTROLS.test(path) &&
    !pathNames(path).includes("..")
  );
}

/** Returns the SHA-256 of the whole file. */
export async function fileSha(file: string): Promise<string> {
  const hash = createHash("sha256");
  const pieces: AsyncIterable<Buffer> = createReadStream(file, { highWaterMark: PIECE_BYTES });
  for await (const piece of pieces) hash.update(piece);
  return hash.digest("hex");
}

/**
 * NAME     result-files: sends result files to the computer in pieces
 */
import { gzipSync } from "node:zlib";
import type { Need, ResultRole } from "#main/shared/video-wire.ts";

/** Before base64. */
const PIECE_BYTES = 48 * 1024;

export interface ResultFile {
  name: string;
  role: ResultRole;
  text: string;
}

/** Returns null once all files have arrived. */
export function nextPiece(
  id: string,
  files: readonly ResultFile[],
  { i, at }: { i: number; at: number },
): Need | null {
  const file = files[i];
  if (!file) return null;
  const whole = gzipSync(file.text);
  const gz = whole.subarray(at, at + PIECE_BYTES).toString("base64");
  const { name, role } = file;
  return {
    kind: "write",
    id,
    of: files.length,
    pieces: [{ i, name, role, at, size: whole.length, gz }],
  };
}

/**
 * NAME     fingerprint: finds exact copies of a clip without reading it whole
 */
import { createHash } from "node:crypto";
import { open } from "node:fs/promises";

const WINDOW_BYTES = 1024 * 1024;

/** Hashes the size, and a window at the start, in the middle and at the end. */
export async function fingerprint(file: string, size: number): Promise<string> {
  const length = Math.min(WINDOW_BYTES, size);
  const middle = Math.floor(size / 2) - Math.floor(length / 2);
  const hash = createHash("sha256").update(`${size}:`);
  const handle = await open(file, "r");
  try {
    for (const at of [0, middle, size - length]) {
      const window = Buffer.alloc(length);
      const { bytesRead } = await handle.read(window, 0, length, Math.max(0, at));
      hash.update(window.subarray(0, bytesRead));
    }
  } finally {
    await handle.close();
  }
  return hash.digest("hex");
}

/**
 * NAME     scrub-buffer: overwrites bytes that are no longer needed
 * PURPOSE  keys and recorded sound do not linger in memory
 * SCOPE    scrubBuffer; a text made from the bytes cannot be scrubbed, so scrub before making one
 */
import { randomFillSync } from "node:crypto";

export function scrubBuffer(bytes: unknown): void {
  if (!(bytes instanceof Uint8Array) || bytes.length === 0) return;
  try {
    randomFillSync(bytes);
    bytes.fill(0);
  } catch {
    // a detached buffer has nothing left to scrub
  }
}

/**
 * NAME     scrub-buffer: zeroes a buffer that is no longer needed
 * PURPOSE  Keys and recorded audio should not linger in memory.
 * SCOPE    scrubBuffer. Strings made from the bytes cannot be scrubbed.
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

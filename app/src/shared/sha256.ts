/**
 * NAME     sha256: the fingerprint of a text or of a file's bytes
 * PURPOSE  pins, tags and baselines are written down in one form: 64 hexadecimal characters in lower case
 * SCOPE    sha256
 */
import { createHash } from "node:crypto";

export function sha256(data: string | Uint8Array): string {
  return createHash("sha256").update(data).digest("hex");
}

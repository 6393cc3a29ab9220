/**
 * NAME     sealed-state: a video job's memory, which only travels in the app's hands
 * PURPOSE  The app can neither read nor change it, and it opens for one account only.
 */
import { createCipheriv, createDecipheriv, createHash, randomBytes } from "node:crypto";
import { gunzipSync, gzipSync } from "node:zlib";
import { Refused } from "../refusals.ts";

const keyOf = (account: string) => createHash("sha256").update(`video job of ${account}`).digest();

export function seal(account: string, memory: unknown): string {
  const nonce = randomBytes(12);
  const cipher = createCipheriv("aes-256-gcm", keyOf(account), nonce);
  const text = gzipSync(JSON.stringify(memory));
  const body = Buffer.concat([cipher.update(text), cipher.final()]);
  return Buffer.concat([nonce, cipher.getAuthTag(), body]).toString("base64url");
}

export function unseal(account: string, state: string): unknown {
  try {
    const bytes = Buffer.from(state, "base64url");
    const decipher = createDecipheriv("aes-256-gcm", keyOf(account), bytes.subarray(0, 12));
    decipher.setAuthTag(bytes.subarray(12, 28));
    const text = Buffer.concat([decipher.update(bytes.subarray(28)), decipher.final()]);
    return JSON.parse(gunzipSync(text).toString());
  } catch {
    throw new Refused("video_state_invalid");
  }
}

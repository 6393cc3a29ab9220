/**
 * NAME     aes-gcm: authenticated encryption
 * PURPOSE  Settings files and the vault both use AES-256-GCM with a fresh nonce per write.
 * SCOPE    encrypt, decrypt, isWellFormed.
 */
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";

const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** Each in standard base64. */
export interface Sealed {
  nonce: string;
  sealed: string;
  tag: string;
}

export function encrypt(plain: Buffer, key: Buffer): Sealed {
  const nonce = randomBytes(NONCE_BYTES);
  const cipher = createCipheriv("aes-256-gcm", key, nonce);
  const sealed = Buffer.concat([cipher.update(plain), cipher.final()]);
  return {
    nonce: nonce.toString("base64"),
    sealed: sealed.toString("base64"),
    tag: cipher.getAuthTag().toString("base64"),
  };
}

/** Returns null for a wrong key or modified bytes. */
export function decrypt(box: Sealed, key: Buffer): Buffer | null {
  if (!isWellFormed(box)) return null;
  try {
    const decipher = createDecipheriv("aes-256-gcm", key, bytesOf(box.nonce));
    decipher.setAuthTag(bytesOf(box.tag));
    return Buffer.concat([decipher.update(bytesOf(box.sealed)), decipher.final()]);
  } catch {
    return null;
  }
}

/** False if the nonce or tag has the wrong length, so that no key could open it. */
export function isWellFormed({ nonce, tag }: Sealed): boolean {
  return bytesOf(nonce).length === NONCE_BYTES && bytesOf(tag).length === TAG_BYTES;
}

function bytesOf(base64: string): Buffer {
  return Buffer.from(base64, "base64");
}

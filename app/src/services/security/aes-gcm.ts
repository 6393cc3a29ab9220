/**
 * NAME     aes-gcm: seals bytes under a key, so that any change to them shows
 * PURPOSE  the settings files and the vault seal alike: AES-256-GCM with a fresh nonce each time
 * SCOPE    encrypt, decrypt, isWellFormed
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

/** Null for another key and for changed bytes alike. */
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

/** False for what no key could open. */
export function isWellFormed({ nonce, tag }: Sealed): boolean {
  return bytesOf(nonce).length === NONCE_BYTES && bytesOf(tag).length === TAG_BYTES;
}

function bytesOf(base64: string): Buffer {
  return Buffer.from(base64, "base64");
}

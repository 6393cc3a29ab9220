/**
 * NAME     signature: verifies the release signature of a downloaded update
 * PURPOSE  TLS proves where the bytes came from; the signature proves who built them.
 * SCOPE    verifyUpdateSignature, UPDATE_PUBLIC_KEY_HEX.
 * NOTES    Only the public key is here. `tools/package/release-key.mjs` generates a new pair.
 */
import { createPublicKey, type KeyObject, verify } from "node:crypto";
import { readFile } from "node:fs/promises";

/** Ed25519, as DER SubjectPublicKeyInfo. */
export const UPDATE_PUBLIC_KEY_HEX =
  "302a300506032b657003210034c30e0297e988e043db214360241df52d2263d4751295998c0782cc8a539db7";
export const SIGNATURE_BYTES = 64;

/** Returns false on any error and never rejects. The key may be PEM or hexadecimal DER. */
export async function verifyUpdateSignature(
  feedPath: string,
  sigPath: string,
  publicKeyPem: string,
): Promise<boolean> {
  try {
    const [payload, signature] = await Promise.all([readFile(feedPath), readFile(sigPath)]);
    const key = keyFrom(publicKeyPem);
    if (signature.length !== SIGNATURE_BYTES || key.asymmetricKeyType !== "ed25519") return false;
    // Off the main thread: an update has a hundred megabytes and more.
    return await new Promise<boolean>((done) =>
      verify(null, payload, key, signature, (error, isSigned) => done(!error && isSigned)),
    );
  } catch {
    return false;
  }
}

function keyFrom(text: string): KeyObject {
  if (text.includes("-----BEGIN ")) return createPublicKey(text);
  const der = Buffer.from(text.trim(), "hex");
  return createPublicKey({ key: der, format: "der", type: "spki" });
}

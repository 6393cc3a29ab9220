// Writes FILE.sig, the raw 64-byte signature that the updater verifies, beside each installable file.
import { createPrivateKey, sign } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";

const INSTALLED = /\.(zip|exe)$/;

/** Returns the signature files, so that they are published too. */
export function signReleases(files, keyFile = process.env.OTTERVALE_RELEASE_KEY) {
  if (!keyFile)
    throw new Error("A release with a feed has to be signed: name OTTERVALE_RELEASE_KEY.");
  const key = createPrivateKey(readFileSync(keyFile));
  return files
    .filter((file) => INSTALLED.test(file))
    .map((file) => {
      writeFileSync(`${file}.sig`, sign(null, readFileSync(file), key));
      return `${file}.sig`;
    });
}

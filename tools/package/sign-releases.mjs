// Writes the signature that the app asks for beside each file it may install: the raw 64 bytes, as FILE.sig.
import { createPrivateKey, sign } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";

const INSTALLED = /\.(zip|exe)$/;

/** Answers the new files, so that they are published with the others. */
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

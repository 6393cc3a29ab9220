// `node tools/package/release-key.mjs PRIVATE.pem`: generates a key pair for signing releases. The private key is written to
// the file, which must stay out of this project. The public key is printed, for app/src/services/updater/signature.ts.
// Installed copies trust the old key: first ship a build that contains the new key and is signed with the old one.
import { generateKeyPairSync } from "node:crypto";
import { writeFileSync } from "node:fs";

const [file] = process.argv.slice(2);
if (!file) {
  console.error("Name a file outside this project for the private key.");
  process.exit(2);
}
const { publicKey, privateKey } = generateKeyPairSync("ed25519");
writeFileSync(file, privateKey.export({ type: "pkcs8", format: "pem" }), {
  flag: "wx",
  mode: 0o600,
});
console.log(publicKey.export({ type: "spki", format: "der" }).toString("hex"));

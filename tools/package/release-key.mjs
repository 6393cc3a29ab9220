// `node tools/package/release-key.mjs PRIVATE.pem`: a new pair of keys for signing releases. The private half goes into the file,
// which belongs in a safe and never in this project; the public half is printed for app/src/services/updater/signature.ts.
// Copies of the app that are out there trust the old key: ship a build with the new one first, signed with the old.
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

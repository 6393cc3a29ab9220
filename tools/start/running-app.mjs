// Finds the app that an earlier `npm start` on Linux has left running, and where it is shown.
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const FILE = "viewer-address";

/** `folder` is where the app keeps its data. The address contains a secret, so only this user may read it. */
export function saveAddress(folder, address) {
  writeFileSync(join(folder, FILE), address, { mode: 0o600 });
}

/** Resolves to null if no app runs with this folder, or none that is shown. */
export async function runningAddress(folder) {
  const file = join(folder, FILE);
  if (!existsSync(file)) return null;
  const address = readFileSync(file, "utf8");
  const answer = await fetch(address).catch(() => null);
  return answer?.ok ? address : null;
}

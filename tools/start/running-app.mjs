// Finds the app that an earlier `npm start` on Linux has left running, and where it is shown.
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const FILE = "viewer-address";

/** `folder` is where the app keeps its data. The address contains a secret, so only this user may read it. */
export function saveAddress(folder, address) {
  writeFileSync(join(folder, FILE), address, { mode: 0o600 });
}

/** Resolves to null if no app runs with this folder, or none that is shown to this user. */
export async function runningAddress(folder) {
  let address;
  try {
    address = readFileSync(join(folder, FILE), "utf8");
  } catch {
    return null;
  }
  const answer = await fetch(address).catch(() => null);
  return answer?.ok ? address : null;
}

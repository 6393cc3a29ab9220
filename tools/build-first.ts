import { execFileSync } from "node:child_process";

/** Journeys run the built app, so it is rebuilt before they start. `npm test` has just built it. */
export default function setup(): void {
  if (process.env["OTTERVALE_BUILT"]) return;
  execFileSync(process.execPath, ["tools/build.mjs"], { stdio: ["ignore", "ignore", "inherit"] });
}

import { execFileSync } from "node:child_process";

/** Journeys run the built app, so it is rebuilt before they start. */
export default function setup(): void {
  execFileSync(process.execPath, ["tools/build.mjs"], { stdio: ["ignore", "ignore", "inherit"] });
}

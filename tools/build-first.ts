import { execFileSync } from "node:child_process";

/** Journeys run the built app: whoever starts one gets what the sources say now. */
export default function setup(): void {
  execFileSync(process.execPath, ["tools/build.mjs"], { stdio: ["ignore", "ignore", "inherit"] });
}

// `npm run package`: builds installers for this system into releases/, as configured in package/config.mjs.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { pinHelpers } from "./package/pins.mjs";
import { buildApp, fail, installPackages, npm, ROOT } from "./setup.mjs";
import { missingHelpers } from "./start/missing-helpers.mjs";

const BUILDER = "electron-builder@26.18.1";

if (process.platform === "linux")
  fail("Ottervale's installers can be built only on macOS or Windows, each on its own system.");
// A packaged app runs only the helpers that it was built with. On Windows it could not even save a setting without them.
const missing = missingHelpers(process.platform, join(ROOT, "app"));
if (missing.length > 0)
  fail(["The installers need native helpers that app/native lacks:", ...missing].join("\n"));
await installPackages();
if (process.platform === "darwin") await fetchSharpForAllMacs();
await buildApp("--release");
pinHelpers("dist");
const options = ["--config", "tools/package/config.mjs", "--publish", "never"];
process.exit(await npm(["exec", "--yes", "--", BUILDER, ...options]));

/** npm fetches sharp's programs for this processor only, and there is an installer for each. */
async function fetchSharpForAllMacs() {
  const { packages } = JSON.parse(readFileSync(join(ROOT, "package-lock.json"), "utf8"));
  const programs = Object.entries(packages)
    .filter(([path]) => /@img\/sharp-.*darwin-/.test(path))
    .map(([path, { version }]) => `${path.replace("node_modules/", "")}@${version}`);
  const quietly = ["--no-save", "--force", "--no-audit", "--no-fund", "--loglevel=error"];
  if ((await npm(["install", ...quietly, ...programs])) !== 0)
    fail("The image library could not be fetched; npm says why above.");
}

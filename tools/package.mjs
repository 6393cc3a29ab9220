// `npm run package`: builds installers for this system into releases/, as configured in package/config.mjs.
import { pinHelpers } from "./package/pins.mjs";
import { buildApp, installPackages, npm } from "./setup.mjs";

const BUILDER = "electron-builder@26.18.1";

installPackages();
await buildApp("--release");
pinHelpers("dist");
const options = ["--config", "tools/package/config.mjs", "--publish", "never"];
process.exit(npm(["exec", "--yes", "--", BUILDER, ...options]));

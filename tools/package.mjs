// `npm run package`: installers for the system it runs on, in releases/. What goes in and how: package/config.mjs.
import { pinHelpers } from "./package/pins.mjs";
import { run } from "./setup.mjs";

const BUILDER = "electron-builder@26.18.1";

await step(process.execPath, "tools/build.mjs", "--minify");
pinHelpers("dist");
await step("npx", "--yes", BUILDER, "--config", "tools/package/config.mjs", "--publish", "never");

async function step(program, ...args) {
  // On Windows npx is a script, which needs a shell; that would cut Node's own path at "Program Files".
  const shell = process.platform === "win32" && program === "npx";
  const code = await run(program, args, { shell });
  if (code !== 0) process.exit(code);
}

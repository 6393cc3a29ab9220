// `npm start`: sets up what is missing, builds, starts the development gateway, and runs the app: in its own desktop shell
// on macOS and Windows, on Linux in Chromium.
//   --headless    show nothing (Linux; so it is anyway where there is no screen)
//   --shot FILE   save one picture of the screen and quit (Linux)
// Whatever else is given goes to the app.
import { spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { join } from "node:path";
import { checkNode, fail, installDebianPackages, installPackages, ROOT, run } from "./setup.mjs";

const AGAIN = 75; // the app's exit code when it wants to be started anew
const GATEWAY_MS = 10_000;

checkNode();
installPackages();
installDebianPackages();
if ((await run(process.execPath, ["tools/build.mjs"])) !== 0) fail("The app could not be built.");

const gateway = await startGateway();
const env = { ...gateway.env, ...process.env };
// The app's own process hears Ctrl+C too, and quits in its order; this one waits for it.
process.on("SIGINT", () => undefined);
const [program, args] = process.platform === "linux" ? inChromium() : await inItsShell();
let code;
do code = await run(program, args, { env });
while (code === AGAIN);
gateway.stop();
process.exit(code);

function inChromium() {
  return [process.execPath, ["dist/dev/shell/run.js", ...process.argv.slice(2)]];
}

async function inItsShell() {
  const { brandedRuntime } = await import("./brand.mjs");
  return [brandedRuntime(), [ROOT, ...process.argv.slice(2)]];
}

/** Where a gateway is named already, that one is used. */
async function startGateway() {
  const program = join(ROOT, "dist/dev/gateway/index.js");
  if (process.env.QRX_GATEWAY_URL || !existsSync(program))
    return { env: {}, stop: () => undefined };
  const child = spawn(process.execPath, [program], {
    cwd: ROOT,
    stdio: ["ignore", "inherit", "inherit", "ipc"],
  });
  const env = await new Promise((done, give) => {
    child.once("message", done);
    child.once("exit", (code) => give(new Error(`it ended (${code})`)));
    setTimeout(() => give(new Error("it does not answer")), GATEWAY_MS).unref();
  }).catch((error) => fail(`The development gateway did not start: ${error.message}.`));
  return { env, stop: () => child.kill() };
}

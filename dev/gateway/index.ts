/**
 * NAME     index: the development gateway as a program
 * PURPOSE  `npm start` runs it beside the app.
 * SCOPE    Takes `--port N` and `--file PATH`. Sends the app's environment to its parent, or prints it as one
 *          JSON line.
 * NOTES    With `OTTERVALE_MODEL_KEY` a model vendor answers; without it, a script.
 */
import { join } from "node:path";
import { parseArgs } from "node:util";
import { gatewayEnv, signedInEnv } from "./app-env.ts";
import { appRoot } from "#main/shared/paths.ts";
import { createVendor } from "./responders/vendor.ts";
import { startGateway } from "./server.ts";

const { values } = parseArgs({
  options: {
    port: { type: "string", default: "0" },
    file: { type: "string", default: join(appRoot(), "..", ".cache", "gateway.json") },
    /** The app starts signed in as this user. */
    "signed-in": { type: "string" },
  },
});
const { OTTERVALE_MODEL_KEY: key, OTTERVALE_MODEL: model } = process.env;

const gateway = await startGateway({
  port: Number(values.port),
  file: values.file,
  onMail: ({ to, code }) => console.log(`The code mailed to ${to} is ${code}.`),
  ...(key && createVendor({ key, model })),
});
const user = values["signed-in"];
const env = user ? signedInEnv(gateway, user) : gatewayEnv(gateway);
if (process.send) process.send(env);
else console.log(JSON.stringify(env));

let ending: Promise<never> | undefined;
const end = () => void (ending ??= gateway.close().then(() => process.exit(0)));
process.once("SIGTERM", end);
if (process.send) {
  // Ctrl+C and a closed terminal reach all its programs. The app still needs this one while it quits, and the parent ends last.
  for (const signal of ["SIGINT", "SIGHUP"]) process.on(signal, () => undefined);
  process.once("disconnect", end);
} else process.once("SIGINT", end);

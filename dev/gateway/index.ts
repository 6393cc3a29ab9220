/**
 * NAME     index: the development gateway as a program
 * PURPOSE  `npm start` runs it beside the app and reads where it listens
 * SCOPE    arguments `--port N`, `--file PATH`; tells its parent, or prints as one JSON line, what the app's environment needs
 * NOTES    with `OTTERVALE_MODEL_KEY` it asks that model vendor, else its scripted teacher answers
 */
import { join } from "node:path";
import { parseArgs } from "node:util";
import { signedInEnv } from "./app-env.ts";
import { appRoot } from "#main/shared/paths.ts";
import { vendorResponder } from "./responders/vendor.ts";
import { startGateway } from "./server.ts";

/** Whoever runs the app here is signed in as this person. */
const SOMEBODY = "you@ottervale.example";

const { values } = parseArgs({
  options: {
    port: { type: "string", default: "0" },
    file: { type: "string", default: join(appRoot(), "..", ".cache", "gateway.json") },
  },
});
const { OTTERVALE_MODEL_KEY: key, OTTERVALE_MODEL: model } = process.env;

const gateway = await startGateway({
  port: Number(values.port),
  file: values.file,
  ...(key ? { responder: vendorResponder({ key, model }) } : {}),
});
const env = signedInEnv(gateway, SOMEBODY);
if (process.send) process.send(env);
else console.log(JSON.stringify(env));

for (const signal of ["SIGINT", "SIGTERM"] as const) {
  process.once(signal, () => void gateway.close().then(() => process.exit(0)));
}

/**
 * NAME     index: the entry the desktop shell loads
 * PURPOSE  the only file with a value import of `electron`; hands the shell to the composition root
 * SCOPE    nothing imports it
 */
import type {} from "#main/main-impl/settings/wire.ts";
import { createLog } from "#main/shared/log.ts";
import { refuseWrongHost } from "./right-host.ts";

const log = createLog("main");

refuseWrongHost();

// Loaded only now: a process that was started as a plain script host has no shell to import.
const [electron, { boot }] = await Promise.all([
  import("electron"),
  import("#main/main-impl/index.ts"),
]);
const booted = await boot(electron);

// Left to the shell, each of these would stop the whole app behind a box with a stack trace in it.
process.on("uncaughtException", (error) => {
  log.error("uncaught:", error);
  booted?.root.services.panicLog?.(`uncaught ${error.name}`);
});

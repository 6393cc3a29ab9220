/**
 * NAME     index: the entry file that the desktop shell loads
 * PURPOSE  Hands the shell to the composition root. This is the only value import of `electron` in the main process.
 * SCOPE    Nothing imports it.
 */
import { createLog } from "#main/shared/log.ts";
import { refuseWrongHost } from "./right-host.ts";

const log = createLog("main");

const START_FAILED = {
  type: "error",
  message: "Ottervale couldn’t start.",
  detail: "Open it again. If this keeps happening, install Ottervale again.",
} as const;

refuseWrongHost();

// Imported only after the check: a process that runs as a plain script host has no `electron` module.
const [electron, { boot }] = await Promise.all([
  import("electron"),
  import("#main/main-impl/index.ts"),
]);
const booted = await boot(electron);

// By default the shell would block the whole app with a dialog that shows the stack trace.
process.on("uncaughtException", (error) => {
  log.error("uncaught:", error);
  booted?.root.panicLog(`uncaught ${error.name}`);
});

// Without Core there is no window to quit from, and the process would keep the single-instance lock.
booted?.wired.catch(async (error: unknown) => {
  log.error("start-up failed:", error);
  booted.root.panicLog("start-up failed");
  await electron.dialog.showMessageBox(START_FAILED);
  electron.app.exit(1);
});

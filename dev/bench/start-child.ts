/**
 * NAME     start-child: one cold start, for start-up.bench
 * PURPOSE  Prints the milliseconds until the first frame that shows Moxel, or until an empty page's first frame.
 * SCOPE    node dist/dev/bench/start-child.js mac|windows|empty DATA-FOLDER
 * NOTES    Both times include the shell's start. Neither includes the simulated desktop's, which a user does not have.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { openDesktop } from "#dev/desktop/port.ts";
import { createPerson } from "#dev/driver/person.ts";
import { loadBundle } from "#dev/shell/bundle.ts";
import { createShell } from "#dev/shell/index.ts";
import { inApp } from "#main/shared/paths.ts";

const FRAME = "new Promise((done) => requestAnimationFrame(() => done(true)))";

const [side, data = ""] = process.argv.slice(2);
const helpers = inApp("native", "bin");
const platform = side === "mac" ? "darwin" : "win32";
process.env["OTTERVALE_PLATFORM"] = platform;
process.env["OTTERVALE_TOOLS"] = join(helpers, "tools");
const desk = await openDesktop({ system: side === "mac" ? "mac" : "windows", helpers });
const emptyPage = join(data, "empty.html");
writeFileSync(emptyPage, "<!doctype html>");

const began = performance.now();
const dev = await createShell({
  data,
  platform,
  desktop: desk.port,
  deferReady: true,
  log() {},
  exited: (code) => void desk.close().finally(() => process.exit(code)),
});
const person = createPerson(dev);
if (side !== "empty") {
  // The first window is Moxel's. `waitFor` alone would look for its page only every 50 ms.
  const loaded = new Promise<void>((done) =>
    dev.shell.app.on("browser-window-created", (_event, { webContents }) =>
      webContents.once("did-finish-load", () => setImmediate(done)),
    ),
  );
  const { boot } = await loadBundle({ withHelpers: true });
  await boot(dev.shell);
  dev.becomeReady();
  await loaded;
  await person.waitFor("overlay.html", `document.querySelector(".moxel-resident") && ${FRAME}`);
} else {
  dev.becomeReady();
  await dev.shell.app.whenReady();
  const { bounds } = dev.shell.screen.getPrimaryDisplay();
  await new dev.shell.BrowserWindow({ ...bounds, transparent: true }).loadFile(emptyPage);
  await person.waitFor("empty.html", FRAME);
}
console.log(`ready ${performance.now() - began}`);
dev.shell.app.quit();

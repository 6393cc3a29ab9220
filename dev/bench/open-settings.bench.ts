/**
 * NAME     open-settings.bench: the time from opening Settings until its page is painted
 * PURPOSE  The window waits hidden, so showing it should cost little more than showing an empty one.
 * SCOPE    npm run bench -- open-settings
 * NOTES    Wall time, because the work is spread over many processes. Only the ratio means anything on a busy machine.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { afterAll, describe } from "vitest";
import { finishSetup } from "#dev/driver/launch.ts";
import { openDesktop } from "#dev/desktop/port.ts";
import { loadBundle } from "#dev/shell/bundle.ts";
import { createShell } from "#dev/shell/index.ts";
import { projectRoot } from "#dev/shell/project-root.ts";
import { SETTINGS_WINDOW } from "#main/app/settings-window.ts";
import { measured } from "./measured.ts";

const SETTLE_MS = 500;

const data = mkdtempSync(join(tmpdir(), "ottervale-bench-"));
finishSetup(data);
const empty = join(data, "empty.html");
writeFileSync(empty, "<!doctype html><title>Empty</title>");
const helpers = join(projectRoot(), "dist/native/bin");
process.env["OTTERVALE_TOOLS"] = join(helpers, "tools");
process.env["OTTERVALE_QUIET_START"] = "1";
const desk = await openDesktop({ system: "mac", helpers });
const dev = await createShell({ data, desktop: desk.port, deferReady: true, log() {} });
const booted = await (await loadBundle({ withHelpers: true })).boot(dev.shell);
dev.becomeReady();
const { core } = (await booted?.wired) ?? {};
if (!core) throw new Error("The app did not start.");
await booted?.home;
afterAll(async () => {
  await dev.stop();
  await desk.close();
  rmSync(data, { recursive: true, force: true });
});

const { width, height } = SETTINGS_WINDOW;
const blank = new dev.shell.BrowserWindow({ width, height, frame: false, show: false });
await blank.loadFile(empty);
const pageOf = (address: string) =>
  [...dev.host.windows].find(({ webContents }) => webContents.getURL().includes(address));

/** Resolves once the page has been drawn with what `show` changed. */
async function untilPainted(address: string, show: () => void): Promise<number> {
  await pause(SETTLE_MS);
  const shownAt = performance.now();
  show();
  await pageOf(address)?.webContents.evaluate(
    "new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done(0))))",
  );
  return performance.now() - shownAt;
}

describe("opening Settings, in wall time", () => {
  measured("limit: an empty window", async () => {
    const ms = await untilPainted("empty.html", () => {
      blank.show();
      blank.focus();
    });
    blank.hide();
    return ms;
  });
  measured("Settings, within 1.5 ×", async () => {
    const ms = await untilPainted("index.html", () => core.window.presentSettingsOnly());
    core.window.dismissWindowSurface();
    return ms;
  });
});

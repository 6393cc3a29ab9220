/**
 * NAME     bridge.bench: what one bridge request there and back costs, and the sender check under it
 * PURPOSE  a page sends about 100 audio frames a second, each of them checked: that must not show
 * SCOPE    npm run bench -- bridge
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, bench, describe } from "vitest";
import { createShell } from "#dev/shell/index.ts";
import { projectRoot } from "#dev/shell/project-root.ts";
import { createChannelRegistry } from "#main/app/channel-registry.ts";
import { createSenderChecks, fromWindow } from "#main/main-impl/core/sender-checks.ts";
import type { PageFrame } from "#main/shell/contract.ts";

const window = () => {
  const mainFrame: PageFrame = { url: "index.html", parent: null };
  return { isDestroyed: () => false, webContents: { mainFrame } };
};
const win = window();
const overlays = new Map([1, 2, 3, 4].map((display) => [display, window()]));
const { fromTrustedFrame, fromTrustedAppFrame } = createSenderChecks({ win, overlays });
const own = { senderFrame: win.webContents.mainFrame };
const foreign = { senderFrame: window().webContents.mainFrame };

export let same = false; // so that no compiler leaves the comparison out

describe("the sender check of a second of audio frames", () => {
  bench("limit: comparing two frames", () => {
    for (let frame = 0; frame < 100; frame++) same = own.senderFrame === win.webContents.mainFrame;
  });
  bench("the main window's own", () => {
    for (let frame = 0; frame < 100; frame++) fromTrustedFrame(own);
  });
  bench("a foreign frame, with an overlay on each of four displays", () => {
    for (let frame = 0; frame < 100; frame++) fromTrustedAppFrame(foreign);
  });
});

const data = mkdtempSync(join(tmpdir(), "ottervale-bench-"));
const dev = await createShell({ data, log: () => {} });
await dev.shell.app.whenReady();
const page = new dev.shell.BrowserWindow({
  webPreferences: { preload: join(projectRoot(), "dist/bridge/main/index.js") },
});
createChannelRegistry({ ipcMain: dev.shell.ipcMain }).handle(
  "moxel:cursor-position",
  fromWindow(() => page),
  () => ({ x: 1, y: 2 }),
);
await page.loadFile(join(projectRoot(), "dist/renderer/index.html"));
afterAll(async () => {
  await dev.stop();
  rmSync(data, { recursive: true, force: true });
});

const [shown] = dev.host.windows;
const wire = await shown?.webContents.wire();

describe("100 bridge requests there and back, one after the other", () => {
  bench("limit: the bare wire to the browser", async () => {
    for (let i = 0; i < 100; i++) await wire?.send("Runtime.evaluate", { expression: "1" });
  });
  bench("ov.getCursor", async () => {
    await page.webContents.executeJavaScript(
      "(async () => { for (let i = 0; i < 100; i++) await ov.getCursor(); })()",
    );
  });
});

/**
 * NAME     bridge.bench: a bridge round trip, and its sender check
 * PURPOSE  A page sends about 100 audio frames a second, and each one is checked.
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

describe("the sender check of a second of audio frames, within 1 ms", () => {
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

describe("100 bridge requests in sequence", () => {
  bench("limit: the bare wire to the browser", async () => {
    for (let i = 0; i < 100; i++) await wire?.send("Runtime.evaluate", { expression: "1" });
  });
  bench("ov.getCursor", async () => {
    await page.webContents.executeJavaScript(
      "(async () => { for (let i = 0; i < 100; i++) await ov.getCursor(); })()",
    );
  });
});

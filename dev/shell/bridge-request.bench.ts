/*
 * Measures a hundred requests in a row from a page through the preload's `api.ask` to an echo
 * handler and back, beside a hundred bare evaluations over the page's wire. The top-level steps
 * write the preload and the page to a temporary folder and open one window, which both benchmarks
 * share.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, bench, describe } from "vitest";
import { createShell } from "./index.ts";

const folder = mkdtempSync(join(tmpdir(), "shell-bench-"));
const preload = join(folder, "preload.js");
writeFileSync(
  preload,
  `const { contextBridge, ipcRenderer } = require("electron");
   contextBridge.exposeInMainWorld("api", { ask: (value) => ipcRenderer.invoke("echo", value) });`,
);
const page = join(folder, "page.html");
writeFileSync(page, "<!doctype html><p>page</p>");

const dev = await createShell({ data: folder, log: () => undefined });
await dev.shell.app.whenReady();
dev.shell.ipcMain.handle("echo", (_event, value) => value);
const window = new dev.shell.BrowserWindow({ webPreferences: { preload } });
await window.loadFile(page);
const [shown] = dev.host.windows;
// The wire belongs to the host's own window object, not to the BrowserWindow made above.
if (!shown) throw new Error("no window");
const wire = await shown.webContents.wire();
afterAll(async () => {
  await dev.stop();
  rmSync(folder, { recursive: true, force: true });
});

/** An audio frame of 30 ms, as text; a hundred of them cross in three seconds of speech. */
const FRAME = "A".repeat(1280);

describe("a page's request there and back, 100 in a row", () => {
  bench("with an audio frame", async () => {
    await window.webContents.executeJavaScript(
      `(async () => { for (let i = 0; i < 100; i++) await api.ask("${FRAME}"); })()`,
    );
  });
  // Sends the same text, but passes neither the preload nor the handler, so the gap between the
  // two results is the bridge's own cost.
  bench("limit: the bare wire", async () => {
    for (let i = 0; i < 100; i++) await wire.send("Runtime.evaluate", { expression: `"${FRAME}"` });
  });
});

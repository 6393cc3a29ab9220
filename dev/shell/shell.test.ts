import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Asked, ShellWindow } from "#main/shell/contract.ts";
import { createShell, type DevShell } from "./index.ts";

const folder = mkdtempSync(join(tmpdir(), "shell-test-"));
let dev: DevShell;
const logged: string[] = [];

beforeAll(async () => {
  dev = await createShell({ data: join(folder, "data"), log: (line) => void logged.push(line) });
  await dev.shell.app.whenReady();
}, 30_000);
afterAll(async () => {
  await dev.stop();
  rmSync(folder, { recursive: true, force: true });
});

function file(name: string, text: string): string {
  const path = join(folder, name);
  writeFileSync(path, text);
  return path;
}
async function open(preload: string, html = "<p>page</p>"): Promise<ShellWindow> {
  const window = new dev.shell.BrowserWindow({
    webPreferences: { preload: file("preload.js", preload) },
  });
  await window.loadFile(file("page.html", `<!doctype html>${html}`), { query: { a: "1" } });
  return window;
}

test("a page asks through its bridge, and hears a push", async () => {
  const asked: [Asked, unknown[]][] = [];
  dev.shell.ipcMain.handle("greet", (event, ...args) => {
    asked.push([event, args]);
    return { ok: true, bytes: new Uint8Array([1, 2]) };
  });
  const window = await open(`
    const { contextBridge, ipcRenderer } = require("electron");
    contextBridge.exposeInMainWorld("api", {
      greet: (name) => ipcRenderer.invoke("greet", name),
      on: (listener) => { ipcRenderer.on("news", (_event, news) => listener(news)); return 7; },
    });`);
  const heard = window.webContents.executeJavaScript(
    "new Promise((done) => { globalThis.answer = api.on(done); })",
  );
  await expect(
    window.webContents.executeJavaScript("api.greet('Ann').then((a) => [...a.bytes])"),
  ).resolves.toEqual([1, 2]);
  window.webContents.send("news", { title: "ink" });
  await expect(heard).resolves.toEqual({ title: "ink" });
  await expect(window.webContents.executeJavaScript("answer")).resolves.toBe(7);
  expect(asked[0]?.[1]).toEqual(["Ann"]);
  expect(asked[0]?.[0].senderFrame).toBe(window.webContents.mainFrame);
  window.destroy();
});

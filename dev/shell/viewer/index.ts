/**
 * NAME     viewer: shows a development run in a browser window
 * PURPOSE  On Linux this is how a person sees and uses the app.
 * SCOPE    resumeViewer before the run starts, showViewer once the app has booted.
 * NOTES    Choosing another scene or system restarts the app's process. The window stays open: the
 *          old process leaves its address, the choice and the window's process id in a file.
 */
import { spawn } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { System } from "#dev/desktop/scene.ts";
import { saveAddress } from "../../../tools/start/running-app.mjs";
import { findChromium } from "../browser.ts";
import type { ViewerDeps } from "./actions.ts";
import { type Endpoint, serveViewer } from "./server.ts";

/** What one process leaves for the next when the app restarts. */
export interface Handover {
  /** The launcher's process id. A file that another launcher's run left behind is ignored. */
  launcher: number;
  scene: string;
  system: System;
  endpoint: Endpoint;
  windowPid: number | null;
}

interface ViewerOptions extends Omit<ViewerDeps, "restart"> {
  /** Holds the window's browser profile and the handover file. */
  folder: string;
  resumed: Handover | null;
  /** The exit code that makes the launcher start the app again. */
  restartCode: number;
  /** False to serve the page without opening a window on it. */
  wantsWindow: boolean;
}

const HANDOVER_FILE = "viewer-handover.json";
const WINDOW_POLL_MS = 300;

/** Reads and removes the handover of the previous process, if this start is a restart. */
export function resumeViewer(folder: string): Handover | null {
  const file = join(folder, HANDOVER_FILE);
  if (!existsSync(file)) return null;
  const text = readFileSync(file, "utf8");
  rmSync(file);
  const handover: Handover = JSON.parse(text);
  return handover.launcher === process.ppid ? handover : null;
}

/** Closing the window quits the app. */
export async function showViewer(options: ViewerOptions): Promise<void> {
  const { dev, desktop, folder, resumed } = options;
  const { app } = dev.shell;
  let choice = { scene: desktop.state.scene.name, system: desktop.state.system };
  const restart = (next: typeof choice) => {
    choice = next;
    app.relaunch();
    app.quit();
  };
  // Start drawing now, so that the desktop is ready when the page connects. The page's request retries a failure.
  for (const { id } of dev.host.desktop.displays())
    dev.host.desktop.picture(id).catch(() => undefined);
  const endpoint = await serveViewer({ ...options, restart }, resumed?.endpoint);
  const address = `http://127.0.0.1:${endpoint.port}/${endpoint.secret}/`;
  const isSameAddress = endpoint.port === resumed?.endpoint.port;
  if (!isSameAddress) console.log(`Ottervale runs. See and use it at ${address}`);
  saveAddress(folder, address);

  let windowPid = resumed?.windowPid ?? null;
  if (!isSameAddress) {
    if (windowPid) signal(windowPid, "SIGTERM");
    windowPid = options.wantsWindow ? openWindow(address, join(folder, "viewer")) : null;
  }
  const watch = setInterval(() => {
    if (!windowPid || signal(windowPid, 0)) return;
    clearInterval(watch);
    windowPid = null;
    app.quit();
  }, WINDOW_POLL_MS).unref();

  process.once("exit", (code) => {
    if (code !== options.restartCode) {
      if (windowPid) signal(windowPid, "SIGTERM");
      return;
    }
    const handover: Handover = { launcher: process.ppid, ...choice, endpoint, windowPid };
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, HANDOVER_FILE), JSON.stringify(handover), { mode: 0o600 });
  });
}

/** Returns the browser's process id, or null where there is no screen. */
function openWindow(address: string, profile: string): number | null {
  const chromium = findChromium();
  if (!chromium || !(process.env["DISPLAY"] || process.env["WAYLAND_DISPLAY"])) return null;
  const flags = [
    `--app=${address}`,
    `--user-data-dir=${profile}`,
    "--no-first-run",
    "--window-size=1300,980",
  ];
  if (process.getuid?.() === 0) flags.push("--no-sandbox", "--test-type");
  return spawn(chromium, flags, { stdio: "ignore" }).pid ?? null;
}

/** Returns false if the process is gone. */
function signal(pid: number, name: "SIGTERM" | 0): boolean {
  try {
    return process.kill(pid, name);
  } catch {
    return false;
  }
}

/**
 * NAME     run: the app's process on a computer without its real desktop shell
 * PURPOSE  boots the built app on the development shell, and lets a parent process be the person at it
 * SCOPE    node dist/dev/shell/run.js --data=FOLDER [--platform=win32|darwin] [--scene=NAME] [--shot=FILE] [--headless]
 * NOTES    --shot waits until the windows have settled, saves one picture of the display, and quits
 */
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { parseArgs } from "node:util";
import { openDesktop } from "#dev/desktop/port.ts";
import { offerNativePanels } from "#dev/stand-ins/native-panels/index.ts";
import { inApp } from "#main/shared/paths.ts";
import { loadBundle } from "./bundle.ts";
import { ACCESS_STATES } from "./electron-api/system.ts";
import { createShell } from "./index.ts";
import { createPerson } from "#dev/driver/person.ts";
import { projectRoot } from "./project-root.ts";
import { answerCalls, MICROPHONE_FILE, SYSTEM_SOUND_FILE } from "#dev/driver/remote.ts";
import { ensureSound } from "./silence.ts";
import { resumeViewer, showViewer } from "./viewer/index.ts";

/** Tells the parent to start the app again. */
export const AGAIN = 75;
const SETTLED_MS = 1500;

// The real shell reports a promise nobody caught, and goes on.
process.on("unhandledRejection", (reason) => console.error("[shell] unhandled:", reason));

const { values } = parseArgs({
  strict: false,
  options: {
    data: { type: "string", default: join(projectRoot(), ".cache", "data") },
    platform: { type: "string", default: "win32" },
    scene: { type: "string" },
    shot: { type: "string" },
    microphone: { type: "string" },
    "system-sound": { type: "string" },
    headless: { type: "boolean" },
    permissions: { type: "string" },
    "no-helpers": { type: "boolean" },
  },
});
const text = (value: unknown) => (typeof value === "string" ? value : undefined);
const shot = text(values.shot);
const isWatched = !values.headless && !shot && !process.send;

const data = text(values.data) ?? "";
// After a restart from the viewer, its choice of scene and system replaces the command line's.
const resumed = resumeViewer(data);
const isMac = resumed ? resumed.system === "mac" : text(values.platform) === "darwin";
const platform = isMac ? "darwin" : "win32";
const helpers = inApp("native", "bin");
process.env["OTTERVALE_PLATFORM"] ??= platform;
process.env["OTTERVALE_TOOLS"] ??= join(helpers, "tools");
const desk = await openDesktop({
  scene: resumed?.scene ?? text(values.scene),
  system: platform === "darwin" ? "mac" : "windows",
  helpers,
});
await showGateway(desk.address);
const sound = (named: unknown, name: string) => ensureSound(text(named) ?? join(data, name));
const { root, boot } = await loadBundle({ withHelpers: !values["no-helpers"] });
const dev = await createShell({
  data,
  root,
  deferReady: true,
  permissions: ACCESS_STATES.find((state) => state === values.permissions) ?? "granted",
  platform,
  desktop: desk.port,
  argv: process.argv.slice(2),
  browser: {
    ...(isWatched && !values.microphone
      ? { ownMicrophone: true }
      : { microphone: sound(values.microphone, MICROPHONE_FILE) }),
    onCrash: () => {
      console.error("[shell] the browser has gone");
      process.exit(1);
    },
  },
  systemSound: sound(values["system-sound"], SYSTEM_SOUND_FILE),
  exited: (code, again) => void desk.close().finally(() => process.exit(again ? AGAIN : code)),
});
desk.desktop.on((event) => {
  if (event.is === "power") dev.controls.power(event.what);
  if (event.is === "front")
    dev.controls.notifyWorkspace("NSWorkspaceDidActivateApplicationNotification", {
      NSWorkspaceApplicationKey: frontApp(event.pid),
    });
});
for (const signal of ["SIGINT", "SIGTERM"] as const) process.on(signal, () => dev.shell.app.quit());
const person = createPerson(dev);
await answerCalls(person, desk.address, () => dev.shell.app.quit());

if (platform === "darwin" && process.env["OTTERVALE_NATIVE_UI"]) offerNativePanels(dev.shell);
const booted = await boot(dev.shell);
if (booted) dev.becomeReady();
// OTTERVALE_VIEWER serves the page to a journey, without a window.
if (isWatched || process.env["OTTERVALE_VIEWER"]) {
  const { desktop } = desk;
  await showViewer({
    dev,
    desktop,
    folder: data,
    resumed,
    restartCode: AGAIN,
    wantsWindow: isWatched,
  });
}
if (shot) {
  await booted?.home;
  // he needs a moment to come; a picture without him tells more than none
  await person.waitFor("overlay.html", "document.querySelector('.moxel-resident')").catch(() => {});
  await pause(SETTLED_MS);
  await person.look(shot);
  console.log(`picture: ${shot}`);
  dev.shell.app.quit();
}

/** The development gateway has no eyes of its own: it asks the desktop what stands where. */
async function showGateway(address: string): Promise<void> {
  const origin = process.env["QRX_GATEWAY_URL"] ?? "";
  if (!/^http:\/\/(127\.0\.0\.1|localhost):/.test(origin)) return;
  const headers = { "content-type": "application/json" };
  const told = { method: "POST", headers, body: JSON.stringify({ address }) };
  await fetch(`${origin}/dev/desktop`, told).catch(() => undefined);
}

/** As macOS describes it. */
function frontApp(pid: number) {
  const app = desk.desktop.state.scene.apps.find((one) => one.pid === pid);
  const bundleIdentifier = app?.ids[platform === "darwin" ? "mac" : "windows"] ?? "";
  return { bundleIdentifier, processIdentifier: pid };
}

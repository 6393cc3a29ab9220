/**
 * NAME     index: the bridge of the main window and the character's overlays
 * PURPOSE  Exposes the named surfaces to the page before any of its scripts run.
 * SCOPE    loaded by the shell; bundled into one file, since a sandboxed bridge loads no modules
 */
import { contextBridge, ipcRenderer, webUtils } from "electron";
import { bindChannels } from "../wire.ts";
import { createMainSurfaces } from "./surfaces.ts";
import { lockWebRtc } from "./webrtc-lock.ts";

lockWebRtc(globalThis);

const surfaces = createMainSurfaces(bindChannels(ipcRenderer), {
  platform: process.platform === "win32" ? "win32" : "darwin",
  pathOfFile: (file) => webUtils.getPathForFile(file),
});
for (const [name, surface] of Object.entries(surfaces)) {
  contextBridge.exposeInMainWorld(name, surface);
}

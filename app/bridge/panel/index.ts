/**
 * NAME     index: the bridge of the taskbar-corner panel
 * PURPOSE  Exposes `panel` to its page, and nothing else.
 * SCOPE    loaded by the shell
 */
import { contextBridge, ipcRenderer, webUtils } from "electron";
import { bindChannels } from "../wire.ts";
import { createPanel } from "./panel.ts";

contextBridge.exposeInMainWorld(
  "panel",
  createPanel(bindChannels(ipcRenderer), (file) => webUtils.getPathForFile(file)),
);

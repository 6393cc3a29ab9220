/**
 * NAME     index: the bridge of the Edit Studio window
 * PURPOSE  Exposes `studio` to its page, and nothing else.
 * SCOPE    loaded by the shell
 */
import { contextBridge, ipcRenderer } from "electron";
import { bindChannels } from "../wire.ts";
import { createStudio } from "./studio.ts";

contextBridge.exposeInMainWorld("studio", createStudio(bindChannels(ipcRenderer)));

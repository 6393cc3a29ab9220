/**
 * NAME     index: the bridge of the hidden export page
 * PURPOSE  Exposes `renderEngineBridge` to its page, and receives the port from the main process.
 * SCOPE    loaded by the shell
 */
import { contextBridge, ipcRenderer } from "electron";
import type { PushChannel } from "../channels.ts";
import { createRenderEngine } from "./engine.ts";

const PORT_CHANNEL: PushChannel = "render-engine:port";

const { surface, takePort } = createRenderEngine();
ipcRenderer.on(PORT_CHANNEL, (event) => takePort(event.ports[0]));
contextBridge.exposeInMainWorld("renderEngineBridge", surface);

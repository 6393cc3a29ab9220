/**
 * NAME     bridge-world: what `require("electron")` returns to a preload script in the development shell
 * PURPOSE  The script runs in an isolated world, where page code can neither reach it nor change what it uses.
 * SCOPE    Exports start, called by the wrapper around each preload script.
 * NOTES    Its two globals are visible in this world only. The sender frame is identified by the browser.
 */
import { ASK_PERMISSION, createCrossing, EXPOSE, MICROPHONE_ENDED } from "./crossing.ts";
import type { FromBridge, ToBridge } from "./messages.ts";
import { pack, pageKinds as kinds, unpack } from "./values.ts";

type Listener = (event: { ports: readonly MessagePort[] }, ...args: unknown[]) => void;
export interface BridgeOptions {
  platform: string;
  argv: string[];
  env: Record<string, string>;
}

export function start({ platform, argv, env }: BridgeOptions) {
  const post: unknown = Reflect.get(globalThis, "__ottervaleSend");
  if (typeof post !== "function") throw new Error("The page has no way to the main process.");
  const send = (message: FromBridge) => void post(pack(message, kinds));
  const wire = document.createElement("i");
  const crossing = createCrossing(wire, "bridge");
  crossing.offer((permission) => may(String(permission)), ASK_PERMISSION);
  crossing.offer(
    (opening, isWhole) =>
      send({ kind: "microphone-ended", opening: Number(opening), isWhole: isWhole === true }),
    MICROPHONE_ENDED,
  );
  window.dispatchEvent(new FocusEvent("ottervale-wire", { relatedTarget: wire }));

  const listeners = new Map<string, Set<Listener>>();
  const asked = new Map<number, { done(value: unknown): void; fail(error: Error): void }>();
  const ports = new Map<number, MessagePort>();
  let last = 0;

  Object.defineProperty(globalThis, "__ottervaleHear", {
    value: (text: string) => {
      const message = unpack(text, kinds);
      if (isMessage(message)) hear(message);
    },
  });

  const ipcRenderer = {
    /** Rejects, rather than throws, if an argument cannot be serialised. */
    async invoke(channel: string, ...args: unknown[]): Promise<unknown> {
      const id = ++last;
      send({ kind: "invoke", id, channel, args });
      return new Promise((done, fail) => asked.set(id, { done, fail }));
    },
    send: (channel: string, ...args: unknown[]) => send({ kind: "send", channel, args }),
    on(channel: string, listener: Listener) {
      listeners.set(channel, (listeners.get(channel) ?? new Set()).add(listener));
      return ipcRenderer;
    },
    once(channel: string, listener: Listener) {
      const first: Listener = (event, ...args) => {
        ipcRenderer.removeListener(channel, first);
        listener(event, ...args);
      };
      return ipcRenderer.on(channel, first);
    },
    removeListener(channel: string, listener: Listener) {
      listeners.get(channel)?.delete(listener);
      return ipcRenderer;
    },
    off: (channel: string, listener: Listener) => ipcRenderer.removeListener(channel, listener),
    removeAllListeners(channel?: string) {
      if (channel === undefined) listeners.clear();
      else listeners.delete(channel);
      return ipcRenderer;
    },
  };

  const contextBridge = {
    exposeInMainWorld: (name: string, api: unknown) => void crossing.call(EXPOSE, [name, api]),
  };
  const webUtils = { getPathForFile: pathOf };

  const modules = new Map<string, unknown>([
    ["electron", { contextBridge, ipcRenderer, webUtils }],
  ]);
  const module = { exports: {} };
  return {
    module,
    process: { platform, argv, env, type: "renderer", contextIsolated: true, sandboxed: true },
    require(name: string): unknown {
      const found = modules.get(name);
      if (!found) throw new Error(`module not found: ${name}`);
      return found;
    },
  };

  function may(permission: string): Promise<unknown> {
    const id = ++last;
    send({ kind: "may", id, permission });
    return new Promise((done, fail) => asked.set(id, { done, fail }));
  }

  function hear(message: ToBridge): void {
    if (message.kind === "push") {
      const event = { ports: message.ports.map(openPort) };
      const now = [...(listeners.get(message.channel) ?? [])]; // a listener may add or remove listeners
      for (const listener of now) guarded(() => listener(event, ...message.args));
      return;
    }
    if (message.kind === "port") return ports.get(message.port)?.postMessage(message.value);
    if (message.kind === "port-closed") return ports.get(message.port)?.close();
    if (message.kind === "focus")
      return void window.dispatchEvent(new FocusEvent(message.on ? "focus" : "blur"));
    const waiting = asked.get(message.id);
    asked.delete(message.id);
    if (message.ok) waiting?.done(message.value);
    else waiting?.fail(new Error(String(message.value)));
  }

  /** Returns a real MessagePort that the script can transfer. Its other end relays to the main process. */
  function openPort(port: number): MessagePort {
    const { port1, port2 } = new MessageChannel();
    ports.set(port, port1);
    port1.addEventListener("message", ({ data }) => send({ kind: "port", port, value: data }));
    port1.addEventListener("close", () => {
      ports.delete(port);
      send({ kind: "port-closed", port });
    });
    port1.start();
    return port2;
  }
}

function isMessage(value: unknown): value is ToBridge {
  return typeof value === "object" && value !== null && "kind" in value;
}

/** Reports a listener's exception without affecting the other listeners. */
function guarded(task: () => void): void {
  try {
    task();
  } catch (error) {
    reportError(error);
  }
}

/** Pauses in the debugger until the shell, which alone can ask the browser, has set `path`. */
function pathOf(file: unknown): string {
  if (!(file instanceof File)) throw new TypeError("getPathForFile takes a File.");
  let path = "";
  // oxlint-disable-next-line no-debugger
  debugger;
  return path;
}

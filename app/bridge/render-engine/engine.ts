/**
 * NAME     engine: the surface `renderEngineBridge` of the hidden export page
 * PURPOSE  The page's only interface: it reads media by id and returns its output.
 * SCOPE    createRenderEngine
 * NOTES    Everything goes over one message port, which arrives once.
 */
import { maybeText } from "../coerce.ts";

type StartHandler = (spec: unknown, options: unknown) => void;
interface Waiting {
  resolve: (value: unknown) => void;
  reject: (error: Error) => void;
}
type Port = Pick<MessagePort, "postMessage" | "onmessage">;

export type RenderEngine = ReturnType<typeof createRenderEngine>["surface"];

export function createRenderEngine() {
  const waiting = new Map<unknown, Waiting>();
  const cancelHandlers: (() => void)[] = [];
  let port: Port | null = null;
  let lastId = 0;
  let onStart: StartHandler | null = null;
  let started: { spec: unknown; options: unknown } | null = null;

  function onMessage(message: Record<string, unknown>): void {
    if (message["type"] === "start") {
      started = { spec: message["spec"], options: message["opts"] ?? {} };
      onStart?.(started.spec, started.options);
    } else if (message["type"] === "cancel") {
      for (const cancel of cancelHandlers) cancel();
    } else {
      const call = waiting.get(message["id"]);
      waiting.delete(message["id"]);
      if (message["ok"] === true) call?.resolve(message["value"]);
      else call?.reject(new Error(maybeText()(message["error"]) || "refused"));
    }
  }

  function call(op: string, ...args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (!port) throw new Error("no port");
      const id = ++lastId;
      port.postMessage({ id, op, args });
      waiting.set(id, { resolve, reject });
    });
  }

  return {
    /** Only the first port is accepted. */
    takePort: (given: Port | undefined): void => {
      if (port || !given) return;
      port = given;
      port.onmessage = ({ data }) => onMessage(Object(data));
    },
    surface: Object.freeze({
      /** A start message that arrived earlier is delivered immediately. */
      onStart(handler: StartHandler): void {
        onStart = handler;
        if (started) handler(started.spec, started.options);
      },
      onCancel: (handler: () => void) => void cancelHandlers.push(handler),
      /** One line of the export's protocol. */
      emit: (line: unknown) => port?.postMessage({ op: "emit", args: [line] }),
      stat: (id: unknown) => call("stat", String(id)),
      read: (id: unknown, offset: number, length: number) =>
        call("read", String(id), Number(offset), Number(length)),
      checkOutput: (output?: { estimatedBytes?: number }) =>
        call("checkOutput", { estimatedBytes: Number(output?.estimatedBytes) || 0 }),
      writePayload: (bytes: Uint8Array) => call("writePayload", bytes),
      finish: (head: Uint8Array) => call("finish", head),
      exit: (code: number) => port?.postMessage({ op: "exit", args: [Number(code)] }),
    }),
  };
}

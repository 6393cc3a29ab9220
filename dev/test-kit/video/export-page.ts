/**
 * NAME     export-page: a fake of the hidden export page
 * PURPOSE  Export jobs run over the page's real bridge, without a browser.
 * SCOPE    Exports exportPage. Its `shell` serves `createWindowsAdapter` and EngineProcess.
 */
import { EventEmitter } from "node:events";
import { setImmediate as nextTurn } from "node:timers/promises";
import { createRenderEngine, type RenderEngine } from "#bridge/render-engine/engine.ts";
import type { EngineShell } from "#main/platform/windows/video/engine-process.ts";
import type { MessageEnd } from "#main/shell/contract.ts";

export interface ExportJob {
  engine: RenderEngine;
  /** The job's specification line. */
  spec: string;
  options: unknown;
  /** Whether the job has been cancelled. */
  cancelled: () => boolean;
}

class End implements MessageEnd {
  readonly port: MessagePort;
  constructor(port: MessagePort) {
    this.port = port;
  }
  postMessage(message: unknown): void {
    this.port.postMessage(message);
  }
  start(): void {
    this.port.start();
  }
  close(): void {
    this.port.close();
  }
  on(event: "message" | "close", listener: (event: { data: unknown }) => void): void {
    this.port.addEventListener(event, (heard) =>
      listener({ data: heard instanceof MessageEvent ? heard.data : undefined }),
    );
  }
}

/** Each job gets its own window, in which `play` acts as the page's script. */
export function exportPage(play: (job: ExportJob) => unknown) {
  const windows: PageWindow[] = [];

  class PageWindow extends EventEmitter {
    readonly bridge = createRenderEngine();
    readonly webContents = Object.assign(new EventEmitter(), {
      setWindowOpenHandler: () => undefined,
      postMessage: (_channel: string, _message: unknown, [end]: MessageEnd[] = []) =>
        this.bridge.takePort(end instanceof End ? end.port : undefined),
    });
    destroyed = false;

    constructor() {
      super();
      windows.push(this);
      const engine = this.bridge.surface;
      let isCancelled = false;
      engine.onCancel(() => void (isCancelled = true));
      engine.onStart(
        (spec, options) =>
          void play({ engine, spec: String(spec), options, cancelled: () => isCancelled }),
      );
    }
    async loadFile(): Promise<void> {
      await nextTurn(); // a real page loads asynchronously
    }
    destroy(): void {
      if (this.destroyed) return;
      this.destroyed = true;
      this.emit("closed");
    }
  }

  const shell: EngineShell = {
    BrowserWindow: PageWindow,
    MessageChannelMain: class {
      readonly port1: End;
      readonly port2: End;
      constructor() {
        const { port1, port2 } = new MessageChannel();
        this.port1 = new End(port1);
        this.port2 = new End(port2);
      }
    },
  };
  return { shell, windows };
}

/**
 * NAME     engine-process: one job of the export page, in the shape of a child process
 * PURPOSE  Code that drives the macOS exporter works unchanged: a job line in, lines out, an exit
 *          code.
 * SCOPE    EngineProcess, started by `spawnRender` and by the decode jobs; PORT_CHANNEL, ENGINE_PARTITION
 * NOTES    The page sits in a window that is never shown and speaks over one message port. Ending standard input cancels.
 */
import { EventEmitter } from "node:events";
import { PassThrough } from "node:stream";
import type { PushChannel } from "#bridge/channels.ts";
import { attempt, errorMessage } from "#main/shared/errors.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { isRecord, parseRecord } from "#main/shared/values.ts";
import type { MessageEnd, PageContents, Shell, ShellWindow } from "#main/shell/contract.ts";
import { readLines } from "../../lines.ts";
import type { HelperChild } from "../../types.ts";
import { type Media, openMedia } from "./media.ts";
import { createOutput, type Output } from "./output.ts";

export const PORT_CHANNEL: PushChannel = "render-engine:port";
/** In memory, and apart from every other session. */
export const ENGINE_PARTITION = "render-engine";
/**
 * Maximum length of an error text sent back to the page.
 */
const MAX_REASON = 120;

type EngineWindow = Pick<ShellWindow, "loadFile" | "destroy" | "on"> & {
  readonly webContents: Pick<PageContents, "on" | "postMessage" | "setWindowOpenHandler">;
};
/** The part of the desktop shell that a job needs. */
export interface EngineShell extends Pick<Shell, "MessageChannelMain"> {
  BrowserWindow: new (...options: ConstructorParameters<Shell["BrowserWindow"]>) => EngineWindow;
}

export interface EngineOptions {
  shell: EngineShell;
  page: string;
  bridge: string;
  /** Options sent to the page with its job. */
  start: { bedOnly: boolean; fontStandIns: Readonly<Record<string, string>> };
}

/**
 * The ids are looked up with whatever the page sends, hence the `unknown` keys.
 */
interface Job {
  media: ReadonlyMap<unknown, string>;
  /** Null for a job that writes nothing. */
  output: string | null;
}

/**
 * Serves one job and can't be reused: the stage moves from waiting to running to ended, or
 * straight to ended, and never back. The job line opens the window, the page's requests arrive at
 * `#serve`, and every way of finishing goes through `#end`.
 */
export class EngineProcess extends EventEmitter implements HelperChild {
  readonly stdin = new PassThrough();
  readonly stdout = new PassThrough();
  readonly stderr = new PassThrough();
  /** Null until the end, and after a kill. */
  exitCode: number | null = null;
  killed = false;

  readonly #options: EngineOptions;
  #stage: "waiting" | "running" | "ended" = "waiting";
  #media: Media | null = null;
  #output: Output | null = null;
  #window: EngineWindow | null = null;
  #port: MessageEnd | null = null;

  constructor(options: EngineOptions) {
    super();
    this.#options = options;
    readLines(this.stdin, (line) => this.#hear(line));
    this.stdin.once("end", () => this.#cancel());
  }

  /**
   * Returns false once the job is over. Otherwise files, port and window are closed before it
   * returns, while the exit and close events follow later.
   */
  kill(signal: NodeJS.Signals = "SIGTERM"): boolean {
    if (this.#stage === "ended") return false;
    this.killed = true;
    this.#end(null, signal);
    return true;
  }

  #hear(line: string): void {
    if (this.#stage === "running" && line.trim() === "cancel") this.#cancel();
    // Only the first line is taken as a job; later ones are ignored unless they say cancel.
    if (this.#stage !== "waiting") return;
    const job = readJob(line);
    if (!job) {
      // Said before `#end`, which closes standard output.
      this.#say({ type: "error", code: "spec_invalid", message: "the spec is not JSON" });
      return this.#end(1);
    }
    this.#stage = "running";
    // Media and output are ready before the window opens, so the page's first request can already
    // be answered.
    this.#media = openMedia(job.media);
    this.#output = job.output === null ? null : createOutput(job.output);
    try {
      this.#open(line);
    } catch {
      // Callers need an "error" listener, or Node throws at this point. The `#end` that follows
      // lets anyone waiting for "close" continue.
      this.emit("error", new Error("the exporter could not start"));
      this.#end(null);
    }
  }

  #open(job: string): void {
    const { shell, page, bridge, start } = this.#options;
    const window = new shell.BrowserWindow({
      show: false,
      width: 320,
      height: 240,
      skipTaskbar: true,
      webPreferences: {
        preload: bridge,
        partition: ENGINE_PARTITION,
        contextIsolation: true,
        nodeIntegration: false,
        sandbox: true,
        webSecurity: true,
        allowRunningInsecureContent: false,
        backgroundThrottling: false, // a hidden page's timers would be throttled
        spellcheck: false,
        devTools: false,
      },
    });
    // Stored right away so that `#end` can destroy the window even if a later step here throws.
    this.#window = window;
    const { port1, port2 } = new shell.MessageChannelMain();
    this.#port = port1;
    // The listener is attached before `start`, which begins delivery of queued messages.
    port1.on("message", ({ data }) => void this.#serve(data));
    port1.start();

    const { webContents } = window;
    webContents.on("will-navigate", (event) => event.preventDefault());
    webContents.setWindowOpenHandler(() => ({ action: "deny" }));
    webContents.on("render-process-gone", () => this.#fail("the exporter stopped"));
    // `#end` destroys the window as well; the stage is "ended" by then, so `#fail` ignores that
    // closing.
    window.on("closed", () => this.#fail("the exporter stopped"));
    window.loadFile(page).then(
      () => {
        // The job may have been killed while the page was loading.
        if (this.#stage === "ended") return;
        webContents.postMessage(PORT_CHANNEL, null, [port2]);
        port1.postMessage({ type: "start", spec: job, opts: start });
      },
      () => this.#fail("the exporter could not start"),
    );
  }

  /**
   * Answers one request. The reply repeats the request's id so that the page can match them up; a
   * request without an id is carried out but gets no reply.
   */
  async #serve(message: unknown): Promise<void> {
    if (this.#stage === "ended" || !isRecord(message)) return;
    const { id, op, args } = message;
    let reply: object;
    try {
      // The await belongs inside the try: a rejected read or write then becomes an error reply,
      // just like a thrown one.
      reply = { id, ok: true, value: await this.#do(op, Array.isArray(args) ? args : []) };
    } catch (error) {
      reply = { id, ok: false, error: cutText(errorMessage(error) || "failed", MAX_REASON) };
    }
    if (id !== undefined) this.#post(reply);
  }

  /** All that the page may ask for. */
  #do(op: unknown, args: readonly unknown[]): unknown {
    const [first, offset, length] = args;
    switch (op) {
      case "stat":
        return this.#media?.stat(first);
      case "read":
        return this.#media?.read(first, offset, length);
      case "checkOutput":
        return (
          this.#output?.check(isRecord(first) ? first["estimatedBytes"] : 0) ?? {
            ok: false,
            code: "out_unwritable",
            message: "this job writes nothing",
          }
        );
      case "writePayload":
        return this.#written().append(first);
      case "finish":
        return this.#written().finish(first);
      case "emit":
        // Values that aren't records are dropped, so standard output carries one JSON object per
        // line.
        return isRecord(first) ? this.#say(first) : undefined;
      case "exit":
        // Anything but an integer counts as a failure, so NaN or a missing code exits with 1.
        return this.#end(typeof first === "number" && Number.isInteger(first) ? first : 1);
      default:
        throw new Error("unknown");
    }
  }

  #written(): Output {
    if (!this.#output) throw new Error("no payload");
    return this.#output;
  }

  #say(line: object): void {
    if (this.#stage !== "ended") this.stdout.write(`${JSON.stringify(line)}\n`);
  }

  #post(message: object): void {
    if (this.#stage !== "ended") attempt(() => this.#port?.postMessage(message));
  }

  #cancel(): void {
    // Only a request: the job keeps running until the page exits with a code of its choice or is
    // killed. Before a job line has arrived, it does nothing.
    if (this.#stage === "running") this.#post({ type: "cancel" });
  }

  #fail(message: string): void {
    if (this.#stage === "ended") return;
    this.stderr.write(`${message}\n`);
    this.#end(1);
  }

  #end(code: number | null, signal: NodeJS.Signals | null = null): void {
    if (this.#stage === "ended") return;
    // Set before anything is closed, so that events caused by the closing find the job ended and
    // can't run this twice.
    this.#stage = "ended";
    this.exitCode = code;
    this.#output?.close();
    this.#media?.close();
    attempt(() => this.#port?.close());
    attempt(() => this.#window?.destroy());
    this.stdout.end();
    this.stderr.end();
    // Deferred so that a caller can still add listeners right after `kill`. As with a Node child
    // process, "exit" comes before "close".
    setImmediate(() => {
      this.emit("exit", code, signal);
      this.emit("close", code, signal);
    });
  }
}

/**
 * Null means that no job can be started: the line isn't a record, has no media list, or lacks an
 * output path that its kind needs.
 */
function readJob(line: string): Job | null {
  const job = parseRecord(line);
  if (!job || !Array.isArray(job["media"])) return null;
  const media = new Map<unknown, string>();
  for (const one of job["media"]) {
    const { id, file } = isRecord(one) ? one : {};
    // If an id occurs twice, the later file replaces the earlier one.
    if (typeof id === "string" && typeof file === "string") media.set(id, file);
  }
  // A probe never writes, so an output named in its line is ignored.
  if (job["op"] === "probe") return { media, output: null };
  const output = isRecord(job["output"]) ? job["output"]["file"] : undefined;
  return typeof output === "string" ? { media, output } : null;
}

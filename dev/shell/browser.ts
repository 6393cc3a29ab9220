/**
 * NAME     browser: starts a headless Chromium and speaks the DevTools protocol to it
 * PURPOSE  Commands and events go over a pipe, which no other process can open.
 * SCOPE    Exports startBrowser. A CdpSession is a protocol session with the browser or with one page, frame or worker.
 */
import { spawn, type ChildProcess } from "node:child_process";
import { EventEmitter } from "node:events";
import { cpSync, existsSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Readable, Writable } from "node:stream";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping.js";
import { findChromium } from "../../tools/find-chromium.mjs";

export { findChromium };

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;
export type Command = keyof Commands;

export interface CdpSession {
  send<C extends Command>(
    command: C,
    ...params: Commands[C]["paramsType"]
  ): Promise<Commands[C]["returnType"]>;
  on<E extends keyof Events>(event: E, listener: (...payload: Events[E]) => void): () => void;
  /** Returns the session of an attached page, frame or worker. */
  session(id: string): CdpSession;
}

export interface Browser extends CdpSession {
  /** A Chromium without windows opens no microphone. Its pages need test devices of their own. */
  readonly needsMicrophones: boolean;
  readonly gone: Promise<void>;
  quit(): Promise<void>;
}

export interface BrowserOptions {
  executable?: string;
  /** Pages may open this computer's real microphone. */
  ownMicrophone?: boolean;
  /** Keeps the pages' local storage in this folder between runs. */
  storage?: string;
  onCrash?: () => void;
}

export const BROWSER_GONE = "the browser has gone";
const QUIT_MS = 5000;
/** Audio and drawing run in the browser's process, and the zygote that would fork theirs does not start. Tried on Linux only. */
const FEWER_PROCESSES_ON_LINUX = [
  "--disable-features=AudioServiceOutOfProcess",
  "--in-process-gpu",
  "--no-unsandboxed-zygote",
];
/** In a browser profile. */
const LOCAL_STORAGE = join("Default", "Local Storage");

export async function startBrowser(options: BrowserOptions = {}): Promise<Browser> {
  const program = options.executable ?? findChromium();
  if (!program)
    throw new Error("No Chromium, Chrome or Edge found. Install one, or set OTTERVALE_CHROMIUM.");
  const profile = mkdtempSync(join(tmpdir(), "ottervale-pages-"));
  const { storage } = options;
  // Copied, not used in place: a second launch on the same data folder has a browser of its own.
  if (storage && existsSync(storage))
    cpSync(storage, join(profile, LOCAL_STORAGE), { recursive: true });
  const child = spawn(program, [...flags(options), `--user-data-dir=${profile}`], {
    stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
    env: { ...process.env, DISPLAY: undefined }, // WebGL fails when it names an X server that does not run
    detached: true, // Ctrl+C in the terminal would end it before the app has quit
  });
  const pipe = new Pipe(child);
  const clean = () =>
    rmSync(profile, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
  const gone = new Promise<void>((done) => {
    child.once("error", () => done());
    child.once("exit", () => done());
  }).then(() => {
    pipe.end();
    const hasCrashed = pipe.state === "gone";
    if (storage && !hasCrashed) keepStorage(join(profile, LOCAL_STORAGE), storage);
    clean();
    if (hasCrashed) options.onCrash?.();
  });
  // Do not leave the browser running if this process exits without quitting it.
  const kill = () => {
    child.kill("SIGKILL");
    clean();
  };
  process.once("exit", kill);
  const root = pipe.wire();
  const { product } = await root.send("Browser.getVersion");
  return {
    ...root,
    needsMicrophones: product.startsWith("HeadlessChrome/") && !options.ownMicrophone,
    gone,
    async quit() {
      pipe.close();
      const timer = setTimeout(() => child.kill("SIGKILL"), QUIT_MS);
      await gone;
      clearTimeout(timer);
      process.removeListener("exit", kill);
    },
  };
}

function keepStorage(from: string, to: string): void {
  if (!existsSync(from)) return;
  rmSync(to, { recursive: true, force: true });
  cpSync(from, to, { recursive: true });
}

function flags({ ownMicrophone }: BrowserOptions): string[] {
  return [
    "--remote-debugging-pipe",
    "--headless=new",
    "--no-startup-window",
    "--no-first-run",
    "--no-default-browser-check",
    "--password-store=basic",
    // No network: host names do not resolve, and background requests are off.
    "--host-resolver-rules=MAP * ~NOTFOUND",
    "--webrtc-ip-handling-policy=disable_non_proxied_udp",
    "--disable-quic",
    "--disable-background-networking",
    "--disable-component-update",
    "--disable-sync",
    "--disable-extensions",
    // One process fewer for each launch.
    "--enable-features=NetworkServiceInProcess2",
    ...(process.platform === "linux" ? FEWER_PROCESSES_ON_LINUX : []),
    // Rendering, audio and timers behave as in Electron.
    "--disable-gpu",
    "--enable-unsafe-swiftshader",
    "--hide-scrollbars",
    "--font-render-hinting=slight", // what a Chromium with windows takes from the system
    "--disable-renderer-backgrounding",
    "--disable-backgrounding-occluded-windows",
    "--autoplay-policy=no-user-gesture-required",
    ...(ownMicrophone ? [] : ["--use-fake-device-for-media-stream"]),
    ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
  ];
}

interface Pending {
  sessionId: string;
  command: string;
  done(result: unknown): void;
  fail(error: Error): void;
}
interface Message {
  id?: number;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
  sessionId?: string;
}

/** Messages are JSON strings, each terminated by a zero byte. */
class Pipe {
  state: "open" | "closing" | "gone" = "open";
  readonly #out: Writable;
  readonly #pending = new Map<number, Pending>();
  readonly #events = new Map<string, EventEmitter>();
  #last = 0;
  #parts: Buffer[] = [];

  constructor(child: ChildProcess) {
    const [, , , out, incoming] = child.stdio;
    if (!(out instanceof Writable) || !(incoming instanceof Readable))
      throw new Error("Chromium was started without its pipes");
    this.#out = out;
    out.on("error", () => undefined);
    incoming.on("error", () => undefined);
    incoming.on("data", (chunk: Buffer) => this.#receive(chunk));
  }

  wire(sessionId = ""): CdpSession {
    return {
      send: (command, ...[params]) =>
        new Promise((done, fail) => {
          if (this.state === "gone") return fail(new Error(`${command}: ${BROWSER_GONE}`));
          const id = ++this.#last;
          if (this.state === "open") this.#pending.set(id, { sessionId, command, done, fail });
          const message = { id, method: command, params, ...(sessionId ? { sessionId } : {}) };
          this.#out.write(`${JSON.stringify(message)}\0`);
        }),
      on: (event, listener) => {
        const emitter = this.#emitterFor(sessionId);
        emitter.on(event, listener);
        return () => void emitter.off(event, listener);
      },
      session: (id) => this.wire(id),
    };
  }

  /** Closes the browser. Whatever is still in progress is no error then, so its commands never settle. */
  close(): void {
    this.state = "closing";
    this.#pending.clear();
    void this.wire().send("Browser.close");
  }

  /** Called once the browser's process has exited. */
  end(): void {
    if (this.state === "closing") return;
    this.state = "gone";
    this.#rejectPending(BROWSER_GONE);
  }

  /** Rejects pending commands. The browser never responds to those of a page that has closed or crashed. */
  #rejectPending(why: string, sessionId?: string): void {
    for (const [id, asked] of this.#pending) {
      if (sessionId !== undefined && asked.sessionId !== sessionId) continue;
      this.#pending.delete(id);
      asked.fail(new Error(`${asked.command}: ${why}`));
    }
  }

  #emitterFor(sessionId: string): EventEmitter {
    const known = this.#events.get(sessionId);
    if (known) return known;
    const made = new EventEmitter().setMaxListeners(0);
    this.#events.set(sessionId, made);
    return made;
  }

  #receive(chunk: Buffer): void {
    for (let from = 0; ;) {
      const end = chunk.indexOf(0, from);
      if (end < 0) return void this.#parts.push(chunk.subarray(from));
      const text = Buffer.concat([...this.#parts, chunk.subarray(from, end)]).toString();
      this.#parts = [];
      from = end + 1;
      this.#dispatch(JSON.parse(text));
    }
  }

  #dispatch(message: Message): void {
    if (message.id === undefined) {
      if (message.method === "Target.detachedFromTarget") this.#forget(message.params);
      if (message.method === "Inspector.targetCrashed")
        this.#rejectPending("the page has crashed", message.sessionId ?? "");
      const emitter = this.#events.get(message.sessionId ?? "");
      if (message.method) emitter?.emit(message.method, message.params);
      return;
    }
    const asked = this.#pending.get(message.id);
    this.#pending.delete(message.id);
    if (message.error) asked?.fail(new Error(`${asked.command}: ${message.error.message}`));
    else asked?.done(message.result);
  }

  #forget(params: unknown): void {
    if (typeof params !== "object" || !params || !("sessionId" in params)) return;
    const sessionId = String(params.sessionId);
    this.#rejectPending("the page has closed", sessionId);
    setImmediate(() => this.#events.delete(sessionId));
  }
}

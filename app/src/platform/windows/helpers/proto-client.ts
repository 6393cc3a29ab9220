/**
 * NAME     proto-client: the adapter's side of helper protocol 1
 * PURPOSE  A native helper that is missing, modified, late, silent or dead gives an error result,
 *          never an exception.
 * SCOPE    createProtoClient, one for each long-lived Windows helper
 * NOTES    One JSON object a line: `req`, `cancel` and `bye` go out, `hello`, `res` and `evt` come
 *          in. Nothing that a helper prints is ever logged.
 */
import type { ChildProcess } from "node:child_process";
import type { Writable } from "node:stream";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { deferred } from "#main/shared/async.ts";
import { isRecord, parseRecord, type UnknownRecord } from "#main/shared/values.ts";
import { helperDeadline, type PlatformIo } from "../../io.ts";
import { readLines } from "../../lines.ts";

export const PROTO = 1;
export const HELLO_TIMEOUT_MS = 3000;
/** The helper bounds its own work by the deadline; its answer may take this much longer to arrive. */
export const GRACE_MS = 250;
/** A shared helper may stay silent for as long as a fresh one takes to greet. */
export const SILENT_MS = HELLO_TIMEOUT_MS;
const DEFAULT_DEADLINE_MS = 5000;
const MAX_DEADLINE_MS = 600_000;
/** In characters. */
const MAX_LINE = 4 * 1024 * 1024;

/** The client's own error codes. A helper adds its refusals. */
export type ClientCode =
  | "binary-missing"
  | "integrity"
  | "spawn-failed"
  | "helper-proto-mismatch"
  | "exit"
  | "timeout"
  | "aborted"
  | "unsupported"
  | "internal";
export interface HelperRefusal {
  ok: false;
  code: string;
  message?: string;
  detail?: string;
}
export type HelperReply = { ok: true; data?: unknown } | HelperRefusal;
export type HelperStart = { ok: true } | HelperRefusal;
/** The helper's hello message; one object per process. */
export type HelperHello = Readonly<UnknownRecord & { caps: readonly string[] }>;

export interface RequestOptions {
  deadlineMs?: number | undefined;
  signal?: AbortSignal | undefined;
}
export interface ProtoClient {
  /** Starts the helper when none runs. Never rejects. */
  request(verb: string, args?: object, options?: RequestOptions): Promise<HelperReply>;
  startNow(): { ok: true; ready: Promise<HelperStart> } | HelperRefusal;
  /** Of the running process; null until it has greeted. */
  hello(): HelperHello | null;
  /** Asks the helper to exit. Pending requests resolve with "exit". */
  close(): void;
  /** Returns an unsubscribe function, as `onExit` does. */
  onEvent(listener: (name: string, data: unknown, id: unknown) => void): () => void;
  /** Fires when a process exits or is stopped without `close`. `greeted`: it had sent its hello. */
  onExit(listener: (end: { code: string; greeted: boolean }) => void): () => void;
}
export interface ProtoClientDeps {
  path: () => string | null;
  verify: PlatformIo["verifyHash"];
  spawn: PlatformIo["spawn"];
  clock: Pick<Clock, "after">;
  /** The name that its hello must carry. */
  helper?: string;
  /**
   * For a shared helper: it is stopped only after this long a silence with no other request
   * pending. Without this, the first late request stops it.
   */
  silentMs?: number;
}

interface Running {
  readonly child: ChildProcess;
  readonly stdin: Writable;
  readonly ready: Promise<HelperStart>;
  greet: (start: HelperStart) => void;
  hello: HelperHello | null;
  /** Resolvers of pending requests, by id. */
  readonly pending: Map<number, (reply: HelperReply) => void>;
  /** Count of replies, including late ones. Each is a sign of life. */
  replies: number;
  /** The first request that ran late since the last reply. */
  firstLate: { id: number; replies: number } | null;
  /** Cancel functions of the pending liveness checks. */
  readonly timers: Set<() => void>;
}

export function createProtoClient(deps: ProtoClientDeps): ProtoClient {
  const { clock, silentMs = 0 } = deps;
  let running: Running | null = null;
  let lastId = 0;
  const eventListeners = new Set<Parameters<ProtoClient["onEvent"]>[0]>();
  const exitListeners = new Set<Parameters<ProtoClient["onExit"]>[0]>();

  function startNow(): ReturnType<ProtoClient["startNow"]> {
    if (running) return { ok: true, ready: running.ready };
    const path = attempt(deps.path);
    if (!path) return refuse("binary-missing");
    if (attempt(() => deps.verify(path)) !== true) return refuse("integrity");
    const child = attempt(() => deps.spawn(path, [], { stdio: "pipe", windowsHide: true }));
    if (!child?.stdin || !child.stdout) {
      child?.kill();
      return refuse("spawn-failed");
    }

    const start = deferred<HelperStart>();
    const self: Running = {
      child,
      stdin: child.stdin,
      ready: start.promise,
      greet: (answer) => start.resolve(answer),
      hello: null,
      pending: new Map(),
      replies: 0,
      firstLate: null,
      timers: new Set(),
    };
    running = self;
    later(self, helperDeadline(HELLO_TIMEOUT_MS), () => self.hello ?? stop(self, "spawn-failed"));
    readLines(child.stdout, (line) => onLine(self, line), {
      chars: MAX_LINE,
      passed: () => stop(self, "exit"),
    });
    child.stderr?.resume();
    child.stdin.on("error", () => undefined); // the exit handler reports the failure
    const ended = () => stop(self, self.hello ? "exit" : "spawn-failed");
    child.on("error", ended);
    child.on("close", ended);
    return { ok: true, ready: self.ready };
  }

  function onLine(self: Running, line: string): void {
    const message = self === running && parseRecord(line);
    if (!message) return;
    if (message["t"] === "hello" && !self.hello) {
      self.hello = readHello(message, deps.helper);
      if (self.hello) self.greet({ ok: true });
      else stop(self, "helper-proto-mismatch");
    }
    const { name, data, id } = message;
    if (message["t"] === "res") {
      self.replies += 1;
      if (typeof id === "number") self.pending.get(id)?.(readReply(message));
    }
    if (message["t"] !== "evt" || typeof name !== "string") return;
    for (const listener of eventListeners) attempt(() => listener(name, data, id));
  }

  async function request(
    verb: string,
    args: object = {},
    { deadlineMs = 0, signal }: RequestOptions = {},
  ): Promise<HelperReply> {
    if (signal?.aborted) return refuse("aborted");
    const start = startNow();
    if (!start.ok) return start;
    if (!running?.hello) {
      const ready = await startUnless(start.ready, signal);
      if (!ready.ok) return ready;
    }
    const self = running;
    if (signal?.aborted) return refuse("aborted");
    if (!self?.hello) return refuse("exit");
    if (!self.hello.caps.includes(verb)) return refuse("unsupported");

    const id = ++lastId;
    const bound = deadlineMs > 0 ? deadlineMs : DEFAULT_DEADLINE_MS;
    const deadline = Math.min(Math.max(1, Math.round(bound)), MAX_DEADLINE_MS);
    return new Promise((resolve) => {
      const settle = (reply: HelperReply) => {
        self.pending.delete(id);
        cancelTimer();
        signal?.removeEventListener("abort", abort);
        resolve(reply);
      };
      const abort = () => {
        settle(refuse("aborted"));
        write(self, { t: "cancel", id });
      };
      const cancelTimer = clock.after(helperDeadline(deadline + GRACE_MS), () => {
        settle(refuse("timeout"));
        judge(self, id);
      });
      signal?.addEventListener("abort", abort);
      self.pending.set(id, settle);
      if (!write(self, { t: "req", id, verb, args, deadlineMs: deadline })) stop(self, "exit");
    });
  }

  /** After a late request, checks whether the helper is still responsive. */
  function judge(self: Running, id: number): void {
    if (silentMs <= 0) return stop(self, "exit");
    write(self, { t: "cancel", id });
    const before = self.replies;
    const earlier = self.firstLate?.replies === before ? self.firstLate : null;
    if (!earlier) self.firstLate = { id, replies: before };
    later(self, silentMs, () => {
      if (self.replies !== before) return;
      // Other pending requests have their own deadlines, which check again. But after two late requests, newer ones
      // no longer count: a caller that keeps asking would keep a hung helper for ever.
      const mayBeAtWork = [...self.pending.keys()].some((one) => !earlier || one < earlier.id);
      if (!mayBeAtWork) stop(self, "exit");
    });
  }

  function write(self: Running, message: object): boolean {
    if (self !== running || !self.stdin.writable) return false;
    self.stdin.write(`${JSON.stringify(message)}\n`);
    return true;
  }

  function later(self: Running, ms: number, task: () => unknown): void {
    const cancel = clock.after(ms, () => {
      self.timers.delete(cancel);
      task();
    });
    self.timers.add(cancel);
  }

  function forget(self: Running, code: ClientCode): void {
    running = null;
    for (const cancel of self.timers) cancel();
    self.greet(refuse(code)); // no effect if the hello has already arrived
    for (const settle of self.pending.values()) settle(refuse(code));
  }

  function stop(self: Running, code: ClientCode): void {
    if (self !== running) return;
    forget(self, code);
    self.child.kill();
    const end = { code, greeted: self.hello !== null };
    const notified = [...exitListeners]; // listeners added from now on belong to the next process
    for (const listener of notified) attempt(() => listener(end));
  }

  return {
    request,
    startNow,
    hello: () => running?.hello ?? null,
    close() {
      if (!running) return;
      write(running, { t: "bye" });
      running.stdin.end();
      forget(running, "exit");
    },
    onEvent: (listener) => listen(eventListeners, listener),
    onExit: (listener) => listen(exitListeners, listener),
  };
}

function listen<Listener>(listeners: Set<Listener>, listener: Listener): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

function refuse(code: ClientCode): HelperRefusal {
  return { ok: false, code };
}

function readHello(message: UnknownRecord, helper: string | undefined): HelperHello | null {
  const { proto, caps } = message;
  if (proto !== PROTO || !Array.isArray(caps)) return null;
  if (helper !== undefined && message["helper"] !== helper) return null;
  return { ...message, caps: caps.filter((verb) => typeof verb === "string") };
}

function readReply(message: UnknownRecord): HelperReply {
  if (message["ok"] === true) return { ok: true, data: message["data"] };
  const error = isRecord(message["error"]) ? message["error"] : {};
  const { code, message: words, detail } = error;
  return {
    ok: false,
    code: typeof code === "string" ? code : "internal",
    ...(typeof words === "string" ? { message: words } : {}),
    ...(typeof detail === "string" ? { detail } : {}),
  };
}

/** Aborting stops only this caller's wait; the start continues. */
function startUnless(
  start: Promise<HelperStart>,
  signal: AbortSignal | undefined,
): Promise<HelperStart> {
  if (!signal) return start;
  const first = deferred<HelperStart>();
  const abort = () => first.resolve(refuse("aborted"));
  signal.addEventListener("abort", abort);
  void start.then((greeted) => first.resolve(greeted));
  return first.promise.finally(() => signal.removeEventListener("abort", abort));
}

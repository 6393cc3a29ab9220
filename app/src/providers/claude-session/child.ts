/**
 * NAME     child: one process of the coding tool
 * PURPOSE  Passes the system prompt in a private file, runs the process in an empty folder, and
 *          makes sure that it ends.
 * SCOPE    createChildren; eachEvent parses a child's streamed output
 */
import type { ChildProcess, SpawnOptions } from "node:child_process";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { parseRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { Posture } from "./flags.ts";
import type { PrivateFolders } from "./private-folders.ts";

/** Delay between SIGTERM and SIGKILL. */
const SIGKILL_AFTER_MS = 2_000;
/** UTF-16 units of standard error to keep. The last lines say what went wrong. */
const STDERR_TAIL_MAX = 4_000;

export interface ChildSpec {
  cliPath: string;
  /** Builds the arguments, given the flags that pass the system prompt. */
  args: (systemFlags: readonly string[]) => string[];
  posture: Posture;
  system: string;
}
export interface Ended {
  code: number | null;
  /** It could not start, or failed otherwise. */
  error: Error | null;
  /** The end of what it wrote to standard error. */
  stderr: string;
}
export interface ChildListener {
  /** Receives standard output in arbitrary chunks, never split inside a character. */
  output(text: string): void;
  /** Called once, after the last output. */
  ended(how: Ended): void;
}
export interface ToolChild {
  readonly pid: number | undefined;
  readonly env: Readonly<Record<string, string>>;
  /** Null while it runs. */
  readonly ended: Ended | null;
  /** Attaches the listener and replays any earlier output. */
  listen(listener: ChildListener): void;
  /** Returns false when the text was buffered because the child is not reading yet. */
  write(text: string): boolean;
  endInput(): void;
  /** Sends SIGTERM, then SIGKILL. */
  stop(): void;
}
export type StartChild = (spec: ChildSpec) => ToolChild;
export type Spawn = (
  program: string,
  args: readonly string[],
  options: SpawnOptions,
) => ChildProcess;

interface Deps {
  spawnFn: Spawn;
  clock: Pick<Clock, "after">;
  folders: PrivateFolders;
  cliEnvFor: (posture: Posture) => Record<string, string>;
}

export function createChildren({ spawnFn, clock, folders, cliEnvFor }: Deps): {
  start: StartChild;
  stopAll: () => void;
} {
  const running = new Map<ToolChild, ChildProcess>();
  /** Kills every child at exit, without a grace period. */
  const killAll = (): void => {
    for (const child of running.values()) attempt(() => child.kill("SIGKILL"));
  };

  function start({ cliPath, args, posture, system }: ChildSpec): ToolChild {
    const env = cliEnvFor(posture);
    const { file: systemFile, dir: systemDir } =
      (system && folders.writeSystemPromptFile(system)) || {};
    // a prompt visible in the process list is better than no answer
    const inline = system ? ["--append-system-prompt", system] : [];
    const told = systemFile ? ["--append-system-prompt-file", systemFile] : inline;
    const forget = (): void => {
      if (systemDir) folders.removeSystemPromptDir(systemDir);
    };
    let child: ChildProcess;
    try {
      const cwd = folders.ensureCliCwd();
      child = spawnFn(cliPath, args(told), { env, cwd, stdio: "pipe", windowsHide: true });
    } catch (error) {
      forget();
      throw error;
    }

    let listener: ChildListener | null = null;
    let early = "";
    let stderr = "";
    let ended: Ended | null = null;
    let cancelKill = (): void => undefined;

    function end(code: number | null, error: Error | null): void {
      if (ended) return;
      ended = { code, error, stderr };
      running.delete(tool);
      if (running.size === 0) process.off("exit", killAll);
      cancelKill();
      forget();
      listener?.ended(ended);
    }
    child.stdout?.setEncoding("utf8").on("data", (text: string) => {
      if (listener) listener.output(text);
      else early += text;
    });
    child.stderr?.setEncoding("utf8").on("data", (text: string) => {
      stderr = (stderr + text).slice(-STDERR_TAIL_MAX);
    });
    child.stdin?.on("error", () => undefined); // the exit status is more informative
    child.on("error", (error) => end(null, error));
    child.on("close", (code) => end(code, null));

    const tool: ToolChild = {
      pid: child.pid,
      env,
      get ended() {
        return ended;
      },
      listen(given) {
        listener = given;
        if (early) given.output(early);
        early = "";
        if (ended) given.ended(ended);
      },
      write: (text) => child.stdin?.write(text) ?? false,
      endInput: () => void child.stdin?.end(),
      stop() {
        forget();
        if (ended) return;
        cancelKill();
        cancelKill = killChild(child, clock);
      },
    };
    if (running.size === 0) process.on("exit", killAll);
    running.set(tool, child);
    return tool;
  }

  return {
    start,
    stopAll() {
      for (const tool of running.keys()) tool.stop();
    },
  };
}

/** Asks the child to end, and kills it if it does not. Returns a function that spares it the kill. */
function killChild(child: ChildProcess, clock: Pick<Clock, "after">): () => void {
  child.stdin?.end();
  attempt(() => child.kill("SIGTERM"));
  return clock.after(SIGKILL_AFTER_MS, () => void attempt(() => child.kill("SIGKILL")));
}

/** Returns an output listener that parses each complete JSON line as one event. */
export function eachEvent(take: (event: UnknownRecord) => void): (text: string) => void {
  let rest = "";
  return (text) => {
    const lines = (rest + text).split("\n");
    rest = lines.pop() ?? "";
    for (const line of lines) {
      const event = parseRecord(line);
      if (event) take(event);
    }
  };
}

/**
 * NAME     child: one process of the coding tool
 * PURPOSE  it gets the system text in a private file, works in an empty folder, and is gone when it should be
 * SCOPE    createChildren; eachEvent reads what a streamed child says
 */
import type { ChildProcess, SpawnOptions } from "node:child_process";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { parseRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { Posture } from "./flags.ts";
import type { PrivateFolders } from "./private-folders.ts";

/** Between the request to end and the end. */
const SIGKILL_AFTER_MS = 2_000;
/** UTF-16 units of its complaints; the last lines say what went wrong. */
const COMPLAINT_MAX = 4_000;

export interface ChildSpec {
  cliPath: string;
  /** Given the flags that bring it the system text. */
  args: (systemFlags: readonly string[]) => string[];
  posture: Posture;
  system: string;
}
export interface Ended {
  code: number | null;
  /** It could not start, or failed otherwise. */
  error: Error | null;
  /** The end of what it wrote to standard error. */
  complaint: string;
}
export interface ChildListener {
  /** Cut anywhere, but never within a character. */
  said(text: string): void;
  /** Once, after its last word. */
  ended(how: Ended): void;
}
export interface ToolChild {
  readonly pid: number | undefined;
  readonly env: Readonly<Record<string, string>>;
  /** Null while it runs. */
  readonly ended: Ended | null;
  /** Hears all from its first word on, also what came before. */
  listen(listener: ChildListener): void;
  /** False when it must be held in memory until the child reads on. */
  write(text: string): boolean;
  endInput(): void;
  /** Asks it to end, then makes it. */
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
  /** However the app ends, and whatever time a child was given. */
  const killAll = (): void => {
    for (const child of running.values()) attempt(() => child.kill("SIGKILL"));
  };

  function start({ cliPath, args, posture, system }: ChildSpec): ToolChild {
    const env = cliEnvFor(posture);
    const { file: systemFile, dir: systemDir } =
      (system && folders.writeSystemPromptFile(system)) || {};
    // a readable list of processes is better than no answer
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
    let complaint = "";
    let ended: Ended | null = null;
    let cancelKill = (): void => undefined;

    function end(code: number | null, error: Error | null): void {
      if (ended) return;
      ended = { code, error, complaint };
      running.delete(tool);
      if (running.size === 0) process.off("exit", killAll);
      cancelKill();
      forget();
      listener?.ended(ended);
    }
    child.stdout?.setEncoding("utf8").on("data", (text: string) => {
      if (listener) listener.said(text);
      else early += text;
    });
    child.stderr?.setEncoding("utf8").on("data", (text: string) => {
      complaint = (complaint + text).slice(-COMPLAINT_MAX);
    });
    child.stdin?.on("error", () => undefined); // its end says more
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
        if (early) given.said(early);
        early = "";
        if (ended) given.ended(ended);
      },
      write: (text) => child.stdin?.write(text) ?? false,
      endInput: () => void child.stdin?.end(),
      stop() {
        forget();
        if (ended) return;
        child.stdin?.end();
        attempt(() => child.kill("SIGTERM"));
        cancelKill();
        cancelKill = clock.after(SIGKILL_AFTER_MS, () => void attempt(() => child.kill("SIGKILL")));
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

/** For `said`: each whole line that holds a record is one event. */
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

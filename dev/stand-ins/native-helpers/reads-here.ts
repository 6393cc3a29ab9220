/**
 * NAME     reads-here: answers the helpers' reads without a process
 * PURPOSE  A task reads the screen some fifty times, and forking the process that holds app and desktop costs far more than a
 *          read.
 * SCOPE    answerReadsHere, for a process that runs both
 * NOTES    Replaces Node's `spawn`. What the app starts by `execFile` stays a process.
 */
import childProcess, { ChildProcess, type SpawnOptions } from "node:child_process";
import { syncBuiltinESMExports } from "node:module";
import { basename } from "node:path";
import { PassThrough } from "node:stream";
import type { DesktopServer } from "#dev/desktop/serve.ts";

/** Above the ids that Linux gives. */
const NO_PROCESS = 2 ** 22 + 1;

/** `bin` is the folder of the installed stand-ins. Returns a function that restores `spawn`. */
export function answerReadsHere(bin: string, desk: Pick<DesktopServer, "read">): () => void {
  const { spawn } = childProcess;
  const replaceSpawn = (by: typeof spawn) => {
    childProcess.spawn = by;
    syncBuiltinESMExports();
  };
  const readOrSpawn = (program: string, args: readonly string[] = [], options: SpawnOptions = {}) =>
    (program.startsWith(bin) && startRead(desk, program, args, options)) ||
    spawn(program, args, options);
  replaceSpawn(readOrSpawn as typeof spawn);
  return () => replaceSpawn(spawn);
}

/** Returns null if it is no read. */
function startRead(
  desk: Pick<DesktopServer, "read">,
  program: string,
  args: readonly string[],
  { signal, timeout }: SpawnOptions,
): ChildProcess | null {
  const answer = desk.read(basename(program, ".exe"), args);
  if (!answer) return null;
  const [stdout, stderr] = [new PassThrough(), new PassThrough()];
  let isOver = false;
  function end(code: number | null, by: NodeJS.Signals | null, printed = ""): boolean {
    if (isOver) return false;
    isOver = true;
    clearTimeout(timer);
    signal?.removeEventListener("abort", abort);
    stderr.resume().end();
    stdout.once("end", () => child.emit("close", code, by));
    stdout.resume().end(printed);
    child.emit("exit", code, by);
    return true;
  }
  const abort = () => {
    const error = Object.assign(new Error("The operation was aborted"), { code: "ABORT_ERR" });
    if (end(null, "SIGTERM")) child.emit("error", Object.assign(error, { name: "AbortError" }));
  };
  const kill = (by: NodeJS.Signals = "SIGTERM") => end(null, by);
  const child = Object.assign(new ChildProcess(), {
    pid: NO_PROCESS,
    stdin: null,
    stdout,
    stderr,
    kill,
  });
  const timer = timeout ? setTimeout(kill, timeout) : undefined;
  if (signal?.aborted) process.nextTick(abort);
  else signal?.addEventListener("abort", abort, { once: true });
  answer.then(
    (text) => {
      const [code = ""] = text.split("\n", 1);
      end(Number(code || 1), null, text.slice(code.length + 1));
    },
    () => end(1, null),
  );
  return child;
}

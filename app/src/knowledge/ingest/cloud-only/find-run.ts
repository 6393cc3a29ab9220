/**
 * NAME     find-run: one run of the system's `find` over folders that may be only in the cloud
 * PURPOSE  `find` reads a folder's flags without entering it, so nothing is downloaded.
 * SCOPE    Exports runFind, runFindSync, refusedIn, flagged and isPlainPath, for cloud-only/index.ts.
 */
import { spawn, spawnSync } from "node:child_process";
import { isAbsolute } from "node:path";
import { toolAt } from "#main/platform/io.ts";

/** The tool reports a folder that it may not list in these words. */
const REFUSED = /^find: (.+): (?:Permission denied|Operation not permitted)$/gm;
const TOOL_ENV = { LC_ALL: "C", PATH: "/usr/bin:/bin" };
const MAX_ERROR_CHARS = 256 * 1024;
const MAX_OUTPUT_BYTES = 64 * 1024 * 1024;

/** How `find` is told to pick folders whose content is only in the cloud. */
export const flagged = ["-flags", "+dataless", "-prune"] as const;

export interface FindRun {
  readonly ended: "closed" | "stopped" | "timed-out" | "failed";
  /** -1 if a signal ended it. */
  readonly status: number;
  readonly errors: string;
}

/** `find` would take a path that starts otherwise for an option. */
export function isPlainPath(path: unknown): path is string {
  return typeof path === "string" && isAbsolute(path) && !path.includes("\0");
}

/** `onPath` returns true to stop the run. A run that did not end by itself is killed, and not waited for. */
export function runFind(
  find: string,
  args: readonly string[],
  { deadline, onPath }: { deadline: number; onPath: (path: string) => boolean },
): Promise<FindRun> {
  const left = deadline - Date.now();
  if (left <= 0) return Promise.resolve({ ended: "timed-out", status: -1, errors: "" });
  return new Promise((resolve) => {
    const child = spawn(toolAt(find), args, {
      cwd: "/",
      env: { ...process.env, ...TOOL_ENV },
      stdio: ["ignore", "pipe", "pipe"],
    });
    let errors = "";
    let rest = "";
    const timer = setTimeout(() => end("timed-out"), Math.min(left, 2 ** 31 - 1));
    // Decoding as a stream keeps a character whole that is cut between two reads.
    child.stdout.setEncoding("utf8").on("data", (piece: string) => {
      const paths = (rest + piece).split("\0");
      rest = paths.pop() ?? "";
      if (paths.some((path) => path !== "" && onPath(path))) end("stopped");
    });
    child.stderr.setEncoding("utf8").on("data", (piece: string) => {
      errors = (errors + piece).slice(0, MAX_ERROR_CHARS);
    });
    child.on("error", () => end("failed"));
    child.on("close", (code) => end("closed", code ?? -1));

    function end(ended: FindRun["ended"], status = -1): void {
      clearTimeout(timer);
      if (ended !== "closed") {
        child.stdout.removeAllListeners("data").destroy();
        child.stderr.destroy();
        child.kill("SIGKILL");
      }
      resolve({ ended, status, errors });
    }
  });
}

/** Returns null for a run that failed. */
export function runFindSync(
  find: string,
  args: readonly string[],
  timeoutMs: number,
): { paths: string[]; status: number; errors: string } | null {
  const run = spawnSync(toolAt(find), args, {
    cwd: "/",
    env: { ...process.env, ...TOOL_ENV },
    encoding: "utf8",
    maxBuffer: MAX_OUTPUT_BYTES,
    timeout: timeoutMs,
    killSignal: "SIGKILL",
    stdio: ["ignore", "pipe", "pipe"],
  });
  if (run.error || run.status === null) return null;
  return { paths: run.stdout.split("\0").filter(Boolean), status: run.status, errors: run.stderr };
}

/** The folders that `find` was not allowed to list. */
export function refusedIn(errors: string): string[] {
  return Array.from(errors.matchAll(REFUSED), ([, path = ""]) => path);
}

/**
 * NAME     run-helper: starts the input helper, stops it, and reads what it printed
 * PURPOSE  After a stop no input follows: the helper is asked to let go, and killed if it does not.
 * SCOPE    Exports createHelperRuns for the verbs in index.ts.
 * NOTES    macOS: SIGTERM asks the helper to stop. On Windows that signal would kill it with the button down, so pointer
 *          runs get an open standard input there, and its end asks them to stop.
 */
import type { ChildProcess } from "node:child_process";
import { helperDeadline, type PlatformIo } from "#main/platform/io.ts";
import type { Platform } from "#main/platform/types.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { parseRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { VerbRefusal } from "./types.ts";

const log = createLog("input-helper");

/** How long a helper may take to stop before it is killed. A stop must end all input within 100 ms. */
const STOP_GRACE_MS = 80;
const DETAIL_MAX = 200;

export const ABORTED: VerbRefusal = Object.freeze({ ok: false, reason: "aborted" });

export interface RunRequest {
  args: readonly string[];
  /** Null for a run that lives until it is stopped. */
  deadlineMs: number | null;
  signal?: AbortSignal | undefined;
  /** Goes to standard input, which is then closed. */
  text?: string | undefined;
  /** The helper moves or presses the real pointer. On Windows it then watches its standard input. */
  isPointer?: boolean | undefined;
}

export interface HelperEnd {
  /** The last line of output. Null if that was no JSON object. */
  answer: UnknownRecord | null;
  raw: string;
  stderr: string;
  /** Null if a signal ended the process. */
  code: number | null;
  /** A stop or the deadline ended the run. */
  stopped: boolean;
}

export interface HelperRun {
  child: ChildProcess;
  /** Resolves once the process has closed. */
  ended: Promise<HelperEnd>;
  stop: () => void;
  isStopping: () => boolean;
}

export interface HelperRunDeps {
  system: Platform["id"];
  io: Pick<PlatformIo, "spawn" | "verifyHash" | "clock">;
  binaryPath: () => string | null;
}

/** Returns a function that starts the helper, or says why it cannot. */
export function createHelperRuns({ system, io, binaryPath }: HelperRunDeps) {
  const hasSignals = system !== "windows";

  return function startRun(request: RunRequest): HelperRun | VerbRefusal {
    const { args, deadlineMs, signal, text, isPointer = false } = request;
    if (signal?.aborted) return ABORTED;
    const path = binaryPath();
    if (!path) return { ok: false, reason: "binary-missing" };
    if (io.verifyHash(path) !== true) return { ok: false, reason: "integrity" };
    const watchesInput = isPointer && (!hasSignals || deadlineMs === null);
    let child: ChildProcess;
    try {
      child = io.spawn(path, args, {
        stdio: [watchesInput || text !== undefined ? "pipe" : "ignore", "pipe", "pipe"],
        windowsHide: true,
      });
    } catch (error) {
      return { ok: false, reason: "spawn-failed", detail: errorMessage(error) };
    }

    let stopped = false;
    let cancelKill = () => {};
    const stop = (): void => {
      if (stopped) return;
      stopped = true;
      if (watchesInput) child.stdin?.end();
      else child.kill("SIGTERM");
      killLater(watchesInput && hasSignals ? "SIGTERM" : "SIGKILL");
    };
    const killLater = (by: "SIGTERM" | "SIGKILL"): void => {
      cancelKill = io.clock.after(helperDeadline(STOP_GRACE_MS), () => {
        log.warn(`the helper did not stop in time: ${by}`);
        child.kill(by);
        if (by === "SIGTERM") killLater("SIGKILL");
      });
    };
    const cancelDeadline =
      deadlineMs === null ? () => {} : io.clock.after(helperDeadline(deadlineMs), stop);
    signal?.addEventListener("abort", stop, { once: true });

    const ended = collect(child).then((end) => {
      cancelKill();
      cancelDeadline();
      signal?.removeEventListener("abort", stop);
      return { ...end, stopped };
    });
    // A helper may end before it has read its input. Its answer tells how that went.
    child.stdin?.on("error", () => undefined);
    if (text !== undefined) child.stdin?.end(text, "utf8");
    return { child, ended, stop, isStopping: () => stopped };
  };
}

function collect(child: ChildProcess): Promise<Omit<HelperEnd, "stopped">> {
  const printed: Buffer[] = [];
  const complained: Buffer[] = [];
  child.stdout?.on("data", (part: Buffer) => printed.push(part));
  child.stderr?.on("data", (part: Buffer) => complained.push(part));
  return new Promise((resolve) => {
    const end = (code: number | null): void => {
      const raw = Buffer.concat(printed).toString("utf8");
      const last = raw.trim().split("\n").at(-1) ?? "";
      const answer = last === "" ? {} : parseRecord(last);
      resolve({ answer, raw, stderr: Buffer.concat(complained).toString("utf8"), code });
    };
    child.once("error", () => end(null));
    child.once("close", end);
  });
}

/** Why a run that did not succeed failed. */
export function refusalOf({ answer, stderr, code, stopped }: HelperEnd): VerbRefusal {
  const reason = answer?.["reason"];
  if (typeof reason === "string" && reason) return withDetail(reason, stderr);
  if (stopped) return ABORTED;
  return withDetail(answer ? "exit" : code === 0 ? "bad-reply" : "exit-nonzero", stderr);
}

function withDetail(reason: string, stderr: string): VerbRefusal {
  const detail = stderr.trim().slice(0, DETAIL_MAX);
  return { ok: false, reason, ...(detail && { detail }) };
}

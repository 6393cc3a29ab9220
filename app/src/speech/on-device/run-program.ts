/**
 * NAME     run-program: runs the decoder or Python to its end
 * PURPOSE  Collects both outputs, and ends the program politely before it kills it.
 * SCOPE    Exports runProgram. No shell is involved, so arguments are never interpreted.
 */
import { spawn } from "node:child_process";
import { systemClock } from "#main/shared/clock.ts";

const KILL_AFTER_MS = 2000;
/** A training run can print for hours. Only the end of its output is of use. */
const MAX_OUTPUT_CHARS = 1_000_000;

export interface ProgramResult {
  code: number | null;
  stdout: string;
  stderr: string;
}

export interface ProgramOptions {
  signal?: AbortSignal;
  env?: NodeJS.ProcessEnv;
  onOutput?: (text: string) => void;
}

/** Rejects if the program cannot start, and with the signal's reason once an aborted program has exited. */
export function runProgram(
  program: string,
  args: readonly string[],
  { signal, env, onOutput }: ProgramOptions = {},
): Promise<ProgramResult> {
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted();
    const child = spawn(program, args, {
      env,
      stdio: ["ignore", "pipe", "pipe"],
      windowsHide: true,
    });
    let [stdout, stderr] = ["", ""];
    let cancelKill: (() => void) | undefined;
    const terminate = () => {
      child.kill("SIGTERM");
      cancelKill = systemClock.after(KILL_AFTER_MS, () => child.kill("SIGKILL"));
    };
    signal?.addEventListener("abort", terminate, { once: true });
    child.stdout.setEncoding("utf8").on("data", (text: string) => {
      stdout = (stdout + text).slice(-MAX_OUTPUT_CHARS);
      onOutput?.(text);
    });
    child.stderr.setEncoding("utf8").on("data", (text: string) => {
      stderr = (stderr + text).slice(-MAX_OUTPUT_CHARS);
    });
    child.on("error", reject);
    child.on("close", (code) => {
      cancelKill?.();
      signal?.removeEventListener("abort", terminate);
      if (signal?.aborted) reject(signal.reason);
      else resolve({ code, stdout, stderr });
    });
  });
}

export function lastLines(text: string, count: number): string {
  return text.trim().split(/\r?\n/).slice(-count).join(" ");
}

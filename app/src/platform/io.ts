/**
 * NAME     io: the system calls that the adapters use
 * PURPOSE  With substitutes injected, an adapter runs on any system. Without them it uses the real
 *          one.
 * SCOPE    PlatformIo, systemIo, runProgram, runFailure, AUTOMATION_REFUSED, helperDeadline, systemRoot; every adapter
 *          area takes the members it needs
 * NOTES    A development run may name a folder of stand-ins for the system's own tools in OTTERVALE_TOOLS.
 */
import {
  type ChildProcess,
  execFile,
  execFileSync,
  spawn,
  type SpawnOptions,
} from "node:child_process";
import { existsSync } from "node:fs";
import { createRequire } from "node:module";
import { join } from "node:path";
import { verifyNativeBinary } from "#main/services/security/native-integrity.ts";
import { appRoot, resourcesPath } from "#main/shared/paths.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import type { Shell } from "#main/shell/contract.ts";
import type { Reason, Refusal, Runner, RunOptions } from "./types.ts";

export interface PlatformIo {
  /** Called at each use. Returns an empty object when there is no desktop shell yet. */
  shell: () => Partial<Shell>;
  /** Throws when the program does not start. */
  spawn: (program: string, args: readonly string[], options?: SpawnOptions) => ChildProcess;
  run: Runner;
  /** Throws for a failed run; the error's `stdout` holds what was printed. Standard input is closed without an `input`. */
  runSync: (
    program: string,
    args: readonly string[],
    options?: RunOptions & { input?: string },
  ) => Buffer;
  /** Loads a native addon into this process. */
  load: (path: string) => unknown;
  /** The integrity gate: only exactly true lets a helper run or an addon load. */
  verifyHash: (path: string) => boolean;
  appRoot: string;
  resourcesPath: string | null;
  clock: Pick<Clock, "after" | "monotonic">;
  getuid: () => number | null;
  env: NodeJS.ProcessEnv;
}
/** Overrides for the real system calls. */
export type PlatformDeps = Partial<PlatformIo>;

export function systemIo(deps: PlatformDeps = {}): PlatformIo {
  return {
    shell: () => ({}),
    spawn: start,
    run: runProgram,
    runSync: (program, args, options = {}) =>
      execFileSync(toolAt(program), args, {
        ...withDeadline(options),
        stdio: [options.input === undefined ? "ignore" : "pipe", "pipe", "ignore"],
        windowsHide: true,
      }),
    load: createRequire(import.meta.url),
    verifyHash: verifyNativeBinary,
    appRoot: appRoot(),
    resourcesPath: resourcesPath(),
    clock: systemClock,
    getuid: () => process.getuid?.() ?? null,
    env: process.env,
    ...deps,
  };
}

export const runProgram: Runner = (program, args, options = {}) =>
  new Promise((resolve, reject) => {
    const child = execFile(
      toolAt(program),
      args,
      { ...withDeadline(options), encoding: "utf8", windowsHide: true },
      (error, stdout, stderr) =>
        error ? reject(Object.assign(error, { stdout, stderr })) : resolve({ stdout, stderr }),
    );
    child.stdin?.on("error", () => undefined).end();
  });

/**
 * Node reports a failed spawn later, through an event that crashes the app if it has no listener.
 */
function start(program: string, args: readonly string[], options: SpawnOptions = {}): ChildProcess {
  const child = spawn(toolAt(program), args, withDeadline(options));
  if (child.pid !== undefined) return child;
  child.on("error", () => undefined);
  throw Object.assign(new Error(`${program} did not start`), { syscall: "spawn" });
}

/** Stand-ins and the development shell's pages start far more slowly than what the timeouts were chosen for. */
const STAND_IN_SLOWDOWN = 10;

/** Returns how long to wait for a helper, tool, capture or new page: `ms`, or longer in a run with stand-ins. */
export function helperDeadline(ms: number): number {
  return standInFolder() ? ms * STAND_IN_SLOWDOWN : ms;
}

function withDeadline<Options extends { timeout?: number | undefined }>(options: Options): Options {
  return options.timeout ? { ...options, timeout: helperDeadline(options.timeout) } : options;
}

function standInFolder(): string | undefined {
  return isRealPackaged() ? undefined : process.env["OTTERVALE_TOOLS"];
}

/** Where the system's own /Applications and /Library stand. The simulated video editors bring theirs. */
export function systemRoot(): string {
  return (standInFolder() && process.env["OTTERVALE_EDITORS"]) || "/";
}

export function toolAt(program: string): string {
  const standIns = standInFolder();
  if (!standIns) return program;
  const standIn = join(standIns, program.split(/[\\/]/).at(-1) ?? "");
  return existsSync(standIn) ? standIn : program;
}

export interface RunFailure {
  reason: Extract<Reason, "spawn-failed" | "timeout" | "aborted" | "failed">;
  message: string;
  /** Null when it never ran to its end. */
  exitCode: number | null;
  stdout: string;
  stderr: string;
}

/** What a Mac's script says when the user hasn't allowed this app to control the other one. */
export const AUTOMATION_REFUSED =
  /\(-174[34]\)|not authori[sz]ed to send apple events|not allowed to send apple ?events/i;

/** Parses the rejection of a failed run. */
export function runFailure(error: unknown): RunFailure {
  const read = (name: string): unknown =>
    typeof error === "object" && error !== null ? Reflect.get(error, name) : undefined;
  const text = (name: string) => {
    const value = read(name);
    return typeof value === "string" || Buffer.isBuffer(value) ? String(value) : "";
  };
  const code = read("code") ?? read("status");
  const exitCode = typeof code === "number" ? code : null;
  const rest = {
    message: text("message"),
    exitCode,
    stdout: text("stdout"),
    stderr: text("stderr"),
  };
  if (read("name") === "AbortError" || code === "ABORT_ERR") return { reason: "aborted", ...rest };
  const atItsBounds = code === "ETIMEDOUT" || code === "ENOBUFS";
  if (
    !atItsBounds &&
    (text("syscall").startsWith("spawn") || String(code).startsWith("ERR_INVALID"))
  )
    return { reason: "spawn-failed", ...rest };
  if (code === "ETIMEDOUT" || read("killed") === true) return { reason: "timeout", ...rest };
  return { reason: "failed", ...rest };
}

/** The refusal for a method that reports only whether the program ran. */
export function failedRun(error: unknown): Refusal {
  const { reason, message } = runFailure(error);
  return {
    ok: false,
    reason: reason === "spawn-failed" ? reason : "failed",
    ...(message ? { detail: message } : {}),
  };
}

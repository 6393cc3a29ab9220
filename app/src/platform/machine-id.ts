/**
 * NAME     machine-id: reads the operating system's identifier for this computer
 * PURPOSE  Binds the vault and the sealed settings to the computer that wrote them.
 * SCOPE    readMachineId, readMachineIdAhead, lastWindowsIdFailure. The per-platform readers are exported for tests.
 * NOTES    Returns null on failure, never a guess. Synchronous: unless it was read ahead, the Windows read can block
 *          for its deadline plus 500 ms.
 */
import { execFile, execFileSync, spawnSync, type StdioOptions } from "node:child_process";
import { readFileSync, statSync } from "node:fs";
import { join, win32 } from "node:path";
import { hostSystem, systemName } from "#main/shared/system.ts";
import { helperDeadline, toolAt } from "./io.ts";
import { answerOnce, askOnce, type NoAnswer } from "./windows/helpers/proto-once.ts";
import { appRoot, resourcesPath, throughArchive } from "#main/shared/paths.ts";
import { attempt, errorCode } from "#main/shared/errors.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { isRecord } from "#main/shared/values.ts";
import { verifyNativeBinary } from "#main/services/security/native-integrity.ts";

export function readMachineId(): string | null {
  if (systemName() === "darwin") return macMachineId();
  if (systemName() === "win32") return windowsMachineId();
  return hostSystem() === "linux" ? readLinuxMachineId() : null;
}

/** Reads it in the background, so that the first `readMachineId` does not block. Never rejects. */
export async function readMachineIdAhead(): Promise<void> {
  if (systemName() === "darwin") macMachineId.keep(await readHardwareUuidAhead());
  if (systemName() === "win32") windowsMachineId.keep(await readWindowsMachineIdAhead());
}

// ---- Linux ----------------------------------------------------------------------------------------------------------

const LINUX_ID_FILES = ["/etc/machine-id", "/var/lib/dbus/machine-id"];

export function readLinuxMachineId(files = LINUX_ID_FILES): string | null {
  for (const file of files) {
    try {
      const id = readFileSync(file, "utf8").trim();
      if (/^[0-9a-f]{32}$/.test(id)) return id;
    } catch {
      // Try the next file.
    }
  }
  return null;
}

// ---- macOS ----------------------------------------------------------------------------------------------------------

const MAC_BACK_OFF_MS = [1000, 5000, 30_000, 120_000];
const IOREG_TIMEOUT_MS = 2000;

export interface CachedId {
  (): string | null;
  /** Takes the outcome of a read that was made elsewhere. */
  keep(found: string | null): void;
}

export function cachedMacOSMachineId(o: { read(): string | null; now(): number }): CachedId {
  let id: string | null = null;
  let retryAt = -Infinity;
  let misses = 0;
  const keep = (found: string | null): void => {
    id ??= found;
    if (id) return;
    retryAt = o.now() + (MAC_BACK_OFF_MS[misses] ?? MAC_BACK_OFF_MS.at(-1) ?? 0);
    misses += 1;
  };
  const get = () => {
    if (!id && o.now() >= retryAt) keep(o.read());
    return id;
  };
  return Object.assign(get, { keep });
}

const macMachineId = cachedMacOSMachineId({
  read: readHardwareUuid,
  now: () => systemClock.monotonic(),
});

const IOREG = "/usr/sbin/ioreg";
const IOREG_ARGS = ["-rd1", "-c", "IOPlatformExpertDevice"];

function readHardwareUuid(): string | null {
  try {
    const timeout = helperDeadline(IOREG_TIMEOUT_MS);
    const stdio: StdioOptions = ["ignore", "pipe", "ignore"];
    return uuidIn(execFileSync(toolAt(IOREG), IOREG_ARGS, { encoding: "utf8", timeout, stdio }));
  } catch {
    return null;
  }
}

function readHardwareUuidAhead(): Promise<string | null> {
  const timeout = helperDeadline(IOREG_TIMEOUT_MS);
  return new Promise((done) => {
    execFile(toolAt(IOREG), IOREG_ARGS, { timeout }, (error, told) =>
      done(error ? null : uuidIn(told)),
    );
  });
}

function uuidIn(told: string): string | null {
  return /"IOPlatformUUID"\s*=\s*"([0-9A-Fa-f-]{36})"/.exec(told)?.[1] ?? null;
}

// ---- Windows --------------------------------------------------------------------------------------------------------

/** Served by the reader helper, which lists it in its hello. */
export const MACHINE_GUID_VERB = "sys.machine-guid";
const WINDOWS_HELPER = "ottervale-uia.exe";
const READ_DEADLINE_MS = 3000;
const RUN_MARGIN_MS = 500;
const MAX_OUTPUT_BYTES = 1024 * 1024;
const GUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;

export type WindowsIdFailure =
  | "no-helper"
  | "integrity"
  | "integrity-error"
  | "timeout"
  | "spawn"
  | "bad-guid"
  | NoAnswer;

type WindowsIdAnswer = { id: string } | { why: WindowsIdFailure };

interface HelperRun {
  output: string;
  end: "ok" | "failed" | "timeout";
}

export interface WindowsIdDeps {
  appRoot: string;
  resourcesPath: string | null;
  isFile(path: string): boolean;
  verify(path: string): boolean;
  /** Kills the process at its limits and still returns its output. */
  run(path: string, input: string, timeoutMs: number): HelperRun;
  clock: Pick<Clock, "monotonic">;
}

/**
 * Cached and rate-limited as on macOS: settings and vault both read it at start-up, and a hung helper would block
 * each time.
 */
const windowsMachineId = cachedMacOSMachineId({
  read: () => readWindowsMachineId(),
  now: () => systemClock.monotonic(),
});

let lastFailure: { why: WindowsIdFailure; ms: number } | null = null;

export function lastWindowsIdFailure(): { why: WindowsIdFailure; ms: number } | null {
  return lastFailure;
}

export function readWindowsMachineId(given: Partial<WindowsIdDeps> = {}): string | null {
  const deps = { ...windowsDefaults(), ...given };
  const started = deps.clock.monotonic();
  const helper = checkedHelper(deps);
  const answer = "why" in helper ? helper : guidIn(deps.run(helper.path, REQUEST, runDeadline()));
  return noted(answer, deps.clock.monotonic() - started);
}

export async function readWindowsMachineIdAhead(
  given: Partial<WindowsIdDeps> = {},
): Promise<string | null> {
  const deps = { ...windowsDefaults(), ...given };
  const started = deps.clock.monotonic();
  const helper = checkedHelper(deps);
  const answer = "why" in helper ? helper : guidIn(await runHelperAhead(helper.path));
  return noted(answer, deps.clock.monotonic() - started);
}

function noted(answer: WindowsIdAnswer, ms: number): string | null {
  lastFailure = "why" in answer ? { why: answer.why, ms: Math.max(0, ms) } : null;
  return "id" in answer ? answer.id : null;
}

export function findWindowsHelper(
  deps: Pick<WindowsIdDeps, "appRoot" | "resourcesPath" | "isFile">,
): string | null {
  const places = [join(deps.appRoot, "native", "bin", "win32-x64", WINDOWS_HELPER)];
  if (deps.resourcesPath) {
    const unpacked = ["app.asar.unpacked", "native", "bin", "win32-x64", WINDOWS_HELPER];
    places.push(win32.join(deps.resourcesPath, ...unpacked));
  }
  return places.find((path) => !throughArchive(path) && deps.isFile(path)) ?? null;
}

function checkedHelper(deps: WindowsIdDeps): { path: string } | { why: WindowsIdFailure } {
  const path = findWindowsHelper(deps);
  if (!path) return { why: "no-helper" };
  try {
    return deps.verify(path) ? { path } : { why: "integrity" };
  } catch {
    return { why: "integrity-error" };
  }
}

function guidIn({ output, end }: HelperRun): WindowsIdAnswer {
  if (end !== "ok" && !output) return { why: end === "timeout" ? "timeout" : "spawn" };
  const answer = answerOnce(output, MACHINE_GUID_VERB);
  if ("why" in answer) return answer;
  const guid = isRecord(answer.data) ? answer.data["guid"] : null;
  const id = typeof guid === "string" ? guid.trim().toLowerCase() : "";
  return GUID.test(id) ? { id } : { why: "bad-guid" };
}

function windowsDefaults(): WindowsIdDeps {
  return {
    appRoot: appRoot(),
    resourcesPath: resourcesPath(),
    isFile: (path) => attempt(() => statSync(path).isFile()) ?? false,
    verify: verifyNativeBinary,
    run: runHelper,
    clock: systemClock,
  };
}

const REQUEST = askOnce(MACHINE_GUID_VERB, {}, READ_DEADLINE_MS);

function runDeadline(): number {
  return helperDeadline(READ_DEADLINE_MS + RUN_MARGIN_MS);
}

function runHelper(path: string, input: string, timeout: number): HelperRun {
  const { stdout, status, error } = spawnSync(path, [], {
    input,
    timeout,
    encoding: "utf8",
    maxBuffer: MAX_OUTPUT_BYTES,
    windowsHide: true,
    stdio: ["pipe", "pipe", "ignore"],
  });
  const late = errorCode(error) === "ETIMEDOUT";
  return { output: stdout ?? "", end: late ? "timeout" : status === 0 ? "ok" : "failed" };
}

function runHelperAhead(path: string): Promise<HelperRun> {
  const options = { timeout: runDeadline(), maxBuffer: MAX_OUTPUT_BYTES, windowsHide: true };
  return new Promise((done) => {
    const child = execFile(path, [], options, (error, output) =>
      done({ output, end: !error ? "ok" : error.killed ? "timeout" : "failed" }),
    );
    child.stdin?.on("error", () => undefined).end(REQUEST);
  });
}

/**
 * NAME     native-integrity: verifies each native helper and addon just before it runs
 * PURPOSE  A file that was replaced or modified after shipping must never start.
 * SCOPE    verifyNativeBinary, appTeamId; createNativeIntegrity for tests and other platforms' rules.
 * NOTES    Synchronous. codesign can block for up to 5 s, so macOS caches passes by file identity. Windows hashes
 *          every time, because a user can set a file's change time back there.
 */
import { spawnSync } from "node:child_process";
import { readFileSync, statSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { sourceRoot } from "#main/shared/paths.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { hostSystem } from "#main/shared/system.ts";
import { sha256 } from "#main/shared/values.ts";

const CODESIGN = "/usr/bin/codesign";
export const CODESIGN_TIMEOUT_MS = 5000;
/** The part of a universal helper that will run; an ad-hoc build signs only some of them. */
export const SLICE_FOR_ARCH = new Map([
  ["arm64", "arm64"],
  ["x64", "x86_64"],
]);
const DEVELOPMENT_PINS = ".hashes.json";
const MAC_PINS = ".native-hashes.json";
const WINDOWS_PINS = ".native-hashes.win32.json";

export interface ToolRun {
  /** null: it did not start, or was ended by a signal. */
  status: number | null;
  stderr: string;
}

export interface IntegrityDeps {
  platform: string;
  arch: string;
  execPath: string;
  /** Holds the packaged pin manifests. */
  pinsFolder: string;
  packaged(): boolean;
  run(tool: string, args: string[], timeoutMs: number): ToolRun;
  /** Changes whenever the file does; throws when it cannot be read. */
  identity(path: string): string;
  readFile(path: string): Buffer;
}

const SYSTEM: IntegrityDeps = {
  platform: hostSystem(),
  arch: process.arch,
  execPath: process.execPath,
  pinsFolder: sourceRoot(),
  packaged: isRealPackaged,
  run: runTool,
  identity: fileIdentity,
  readFile: (path) => readFileSync(path),
};

export function createNativeIntegrity(deps: IntegrityDeps) {
  const passed = new Map<string, string>();
  let teamId: string | null | undefined;

  function appTeamId(): string | null {
    if (teamId !== undefined) return teamId;
    if (!deps.packaged() || deps.platform === "win32") return null;
    const bundle = dirname(dirname(dirname(deps.execPath)));
    const told = deps.run(CODESIGN, ["-dv", "--verbose=2", bundle], CODESIGN_TIMEOUT_MS);
    // A run that did not finish is inconclusive, so do not cache it.
    if (told.status === null) return null;
    teamId = told.status === 0 ? teamIdIn(told.stderr) : null;
    return teamId;
  }

  function follows(path: string): boolean {
    if (!deps.packaged()) return pinned(path, join(dirname(path), DEVELOPMENT_PINS), true);
    if (deps.platform === "win32") return pinned(path, join(deps.pinsFolder, WINDOWS_PINS), false);
    const team = appTeamId();
    // Signing changes a helper's bytes, so a signed build checks the signature instead of the pin.
    if (team) {
      return signed(`-R=anchor apple generic and certificate leaf[subject.OU] = "${team}"`, path);
    }
    const slice = SLICE_FOR_ARCH.get(deps.arch);
    if (!slice || !pinned(path, join(deps.pinsFolder, MAC_PINS), false)) return false;
    return signed("--arch", slice, path);
  }

  function signed(...args: string[]): boolean {
    return deps.run(CODESIGN, ["--verify", "--strict", ...args], CODESIGN_TIMEOUT_MS).status === 0;
  }

  function pinned(path: string, manifest: string, unlisted: boolean): boolean {
    const pin = pinOf(basename(path), manifest);
    if (pin === undefined || pin === "") return unlisted;
    return sha256(deps.readFile(path)) === pin;
  }

  function pinOf(name: string, manifest: string): unknown {
    try {
      const pins: unknown = JSON.parse(deps.readFile(manifest).toString("utf8"));
      return new Map<string, unknown>(Object.entries(pins ?? {})).get(name);
    } catch {
      return undefined;
    }
  }

  /** Returns true if the file at this absolute path may run now. Never throws. */
  function verify(binPath: string): boolean {
    try {
      const before = deps.identity(binPath);
      if (passed.get(binPath) === before) return true;
      passed.delete(binPath);
      if (!follows(binPath)) return false;
      if (deps.identity(binPath) !== before) return false; // changed while it was tested
      if (deps.platform !== "win32") passed.set(binPath, before);
      return true;
    } catch {
      passed.delete(binPath);
      return false;
    }
  }

  return { verify, appTeamId };
}

const gate = createNativeIntegrity(SYSTEM);
export const verifyNativeBinary = gate.verify;
export const appTeamId = gate.appTeamId;

function teamIdIn(details: string): string | null {
  if (/^Signature=adhoc$/m.test(details)) return null;
  return /^TeamIdentifier=([A-Z0-9]{10})$/m.exec(details)?.[1] ?? null;
}

function runTool(tool: string, args: string[], timeout: number): ToolRun {
  const { status, stderr, error } = spawnSync(tool, args, {
    timeout,
    encoding: "utf8",
    stdio: ["ignore", "ignore", "pipe"],
  });
  return { status: error ? null : status, stderr: stderr ?? "" };
}

/** Uses bigints: an NTFS file id exceeds 2^53, and times differ by nanoseconds. */
function fileIdentity(path: string): string {
  const { dev, ino, size, mtimeNs, ctimeNs } = statSync(path, { bigint: true });
  return [dev, ino, size, mtimeNs, ctimeNs].join(":");
}

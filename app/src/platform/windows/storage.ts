/**
 * NAME     storage: checks and restricts file permissions on Windows
 * PURPOSE  A store checks that a file is private before trusting it, and can make it private.
 * SCOPE    createStorage; decode for its test
 * NOTES    Runs Windows' own tools and waits for them, up to five seconds each: ask at start-up and after making a file,
 *          never at each read. A link is judged by itself and never changed.
 */
import fs, { lstatSync, readFileSync, rmSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join, win32 } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { fileIdentity } from "../file-identity.ts";
import type { PlatformIo } from "../io.ts";
import type { Privacy, StorageArea } from "../types.ts";
import { otherAllowSids, othersIn } from "./sddl.ts";
import { systemTool } from "./system-folder.ts";

const TOOL_MS = 5000;
const SYSTEM = "S-1-5-18";
const ADMINISTRATORS = "S-1-5-32-544";
const ON_A_DRIVE = /^[a-z]:\\/i;
/** Act on the link itself, quietly. */
const ITSELF = ["/L", "/Q"];

let listsSaved = 0;

export function createStorage(
  { runSync, env }: Pick<PlatformIo, "runSync" | "env">,
  home: () => string = homedir,
): StorageArea {
  let userSid: string | undefined;

  const run = (tool: string, args: readonly string[]): string | undefined =>
    attempt(() => decode(runSync(systemTool(env, tool), args, { timeout: TOOL_MS })));

  /** The user's SID, which is the same in every language of Windows. */
  function user(): string | undefined {
    const said = userSid ? "" : run("whoami.exe", ["/user", "/fo", "csv", "/nh"]);
    return (userSid ??= /"(S-1-[\d-]+)"\s*$/m.exec(said ?? "")?.[1]);
  }

  /** With SIDs, where `icacls` would print names of that computer's language. */
  function daclOf(path: string): string | undefined {
    const file = join(tmpdir(), `ottervale-acl-${process.pid}-${++listsSaved}.txt`);
    try {
      if (run("icacls.exe", [path, "/save", file, ...ITSELF]) === undefined) return undefined;
      const lines = decode(readFileSync(file)).split("\n");
      return lines.map((line) => line.trim()).find((line) => line.startsWith("D:"));
    } catch {
      return undefined;
    } finally {
      attempt(() => rmSync(file, { force: true }));
    }
  }

  function isPrivate(path: string): Privacy | null {
    if (typeof path !== "string" || !path) return null;
    if (!attempt(() => lstatSync(path))) return { private: false, why: "missing" };
    const sid = user();
    const list = sid && daclOf(path);
    const others = sid && list ? othersIn(list, sid) : null;
    if (!others) return null;
    return others === "nobody" ? { private: true } : { private: false, why: others };
  }

  /** Asks for nothing but the owner's own right to change the list. */
  function makePrivate(path: string): boolean {
    const status = attempt(() => lstatSync(path));
    const sid = user();
    if (!status || status.isSymbolicLink() || !sid) return false;
    const passesOn = status.isDirectory() ? "(OI)(CI)" : "";
    const grants = [sid, SYSTEM, ADMINISTRATORS].map((one) => `*${one}:${passesOn}F`);
    const alone = run("icacls.exe", [path, "/inheritance:r", "/grant:r", ...grants, ...ITSELF]);
    if (alone === undefined) return false;
    const list = daclOf(path);
    const others = list && otherAllowSids(list, sid);
    if (!others) return false;
    const names = others.sids.map((one) => `*${one}`);
    const left = names.length ? run("icacls.exe", [path, "/remove:g", ...names, ...ITSELF]) : "";
    return left !== undefined && isPrivate(path)?.private === true;
  }

  return {
    isPrivate,
    makePrivate,
    /**
     * Never the roaming profile or a share: data encrypted here can be decrypted only on this
     * computer.
     */
    dataRoot() {
      const local = env["LOCALAPPDATA"] ?? "";
      if (ON_A_DRIVE.test(local)) return local;
      const profile = attempt(home) ?? "";
      return ON_A_DRIVE.test(profile) ? win32.join(profile, "AppData", "Local") : null;
    },
    fileIdentity: (path) => fileIdentity(fs, path),
  };
}

/** Windows tools write UTF-16, with or without a byte order mark, or the console's encoding. */
export function decode(bytes: Buffer): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return bytes.toString("utf16le", 2);
  return bytes.toString(bytes[1] === 0 ? "utf16le" : "utf8");
}

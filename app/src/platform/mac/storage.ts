/**
 * NAME     storage: checks and restricts file permissions on macOS
 * PURPOSE  A store checks that a file is private before trusting it, and can make it private.
 * SCOPE    createStorage
 * NOTES    A link is judged by itself, never by what it points to, and is never changed.
 */
import fs, { chmodSync, lstatSync } from "node:fs";
import { userInfo } from "node:os";
import { posix } from "node:path";
import { fileIdentity } from "../file-identity.ts";
import type { PlatformIo } from "../io.ts";
import type { Privacy, StorageArea } from "../types.ts";

export const FILE_MODE = 0o600;
export const DIR_MODE = 0o700;
const OTHERS_WRITE = 0o022;
const OTHERS_READ_OR_SEARCH = 0o055;

export function createStorage({ getuid }: Pick<PlatformIo, "getuid">): StorageArea {
  function isPrivate(path: string): Privacy | null {
    if (!path) return null;
    const status = statusOf(path);
    if (!status) return { private: false, why: "missing" };
    const user = getuid();
    if (user === null) return null;
    if (status.uid !== user) return { private: false, why: "other-owner" };
    if (status.mode & OTHERS_WRITE) return { private: false, why: "others-can-write" };
    if (status.mode & OTHERS_READ_OR_SEARCH) return { private: false, why: "others-can-read" };
    return { private: true };
  }
  return {
    isPrivate,
    makePrivate(path) {
      const status = statusOf(path);
      if (!status || status.isSymbolicLink()) return false;
      try {
        chmodSync(path, status.isDirectory() ? DIR_MODE : FILE_MODE);
      } catch {
        return false;
      }
      return isPrivate(path)?.private === true;
    },
    dataRoot() {
      try {
        // From the account's record: a launch with another HOME must not move the user's data.
        const home = userInfo().homedir;
        return home ? posix.join(home, "Library", "Application Support") : null;
      } catch {
        return null;
      }
    },
    fileIdentity: (path) => fileIdentity(fs, path),
  };
}

function statusOf(path: string) {
  try {
    return lstatSync(path);
  } catch {
    return null;
  }
}

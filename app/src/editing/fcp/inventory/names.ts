/**
 * NAME     names: how libraries, events and projects of Final Cut are named and told apart
 * NOTES    Names are compared in their NFC form, with case.
 */
import { basename, normalize } from "node:path/posix";
import { fileURLToPath } from "node:url";

const MAX_NAME = 255;

export interface LibraryId {
  name: string;
  /** "" when Final Cut did not say. */
  path: string;
}

/** Returns null for a text that can't name an event or a project. */
export function acceptedName(value: unknown): string | null {
  const isName = typeof value === "string" && value.trim() !== "" && value.length <= MAX_NAME;
  return isName ? value.normalize("NFC") : null;
}

/** Takes a path or a file URL. Returns "" for anything but an absolute path. */
export function plainPath(value: unknown): string {
  if (typeof value !== "string") return "";
  const given = value.normalize("NFC").trim();
  const path = (given.startsWith("file://") ? pathOfUrl(given) : given).replace(/\/+$/, "");
  return path.startsWith("/") ? normalize(path) : "";
}

export function libraryNameOf(path: string): string {
  return basename(path).replace(/\.fcpbundle$/i, "");
}

/** `wanted` is a package's path or a library's name. A library without a path is matched by its name. */
export function isLibrary({ name, path }: LibraryId, wanted: string): boolean {
  if (!wanted.startsWith("/")) return name === wanted.normalize("NFC");
  const wantedPath = plainPath(wanted);
  return path ? path === wantedPath : name === libraryNameOf(wantedPath);
}

function pathOfUrl(url: string): string {
  try {
    return fileURLToPath(url).normalize("NFC");
  } catch {
    return "";
  }
}

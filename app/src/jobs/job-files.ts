/**
 * NAME     job-files: where a video job's results go, and how they are written
 * PURPOSE  No file of the user's is ever overwritten, and a batch that fails leaves nothing behind.
 * SCOPE    writeResultFiles, folderProblem, pathProblem and resultFolder for folders, safeName, onCameraCard
 * NOTES    A job's folder is checked before any price is asked for, since results are paid for.
 */
import {
  accessSync,
  constants,
  existsSync,
  mkdirSync,
  realpathSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { randomUUID } from "node:crypto";
import { basename, dirname, extname, isAbsolute, join, resolve } from "node:path";
import { errorCode } from "#main/shared/errors.ts";
import { pathNames } from "#main/shared/paths.ts";
import { hostSystem } from "#main/shared/system.ts";
import { MAX_RESULT_FILES, MAX_WRITE_BYTES } from "#main/shared/video-wire.ts";

/** What a job may write. Nothing else is ever opened as a result. */
export const RESULT_KINDS = /\.(?:fcpxml|xml|otio|edl|srt|vtt|md|txt|cube)$/i;

/** File systems allow 255. The rest leaves room for " 999". */
const MAX_NAME_BYTES = 200;
const MAX_EXTENSION = 16;
const MAX_CLASHES = 999;
const PACKAGE =
  /\.(?:fcpbundle|fcpxmld|fcpevent|imovielibrary|photoslibrary|tvlibrary|theater|app|bundle|framework|plugin|logicx|band|rtfd)$/i;
/** The top folders of a camera's card, which takes other files for damage. */
const CAMERA_FOLDERS: ReadonlySet<string> = new Set([
  "DCIM",
  "PRIVATE",
  "AVCHD",
  "M4ROOT",
  "XDROOT",
  "BPAV",
  "MP_ROOT",
  "CLIPS001",
]);
const DEVICE = /^(?:con|prn|aux|nul|com\d|lpt\d)(?:\.|$)/i;

export interface ResultFile {
  name: string;
  text: string;
}

/** Returns the name that a file gets on disk. */
export function safeName(name: unknown, isWindows = hostSystem() === "win32"): string {
  const plain = (typeof name === "string" ? name : "")
    .normalize("NFC")
    .replace(/[\u0000-\u001F\u007F/\\:]+/g, "-") // eslint-disable-line no-control-regex
    .replace(/^[.\s]+/, "")
    .trim();
  const named = (isWindows ? forWindows(plain) : plain) || "untitled";
  if (Buffer.byteLength(named) <= MAX_NAME_BYTES) return named;
  const found = extname(named);
  const extension = found.length <= MAX_EXTENSION ? found : "";
  const room = MAX_NAME_BYTES - Buffer.byteLength(extension);
  const stem = cutToBytes(named.slice(0, named.length - extension.length), room);
  return (stem.replace(/[.\s]+$/, "") || "untitled") + extension;
}

/** Windows refuses these characters, drops dots at the end, and takes some names for devices. */
function forWindows(name: string): string {
  const allowed = name.replace(/[<>"|?*]+/g, "-").replace(/[.\s]+$/, "");
  return DEVICE.test(allowed) ? `_${allowed}` : allowed;
}

function cutToBytes(text: string, max: number): string {
  let cut = "";
  let bytes = 0;
  for (const character of text) {
    bytes += Buffer.byteLength(character);
    if (bytes > max) break;
    cut += character;
  }
  return cut;
}

/** Writes all files or none. Returns their paths in order. */
export function writeResultFiles(folder: unknown, files: readonly ResultFile[]): string[] {
  if (typeof folder !== "string" || !isAbsolute(folder)) {
    throw new RangeError("the folder must be an absolute path");
  }
  if (!statSync(folder).isDirectory()) throw new RangeError("not a folder");
  const dir = realpathSync(folder);
  if (files.length > MAX_RESULT_FILES) throw new RangeError("too many files");
  const bytes = files.reduce((sum, { text }) => sum + Buffer.byteLength(text), 0);
  if (bytes > MAX_WRITE_BYTES) throw new RangeError("the results are too large");
  const named = files.map(({ name, text }) => ({ name: resultName(name), text }));

  const written: string[] = [];
  try {
    for (const { name, text } of named) {
      const path = freePath(dir, name);
      if (dirname(path) !== dir) throw new RangeError("a name left the folder");
      resultName(basename(path));
      // Written exclusively: a file that appeared meanwhile is someone else's.
      writeNew(path, text, written);
    }
    return written;
  } catch (error) {
    for (const path of written) rmSync(path, { force: true });
    throw error;
  }
}

function resultName(name: string): string {
  const safe = safeName(name);
  if (!RESULT_KINDS.test(safe)) throw new RangeError("a result is not a kind of file a job writes");
  return safe;
}

function writeNew(path: string, text: string, written: string[]): void {
  try {
    writeFileSync(path, text, { flag: "wx", mode: 0o644 });
    written.push(path);
  } catch (error) {
    if (errorCode(error) !== "EEXIST") written.push(path); // created, then not filled
    throw error;
  }
}

function freePath(dir: string, name: string): string {
  const extension = extname(name);
  const stem = name.slice(0, name.length - extension.length);
  for (let count = 1; count <= MAX_CLASHES; count++) {
    const path = join(dir, count === 1 ? name : `${stem} ${count}${extension}`);
    if (!existsSync(path)) return path;
  }
  throw new RangeError("too many files with that name");
}

/** Says why a job may not write there, or returns null. */
export function folderProblem(
  folder: unknown,
  isWindows = hostSystem() === "win32",
): string | null {
  const problem = pathProblem(folder);
  if (problem !== null || typeof folder !== "string") return problem;
  try {
    if (!statSync(folder).isDirectory()) return "it is not a folder";
    accessSync(folder, constants.R_OK | constants.W_OK);
    if (isWindows) tryWriting(folder);
    return null;
  } catch (error) {
    const isRefused = ["EROFS", "EACCES", "EPERM"].includes(errorCode(error));
    return isRefused ? "the folder cannot be written" : "the folder cannot be opened";
  }
}

/** Windows’ access test knows nothing of access lists. */
function tryWriting(folder: string): void {
  const file = join(folder, `.ottervale-${randomUUID()}.tmp`);
  writeFileSync(file, "", { flag: "wx" });
  rmSync(file, { force: true });
}

/** Judges a folder by its path alone: it may not be there yet. */
export function pathProblem(folder: unknown): string | null {
  if (typeof folder !== "string" || !isAbsolute(folder)) return "the folder is not a full path";
  if (pathNames(resolve(folder)).some((name) => PACKAGE.test(name))) {
    return "the folder is inside a library or app package";
  }
  return onCameraCard(folder) ? "the folder is on a camera card" : null;
}

export interface ResultFolder {
  dir: string | null;
  /** The recording's own folder. */
  own: boolean;
  /** Why the recording's own folder was passed over. */
  why: string | null;
}

export function resultFolder(
  file: unknown,
  { fallback }: { fallback?: string } = {},
): ResultFolder {
  const own = typeof file === "string" && isAbsolute(file) ? dirname(file) : null;
  const why = own === null ? "the recording has no folder" : folderProblem(own);
  if (why === null) return { dir: own, own: true, why };
  if (!fallback || !isAbsolute(fallback)) return { dir: null, own: false, why };
  try {
    mkdirSync(fallback, { recursive: true });
  } catch {
    // The check below says what is wrong.
  }
  return { dir: folderProblem(fallback) === null ? fallback : null, own: false, why };
}

/** Judges by the path alone. */
export function onCameraCard(path: unknown): boolean {
  return (
    typeof path === "string" && pathNames(resolve(path)).some((name) => CAMERA_FOLDERS.has(name))
  );
}

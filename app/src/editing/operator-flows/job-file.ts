/**
 * NAME     job-file: which files a plan inside an editor may name
 * PURPOSE  Only what the edit's own job wrote goes into an editor, and nothing is ever saved over.
 */
import { basename, dirname, extname, isAbsolute, normalize } from "node:path/posix";
import { isNumber } from "#main/shared/values.ts";
import { CTRL_RE, type FlowRefusal, MAX_DIR, refuse } from "./steps.ts";

/** Stands in the name of every file that a video job writes. */
export const TAG = "(Ottervale";
const MAX_EXPORT_NAME = 90;

/** `stem`: the project's own name, which its subtitles carry instead of the tag. */
export function jobFile(
  file: unknown,
  jobDir: unknown,
  extensions: ReadonlyMap<string, unknown>,
  stem?: string,
): { ok: true; file: string; ext: string } | FlowRefusal {
  if (!isPlainPath(file)) return refuse("not a plain absolute path");
  if (dirname(file) !== jobDir) return refuse("not in the job's folder");
  const ext = extname(file).toLowerCase();
  if (!extensions.has(ext)) return refuse(`a ${ext || "nameless"} file, not delivered this way`);
  const name = basename(file);
  const isOurs = name.includes(TAG) || (stem !== undefined && name.startsWith(`${stem}.`));
  return isOurs ? { ok: true, file, ext } : refuse("not a file Ottervale wrote");
}

export function isPlainPath(path: unknown): path is string {
  return (
    typeof path === "string" &&
    isAbsolute(path) &&
    path.length <= MAX_DIR &&
    !CTRL_RE.test(path) &&
    normalize(path) === path
  );
}

/** "Trip Day 1 read 20250304-050607": never the name of a file that is there already. */
export function exportXmlName(project: unknown, now: unknown): string {
  const [date = "", time = ""] = new Date(isNumber(now) ? now : 0).toISOString().split("T");
  const stamp = `${date.replace(/-/g, "")}-${time.slice(0, 8).replace(/:/g, "")}`;
  const plain = (typeof project === "string" ? project : "")
    .normalize("NFC")
    .replace(/[^\p{L}\p{N} ().,_'-]+/gu, " ")
    .replace(/\s+/gu, " ")
    .trim()
    .replace(/^[^\p{L}\p{N}]+/u, "");
  const name = Array.from(plain).slice(0, MAX_EXPORT_NAME).join("").trimEnd();
  return `${name || "Timeline"} read ${stamp}`;
}

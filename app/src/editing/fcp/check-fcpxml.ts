/**
 * NAME     check-fcpxml: validates an FCPXML file against the DTD that Final Cut Pro ships
 * PURPOSE  No other file reaches Final Cut. The verdict carries the hash of the very bytes that passed.
 */
import { readFile, stat } from "node:fs/promises";
import { dirname, extname, isAbsolute, sep } from "node:path";
import { pathToFileURL } from "node:url";
import type { ToolDeps } from "#main/jobs/editor-app.ts";
import { platform } from "#main/platform/index.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { isRecord, sha256 } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { dtdPath } from "./dtd-folder.ts";
import { fcpxmlVersion } from "./fcpxml-version.ts";

export type DtdVerdict =
  | { ok: true; file: string; version: string; dtd: string; sha256: string }
  | { ok: false; why: DtdFailure; version?: string; dtd?: string; line?: string };
export type DtdFailure =
  | "not-fcpxml"
  | "unreadable"
  | "no-version"
  | "no-app"
  | "no-dtd"
  | "no-xmllint"
  | "timeout"
  | "invalid"
  | "changed"
  | "error";

const HEAD_BYTES = 64 * 1024;
const CHECK_MS = 60_000;
const MAX_LINE = 300;

/** Never rejects. */
export async function checkFcpxml(
  file: string,
  given: ToolDeps & { appPath: string | null | undefined; timeoutMs?: number },
): Promise<DtdVerdict> {
  try {
    return await check(file, given);
  } catch (error) {
    return { ok: false, why: "error", line: firstErrorLine(errorMessage(error)) };
  }
}

async function check(
  file: string,
  {
    apps = platform().apps,
    appPath,
    timeoutMs,
  }: ToolDeps & { appPath: string | null | undefined; timeoutMs?: number },
): Promise<DtdVerdict> {
  if (!isAbsolute(file) || extname(file) !== ".fcpxml") return { ok: false, why: "not-fcpxml" };
  const bytes = await readFile(file).catch(() => null);
  if (!bytes) return { ok: false, why: "unreadable" };
  const version = fcpxmlVersion(bytes.subarray(0, HEAD_BYTES).toString("utf8"));
  if (!version) return { ok: false, why: "no-version" };

  const dtd = dtdPath(appPath, version);
  if (!dtd) return { ok: false, why: "no-app", version };
  const isFile = await stat(dtd).then(
    (found) => found.isFile(),
    () => false,
  );
  if (!isFile) return { ok: false, why: "no-dtd", version };

  const hash = sha256(bytes);
  try {
    // Exports come from outside: no network, and entities stay unexpanded.
    // xmllint can't open a DTD by a path with a space in it, such as Final Cut's own.
    const args = ["--nonet", "--noout", "--dtdvalid", pathToFileURL(dtd).href, file];
    await apps.tool("xmllint", args, { timeout: timeoutMs || CHECK_MS });
  } catch (error) {
    return { ok: false, version, dtd, ...failureOf(error, file) };
  }

  const after = await readFile(file).catch(() => null);
  if (!after) return { ok: false, why: "unreadable", version, dtd };
  if (sha256(after) !== hash) return { ok: false, why: "changed", version, dtd };
  return { ok: true, file, version, dtd, sha256: hash };
}

function failureOf(error: unknown, file: string): { why: DtdFailure; line?: string } {
  const { code, killed, stderr } = isRecord(error) ? error : {};
  if (code === "ENOENT") return { why: "no-xmllint" };
  const complaint = typeof stderr === "string" && stderr.trim() ? stderr : errorMessage(error);
  return { why: killed === true ? "timeout" : "invalid", line: firstErrorLine(complaint, file) };
}

/** The line of a tool's complaint that says what is wrong, without the file's folder. */
export function firstErrorLine(complaint: string, file?: string): string {
  const lines = complaint
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter(Boolean);
  if (lines[0]?.startsWith("Command failed:")) lines.shift();
  let line = lines.find((one) => /error/i.test(one)) ?? lines[0] ?? "";
  if (file) {
    const folder = dirname(file);
    line = line
      .replaceAll(`${folder}${sep}`, "")
      .replaceAll(`${pathToFileURL(folder).pathname}/`, "");
  }
  // eslint-disable-next-line no-control-regex -- they would break the log's line
  return cutText(line.replace(/[\u0000-\u001f\u007f]/g, " "), MAX_LINE);
}

/**
 * NAME     xml-exported: whether an XML export landed, judged by the file
 * NOTES    Pure. A file that Final Cut's own DTD did not accept is never verified.
 */
import { isAbsolute, normalize, relative } from "node:path";
import { type Judged, MTIME_SLACK_MS, type Verdict } from "#main/editing/postconditions.ts";
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";

/** The check did not run, so the file may still be good. */
const DTD_UNCHECKED: ReadonlySet<unknown> = new Set([
  "no-app",
  "no-dtd",
  "no-xmllint",
  "timeout",
  "error",
]);

export function xmlExported(given: unknown): Judged {
  const read: UnknownRecord = isRecord(given) ? given : {};
  const { file, dir, since, mtimeMs, sizes, dtd } = read;
  const answer = (verdict: Verdict, why: string | null): Judged => ({ verdict, why, evidence: {} });
  if (typeof file !== "string" || !isAbsolute(file)) return answer("failed", "no-file");
  if (typeof dir !== "string" || !isAbsolute(dir)) return answer("failed", "no-folder");
  const inside = relative(normalize(dir), normalize(file));
  if (!inside || inside.startsWith("..") || isAbsolute(inside)) return answer("failed", "outside");
  if (!isNumber(since) || !isNumber(mtimeMs) || mtimeMs < since - MTIME_SLACK_MS)
    return answer("failed", "stale");
  const seen = (Array.isArray(sizes) ? sizes : []).filter(isNumber);
  const [first = 0] = seen;
  if (seen.length < 2 || first <= 0 || seen.at(-1) !== first)
    return answer("unverified", "still-writing");
  if (!isRecord(dtd)) return answer("unverified", "not-checked");
  if (dtd["ok"] === true) return answer("verified", null);
  return DTD_UNCHECKED.has(dtd["why"])
    ? answer("unverified", "not-checked")
    : answer("failed", "dtd");
}

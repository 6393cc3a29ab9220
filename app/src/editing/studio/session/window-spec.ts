/**
 * NAME     window-spec: a render spec as the Studio's page may see it
 * PURPOSE  The page plays files by their addresses, and never learns a path.
 * SCOPE    forWindow. Pure.
 */
import { basename } from "node:path";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";

const PATH = /^(?:\/|~\/|[a-z]:\\)/i;

/** These hold what the movie's viewer reads, which may begin with a slash. */
const READ_BY_VIEWERS = ["captions", "titles", "chapters"];
const TEXT_KEYS = new Set(["text", "sub", "name"]);

/** `urls` holds the address of each media id that plays. */
export function forWindow(given: unknown, urls: ReadonlyMap<string, string>): UnknownRecord {
  const spec: UnknownRecord = isRecord(given) ? given : {};
  const seen = new Set<unknown>();
  const media = (Array.isArray(spec["media"]) ? spec["media"] : [])
    .filter(isRecord)
    .map(({ id, kind }) => {
      const plays = (kind === "video" || kind === "audio") && !seen.has(id);
      if (plays) seen.add(id);
      const url = plays && typeof id === "string" ? urls.get(id) : undefined;
      return { id, kind, ...(url && { url }) };
    });
  const { file, ...output }: UnknownRecord = isRecord(spec["output"]) ? spec["output"] : {};
  const name = typeof file === "string" ? basename(file) : "";
  const shown = { ...spec, media, output: { ...output, ...(name && { name }) } };
  const texts = READ_BY_VIEWERS.filter((key) => key in shown).map((key) => [
    key,
    withoutPaths(Reflect.get(shown, key), TEXT_KEYS),
  ]);
  return { ...(withoutPaths(shown) as UnknownRecord), ...Object.fromEntries(texts) };
}

/** Drops every text that looks like a path, except under the keys to keep. */
function withoutPaths(value: unknown, kept: ReadonlySet<string> = new Set()): unknown {
  const isPath = (inner: unknown) => typeof inner === "string" && PATH.test(inner);
  if (Array.isArray(value))
    return value.filter((inner) => !isPath(inner)).map((inner) => withoutPaths(inner, kept));
  if (!isRecord(value)) return value;
  const entries = Object.entries(value).filter(([key, inner]) => kept.has(key) || !isPath(inner));
  return Object.fromEntries(entries.map(([key, inner]) => [key, withoutPaths(inner, kept)]));
}

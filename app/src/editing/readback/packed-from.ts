/**
 * NAME     packed-from: takes an export whose form its own text shows
 */
import { readFile } from "node:fs/promises";
import { basename } from "node:path";
import type { UnknownRecord } from "#main/shared/values.ts";
import { MAX_TIMELINE_BYTES, packTimeline, type Route } from "./pack-timeline.ts";
import type { ReadOutcome } from "./walkthrough.ts";
import type { Seen } from "./watch.ts";

/** For an export that has no DTD to be checked with. */
export async function packedFrom(
  { file, sizes }: Seen,
  route: Route,
  {
    editor,
    label,
    at,
    lines,
    versionOf,
  }: {
    editor: "premiere" | "resolve";
    /** Label of the folder. */
    label: string;
    at: number;
    lines: { tooLarge: string; invalid: string; read: string; notSeen: (folder: string) => string };
    /**
     * Both recognises the form and names the version; null or an empty string refuses the file as
     * invalid.
     */
    versionOf: (bytes: Uint8Array) => string | null;
  },
): Promise<ReadOutcome> {
  const evidence: UnknownRecord = { file_name: basename(file), sizes };
  const refuse = (why: string, line: string): ReadOutcome => ({
    ok: false,
    why,
    route,
    line,
    evidence,
  });
  // Uses the last size the watch saw, so a file known to be oversized is never loaded into memory.
  if ((sizes.at(-1) ?? 0) > MAX_TIMELINE_BYTES) return refuse("too-large", lines.tooLarge);
  const bytes = await readFile(file).catch(() => null);
  if (!bytes) return refuse("unreadable", lines.notSeen(label));
  // The file can grow between the watch and the read, so the real length is measured too, before
  // `versionOf` has to scan it.
  if (bytes.length > MAX_TIMELINE_BYTES) return refuse("too-large", lines.tooLarge);
  const version = versionOf(bytes);
  if (!version) return refuse("invalid", lines.invalid);
  // `editor` must be passed on, since `packTimeline` falls back to "finalcut" without it.
  const fact = packTimeline(bytes, { file, version, route, at, editor });
  if (!fact) return refuse("too-large", lines.tooLarge);
  // The version goes into a copy of the evidence; refusals carry only the name and sizes.
  return { ok: true, route, fact, evidence: { ...evidence, version }, line: lines.read };
}

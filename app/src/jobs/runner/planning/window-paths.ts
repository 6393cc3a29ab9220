/**
 * NAME     window-paths: checks the files that a page names in a plan
 * PURPOSE  A page may only name what the user picked or dropped.
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";

export interface PathsRefused {
  ok: false;
  refused?: number;
  errors: [string];
}

/** Returns null when the plan may be made. */
export function windowPathsRefused(
  params: UnknownRecord,
  issued: { has(path: unknown): boolean },
): PathsRefused | null {
  const { music, audio, angles, broll, file, outDir } = params;
  if (isRecord(music) && "loops" in music) {
    return { ok: false, errors: ["a bed's loops come from this Mac's own library, not a request"] };
  }
  const { roots, clips } = isRecord(broll) ? broll : {};
  const named = [
    file,
    outDir,
    ...filesOf([audio, music]),
    ...filesOf(angles),
    ...(Array.isArray(roots) ? roots : []),
    ...filesOf(clips),
  ].filter((path) => (path ?? null) !== null);
  const refused = named.filter((path) => !issued.has(path)).length;
  if (refused === 0) return null;
  const files = refused === 1 ? "file was" : "files were";
  const why = `pick or drop the recording here: ${refused} ${files} not chosen by you`;
  return { ok: false, refused, errors: [why] };
}

function filesOf(list: unknown): unknown[] {
  return (Array.isArray(list) ? list : []).filter(isRecord).map(({ file }) => file);
}

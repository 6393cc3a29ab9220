/**
 * NAME     read-asks: rebuilds what a plan asks of this computer
 * PURPOSE  A page can send a plan too. Its files count only when the user handed them over.
 */
import type { IssuedPaths } from "#main/services/security/issued-paths.ts";
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { PlanAsks } from "../../video-options/plan-params.ts";
import { MAX_ANGLES } from "../pickers.ts";

const MAX_FOOTAGE = 32;

const textOr = <Other>(value: unknown, other: Other): string | Other =>
  typeof value === "string" ? value : other;

export function readAsks(given: UnknownRecord): PlanAsks {
  const { style, music, cameras, broll, reference, lut, native, subtitles, strength } = given;
  const { from, mood, level } = isRecord(music) ? music : {};
  return {
    ...(style === "mine" && { style }),
    ...(isRecord(music) && {
      music: { from: textOr(from, "loops"), mood: textOr(mood, null), level: textOr(level, null) },
    }),
    ...(cameras === true && { cameras }),
    ...(typeof broll === "string" && { broll }),
    ...(typeof reference === "string" && { reference }),
    ...(isRecord(lut) && { lut: { name: textOr(lut["name"], null) } }),
    ...(Array.isArray(native) && { native: native.filter((it) => typeof it === "string") }),
    ...(subtitles === true && { subtitles }),
    ...(isNumber(strength) && { strength }),
  };
}

/** Files that were chosen before. A panel opens only for what is undefined. */
export interface Picked {
  music?: string | null;
  reference?: string | null;
  cameras?: string[];
  broll?: string[];
  subtitles?: string | null;
}

/** The files that the Edit Studio's window had picked, or that belong to the plan before this one. */
export function pickedOf(
  { music, reference, cameras, broll, subtitles }: UnknownRecord,
  issuedPaths: Pick<IssuedPaths, "has">,
): Picked {
  const isIssued = (path: unknown): path is string =>
    typeof path === "string" && issuedPaths.has(path);
  const issuedIn = (paths: unknown): string[] =>
    (Array.isArray(paths) ? paths : []).filter(isIssued);
  return {
    ...(music !== undefined && { music: isIssued(music) ? music : null }),
    ...(reference !== undefined && { reference: isIssued(reference) ? reference : null }),
    ...(cameras !== undefined && { cameras: issuedIn(cameras).slice(0, MAX_ANGLES) }),
    ...(broll !== undefined && { broll: issuedIn(broll).slice(0, MAX_FOOTAGE) }),
    subtitles: isIssued(subtitles) ? subtitles : null,
  };
}

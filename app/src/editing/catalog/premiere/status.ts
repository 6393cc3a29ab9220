/**
 * NAME     status: tells in a sentence whether Premiere Pro is installed
 */
import type { EditorCatalog } from "../record/types.ts";

export const NOT_INSTALLED_LINE = "Premiere Pro isn't installed on this Mac.";
export const UNREADABLE_LINE =
  "There's an app that looks like Premiere Pro on this Mac, but I couldn't read it.";

export type BuiltPremiere =
  | { ok: true; catalog: EditorCatalog }
  | {
      ok: false;
      /** Null for an app that could not be read: it may be a Premiere Pro. */
      installed: false | null;
      reason: "not-installed" | "unreadable";
      line: string;
    };

export interface PremiereStatus {
  /** Null when it isn't known. */
  installed: boolean | null;
  line: string;
  version?: string | null;
}

export function premiereStatus(result: BuiltPremiere | null): PremiereStatus {
  if (!result)
    return { installed: null, line: "I haven't looked for Premiere Pro on this Mac yet." };
  if (!result.ok) {
    const isUnknown = result.installed === null;
    return {
      installed: isUnknown ? null : false,
      line: isUnknown ? UNREADABLE_LINE : NOT_INSTALLED_LINE,
    };
  }
  const { app } = result.catalog;
  const version = app?.version ?? null;
  const year = app?.year ? ` ${app.year}` : "";
  const line = `Premiere Pro${year}${version ? ` (${version})` : ""} is installed.`;
  return { installed: true, version, line };
}

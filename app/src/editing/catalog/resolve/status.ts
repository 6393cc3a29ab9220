/**
 * NAME     status: tells in a sentence which DaVinci Resolve is installed
 */
import type { EditorCatalog, ResolveEdition } from "../record/types.ts";
import { provenEdition } from "./features.ts";

/**
 * The keys are the reasons that the look-up and the identity check give. "not-found" has to stay
 * among them, because it is the fallback for the others.
 */
const NOT_INSTALLED_LINES: ReadonlyMap<string, string> = new Map([
  ["not-found", "DaVinci Resolve isn't installed on this Mac."],
  ["lookup-failed", "I couldn't check whether DaVinci Resolve is installed on this Mac."],
  ["unreadable", "DaVinci Resolve is on this Mac, but I couldn't read it."],
  ["not-resolve", "The app in DaVinci Resolve's place on this Mac is another one."],
]);

export interface ResolveStatus {
  installed: boolean;
  why: string | null;
  edition: ResolveEdition["value"] | null;
  line: string;
}

export function resolveStatus(catalog: EditorCatalog | null): ResolveStatus {
  if (catalog?.editor !== "resolve" || !catalog.installed) {
    // No catalog, or a reason without a sentence here, is told as "not-found".
    const known = catalog?.why && NOT_INSTALLED_LINES.has(catalog.why) ? catalog.why : "not-found";
    const line = NOT_INSTALLED_LINES.get(known) ?? "";
    return { installed: false, why: known, edition: null, line };
  }
  const edition = provenEdition(catalog.edition);
  // Carries its own leading space, so a missing version leaves no gap: "Studio 20.2.1 is
  // installed" or "Studio is installed".
  const version = catalog.app?.version ? ` ${catalog.app.version}` : "";
  // Needs one sentence for each value that provenEdition can return, as the result picks by that
  // key.
  const lines = {
    studio: `DaVinci Resolve Studio${version} is installed.`,
    free: `DaVinci Resolve${version} (the free edition) is installed; an edit comes in as a file you import.`,
    unknown: `DaVinci Resolve${version} is installed; its edition isn't confirmed, so an edit comes in as a file you import.`,
  };
  return { installed: true, why: null, edition, line: lines[edition] };
}

/**
 * NAME     resolve-library: finds the user's own footage for an edit's cutaways, before its price
 * PURPOSE  Clips come from the recording's own event, or from folders that the user chooses. None is guessed.
 */
import { basename, dirname } from "node:path";
import { cleanName } from "#main/editing/cards/index.ts";
import type { LibraryClip } from "#main/shared/video-wire.ts";
import { MEDIA } from "../locate/library.ts";
import { inventoryLibrary, type ProbeClip } from "./inventory.ts";
import { eventRootOf, isPlainPath, libraryRoots, linkedEventRoot, MAX_ROOTS } from "./roots.ts";

export interface LibraryRequest {
  /** "event", or "folders" that the user chooses. */
  from: string;
  /** The recording that is edited. */
  file: string;
  /** The Final Cut library that the edit goes into. */
  library: string | null;
}

export type LibraryAnswer =
  | {
      ok: true;
      roots: string[];
      clips: LibraryClip[];
      /** How many files were passed over. */
      skipped: number;
    }
  | { ok: false; error: string };

export async function resolveLibrary(
  { from, file, library }: LibraryRequest,
  { probe, pickFolders }: { probe: ProbeClip; pickFolders: () => Promise<readonly string[]> },
): Promise<LibraryAnswer> {
  const event =
    from === "event" ? (eventRootOf(file) ?? (await linkedEventRoot(file, library))) : null;
  const folders = event ? [event] : (await pickFolders().catch(() => [])).filter(isPlainPath);
  if (folders.length === 0) return { ok: false, error: "cancelled" };
  const roots = await libraryRoots(folders.slice(0, MAX_ROOTS));
  if (roots.length === 0) return { ok: false, error: "that folder could not be read" };
  const where = event ? `the “${nameOf(event, 40)}” event` : wordsFor(roots);
  const { clips, skipped } = await inventoryLibrary({ roots, main: file }, probe);
  if (clips.length === 0) {
    return { ok: false, error: `no video clip in ${where} could be read` };
  }
  return { ok: true, roots, clips, skipped: skipped.length };
}

function wordsFor(roots: readonly string[]): string {
  const [root = ""] = roots;
  return roots.length === 1 ? `“${nameOf(root, 30)}”` : `${roots.length} folders`;
}

/** An event's folder of recordings goes by the event's name. */
function nameOf(root: string, max: number): string {
  return cleanName(basename(basename(root) === MEDIA ? dirname(root) : root), max);
}

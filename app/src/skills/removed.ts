/**
 * NAME     removed: deletes a skill's file, and brings the latest one back
 * PURPOSE  A skill is often the only copy of its text, and Remove stands beside its switch.
 * SCOPE    createRemovedSkill, for ipc/skills.ts; removeFile, for those who know the files
 * NOTES    The text is kept in memory only.
 */
import { readFileSync, rmSync } from "node:fs";
import type { Done, Refused } from "#bridge/types/skills.ts";
import { attempt, errorMessage } from "#main/shared/errors.ts";
import { pathExists, writeFileAtomicSync } from "#main/shared/files.ts";

/** `text`: null if the file could not be read. */
export type Removed = { ok: true; path: string; text: string | null } | Refused;

/** `whole`: the file's folder, if that goes, too. Throws if it cannot be deleted. */
export function removeFile(path: string, whole = path): Removed {
  const text = attempt(() => readFileSync(path, "utf8")) ?? null;
  rmSync(whole, { recursive: true });
  return { ok: true, path, text };
}

export function createRemovedSkill() {
  let latest: Extract<Removed, { ok: true }> | null = null;
  return {
    keep(removed: Removed): Done {
      if (!removed.ok) return removed;
      latest = removed;
      return { ok: true };
    },
    bringBack(): Done {
      const { path, text = null } = latest ?? {};
      if (!path || text === null) return { ok: false, reason: "nothing to bring back" };
      try {
        if (pathExists(path)) return { ok: false, reason: "exists" }; // added again since
        writeFileAtomicSync(path, text);
      } catch (error) {
        return { ok: false, reason: errorMessage(error) };
      }
      latest = null;
      return { ok: true };
    },
  };
}

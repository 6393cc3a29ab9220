/**
 * NAME     versions: Undo and Redo of an edit that was made
 * NOTES    They show another version from this computer. Nothing is made or paid.
 */
import { refusedWith } from "./state.ts";
import { travelLine } from "./lines.ts";
import {
  type Answer,
  CLOSED,
  type MadeEdit,
  type OpenEdit,
  refused,
  type Studio,
} from "./types.ts";

export const NOT_IN_EDITOR = refused("not-in-editor");

/** Runs a step on the edit that was made. */
export function onMade<T>(
  studio: Studio,
  step: (edit: OpenEdit, made: MadeEdit) => T,
): T | typeof CLOSED {
  const { open } = studio;
  if (!open) return CLOSED;
  return open.made ? step(open, open.made) : NOT_IN_EDITOR;
}

/** Reads which versions Undo and Redo lead to. */
export async function refreshHistory({ deps }: Studio, edit: OpenEdit): Promise<void> {
  const { made } = edit;
  if (!made) return;
  const found = await deps.lane.history(edit.runId).catch(() => null);
  const versionOf = (item: { version: number } | null | undefined) =>
    item && Number.isInteger(item.version) && item.version > 0 ? { version: item.version } : null;
  made.history = { back: versionOf(found?.back), forward: versionOf(found?.forward) };
}

/** `reopen` opens a version from this computer's own copy. */
export async function travel(
  studio: Studio,
  to: "back" | "forward",
  reopen: (runId: string) => Promise<Answer>,
): Promise<Answer> {
  return onMade(studio, async (edit): Promise<Answer> => {
    if (studio.travelling) return refusedWith(studio, edit, "traveling");
    const { lane, platform } = studio.deps;
    studio.travelling = true;
    try {
      const answer = await lane.revert(edit.runId, to).catch(() => null);
      if (studio.open !== edit) return CLOSED;
      if (answer?.ok) return await reopen(answer.runId);
      await refreshHistory(studio, edit);
      if (studio.open !== edit) return CLOSED;
      const why = answer?.error || "unavailable";
      return refusedWith(studio, edit, why, travelLine(why, platform));
    } finally {
      studio.travelling = false;
    }
  });
}

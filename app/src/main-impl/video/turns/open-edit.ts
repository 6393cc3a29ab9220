/**
 * NAME     open-edit: handles "open my last edit"
 * PURPOSE  These words open the kept edit or say why not. They never become a task that looks for an app.
 */
import {
  isEditorAppWords,
  isShowEditorWords,
} from "#main/editing/gates/spoken-turns/editor-words.ts";
import { createLog } from "#main/shared/log.ts";
import type { EditingLane } from "./lane.ts";

const log = createLog("edit");

export interface OpenEditDeps {
  editing: EditingLane;
  /** The user's switches in Settings. */
  isStudioAllowed: () => boolean;
}

/**
 * Resolves to the line that tells why no edit was opened, to an empty one if it was, and to null for other words.
 * `isTried`: the editing lane has already tried to open it.
 */
export async function openEdit(
  words: string,
  { editing, isStudioAllowed }: OpenEditDeps,
  { isTried = false } = {},
): Promise<string | null> {
  if (!isShowEditorWords(words)) return null;
  const isAllowed = isStudioAllowed();
  const target = isAllowed ? editing.editorTarget() : null;
  if (target && !isTried && (await isShown(target.runId, editing))) return "";
  if (isEditorAppWords(words)) return null; // "open the editor" may mean the user's own app
  const lines = editing.linesOf(words);
  if (target) return lines.editorRefused;
  return editing.keptInEditor() && !isAllowed ? lines.editorOffOpen : lines.noEditorEdit;
}

async function isShown(runId: string, editing: EditingLane): Promise<boolean> {
  try {
    return (await editing.showInEditor(runId)).ok;
  } catch (error) {
    log.warn("could not open the kept edit:", error);
    return false;
  }
}

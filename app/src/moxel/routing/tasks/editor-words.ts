/**
 * NAME     editor-words: handles "open my last edit"
 * PURPOSE  These words open the kept edit or say why not. They never become a task that looks for an app.
 * SCOPE    createEditorWords, for spoken turns and for tasks
 */
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { EditingLane, Neighbours } from "../neighbours.ts";

const log = createLog("edit");

export type EditorOutcome =
  | { handled: false }
  | { handled: true; why: "shown" | "parked" | "editorRefused" | "none"; line: string | null };

export interface EditorWords {
  /** `spoken`: say the line here. `tried`: the editing lane has already tried to open the edit. */
  openEditorWords(
    words: string,
    options: { spoken: boolean; tried?: boolean; isStale?: () => boolean },
  ): Promise<EditorOutcome>;
  /** The line for words that found no edit to open. */
  openEditorLine(words: string): string | null;
}

export function createEditorWords(deps: {
  neighbours: Pick<Neighbours, "editing">;
  isStudioAllowed: () => boolean;
}): EditorWords {
  function openEditorLine(words: string): string | null {
    const lane = deps.neighbours.editing;
    if (!lane) return null;
    const line = attempt(() => {
      const isSwitchedOff = lane.keptInEditor() && !deps.isStudioAllowed();
      const key = isSwitchedOff ? "editorOffOpen" : "noEditorEdit";
      return lane.parkedLine(words) ?? lane.linesOf(words)[key];
    });
    return line ?? null;
  }

  return {
    openEditorLine,
    async openEditorWords(words, { spoken, tried = false, isStale }) {
      const lane = deps.neighbours.editing;
      if (!lane?.gates.isShowEditorWords(words)) return { handled: false };
      const shown = !deps.isStudioAllowed() ? "none" : tried ? "refused" : await showEdit(lane);
      if (shown === "shown") return { handled: true, why: "shown", line: null };

      const tell = (why: "parked" | "editorRefused" | "none", line: string | null) => {
        if (spoken && line && !isStale?.()) attempt(() => lane.sayVideoLine(line));
        return { handled: true, why, line } as const;
      };
      if (lane.gates.isEditorAppWords(words)) {
        // "Open the editor" may mean the user's own app.
        const parked = /\bvideos?\b/i.test(words) && lane.parkedLine(words);
        return parked ? tell("parked", parked) : { handled: false };
      }
      if (shown === "none") return tell("none", openEditorLine(words));
      const line = attempt(() => lane.parkedLine(words) ?? lane.linesOf(words).editorRefused);
      return tell("editorRefused", line ?? null);
    },
  };
}

async function showEdit(lane: EditingLane): Promise<"shown" | "refused" | "none"> {
  try {
    const target = lane.editorTarget();
    if (!target) return "none";
    return (await lane.showInEditor(target.runId)).ok ? "shown" : "refused";
  } catch (error) {
    log.warn("could not open the kept edit:", error);
    return "none";
  }
}

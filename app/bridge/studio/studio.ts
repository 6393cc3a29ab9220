/**
 * NAME     studio: the surface `studio` of the Edit Studio window
 * PURPOSE  an edit's choices by hand; there is no start, since the yes to the price is given on the character's card
 * SCOPE    createStudio
 */
import type { Bound } from "../wire.ts";

export type Studio = ReturnType<typeof createStudio>;

export function createStudio({ ask, hear }: Bound) {
  return Object.freeze({
    state: () => ask("studio:state"),
    set: (path: unknown, value: unknown) => ask("studio:set", { path, value }),
    preset: (id: unknown) => ask("studio:preset", { id }),
    price: () => ask("studio:price"),
    /** Which of the main process's pickers, never a path. */
    pick: (kind: unknown) => ask("studio:pick", { kind }),
    stills: () => ask("studio:stills"),
    logo: () => ask("studio:logo"),
    saveDefault: () => ask("studio:save-default"),
    savePreset: (name: unknown) => ask("studio:save-preset", { name }),
    deletePreset: (id: unknown) => ask("studio:delete-preset", { id }),
    cancel: () => ask("studio:cancel"),
    skinRetry: (what: unknown) => ask("studio:skin-retry", { what }),
    choose: (id: unknown) => ask("studio:choose", { id }),
    openInFinalCut: () => ask("studio:open-final-cut"),
    exportMovie: (options: unknown) => ask("studio:export", options),
    exportCancel: () => ask("studio:export-cancel"),
    exportReveal: () => ask("studio:export-reveal"),
    exportDismiss: () => ask("studio:export-dismiss"),
    ask: (words: unknown) => ask("studio:ask", { words }),
    bed: () => ask("studio:bed"),
    edit: (edit: unknown) => ask("studio:edit", edit),
    undo: () => ask("studio:undo"),
    redo: () => ask("studio:redo"),
    /** A nudge to ask for the state again. */
    onChanged(listener: () => void): void {
      if (typeof listener !== "function") return;
      hear("studio:state-changed", () => {
        try {
          listener();
        } catch {
          // the next nudge reads again
        }
      });
    },
  });
}

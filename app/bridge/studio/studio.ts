/**
 * NAME     studio: the surface `studio` of the Edit Studio window
 * PURPOSE  Lets the user adjust an edit by hand. There is no start member: the price is approved on
 *          Moxel's card.
 * SCOPE    createStudio
 */
import type { StudioStep } from "#page/lib/common/studio-words.ts";
import type { Bound } from "../wire.ts";

export type Studio = ReturnType<typeof createStudio>;

export function createStudio({ invoke, listen }: Bound) {
  return Object.freeze({
    state: () => invoke("studio:state"),
    set: (path: unknown, value: unknown) => invoke("studio:set", { path, value }),
    preset: (id: unknown) => invoke("studio:preset", { id }),
    price: () => invoke("studio:price"),
    /** Names one of the main process's pickers, never a path. */
    pick: (kind: unknown) => invoke("studio:pick", { kind }),
    stills: () => invoke("studio:stills"),
    logo: () => invoke("studio:logo"),
    saveDefault: () => invoke("studio:save-default"),
    savePreset: (name: unknown) => invoke("studio:save-preset", { name }),
    deletePreset: (id: unknown) => invoke("studio:delete-preset", { id }),
    cancel: () => invoke("studio:cancel"),
    skinRetry: (what: unknown) => invoke("studio:skin-retry", { what }),
    choose: (id: unknown) => invoke("studio:choose", { id }),
    openInFinalCut: () => invoke("studio:open-final-cut"),
    exportMovie: (options: unknown) => invoke("studio:export", options),
    exportCancel: () => invoke("studio:export-cancel"),
    exportReveal: () => invoke("studio:export-reveal"),
    exportDismiss: () => invoke("studio:export-dismiss"),
    ask: (words: unknown) => invoke("studio:ask", { words }),
    bed: () => invoke("studio:bed"),
    edit: (edit: unknown) => invoke("studio:edit", edit),
    undo: () => invoke("studio:undo"),
    redo: () => invoke("studio:redo"),
    onStep(listener: (step: StudioStep) => void): void {
      if (typeof listener === "function") listen("studio:step", listener);
    },
    /** Tells the page to request the state again. */
    onChanged(listener: () => void): void {
      if (typeof listener !== "function") return;
      listen("studio:state-changed", () => {
        try {
          listener();
        } catch {
          // the next change event reads again
        }
      });
    },
  });
}

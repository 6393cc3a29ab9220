/**
 * NAME     panel: the surface `panel` of the Windows taskbar-corner panel
 * PURPOSE  Sends the user's typing, taps and drops, and receives the panel's state.
 * SCOPE    createPanel
 */
import type { PanelEvent, PanelState } from "../types/panel.ts";
import type { Bound } from "../wire.ts";

export type Panel = ReturnType<typeof createPanel>;

export function createPanel({ send, listen }: Bound, pathOfFile: (file: File) => string) {
  return Object.freeze({
    send: (event: PanelEvent) => send("panel:event", event),
    /**
     * Takes the path from the dropped File, never from a string. Empty when the file is not on
     * disk.
     */
    pathOf(file: File): string {
      try {
        return pathOfFile(file) || "";
      } catch {
        return "";
      }
    },
    onState(listener: (state: PanelState) => void): void {
      if (typeof listener !== "function") return;
      listen("panel:state", (state) => {
        try {
          listener(state);
        } catch {
          // the next state repaints the page
        }
      });
    },
  });
}

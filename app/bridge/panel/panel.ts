/**
 * NAME     panel: the surface `panel` of the Windows taskbar-corner panel
 * PURPOSE  what was typed, tapped or dropped there goes out, the panel's state comes in
 * SCOPE    createPanel
 */
import type { PanelEvent, PanelState } from "../types/panel.ts";
import type { Bound } from "../wire.ts";

export type Panel = ReturnType<typeof createPanel>;

export function createPanel({ tell, hear }: Bound, pathOfFile: (file: File) => string) {
  return Object.freeze({
    send: (event: PanelEvent) => tell("panel:event", event),
    /** Read from the drop itself, never from a text; empty when the file lies nowhere on disk. */
    pathOf(file: File): string {
      try {
        return pathOfFile(file) || "";
      } catch {
        return "";
      }
    },
    onState(listener: (state: PanelState) => void): void {
      if (typeof listener !== "function") return;
      hear("panel:state", (state) => {
        try {
          listener(state);
        } catch {
          // the next state paints the page anew
        }
      });
    },
  });
}

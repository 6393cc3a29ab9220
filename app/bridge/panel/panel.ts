/**
 * NAME     panel: the surface `panel` of the Windows taskbar-corner panel
 * PURPOSE  what was typed, tapped or dropped there goes out, the panel's state comes in
 * SCOPE    createPanel
 */
import type { PayloadOf } from "../channels.ts";
import type { Bound } from "../wire.ts";

export type Panel = ReturnType<typeof createPanel>;

export function createPanel({ tell, hear }: Bound, pathOfFile: (file: File) => string) {
  return Object.freeze({
    send: (event: unknown) => tell("panel:event", event),
    /** Read from the drop itself, never from a text; empty when the file lies nowhere on disk. */
    pathOf(file: File): string {
      try {
        return pathOfFile(file) || "";
      } catch {
        return "";
      }
    },
    onState(listener: (state: PayloadOf<"panel:state">) => void): void {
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

/**
 * NAME     protocol: the messages between the app and its small surface, one JSON object per line
 * PURPOSE  The Mac's notch and the Windows panel accept the same commands and report the same events.
 * SCOPE    Exports NotchCommand, NotchEvent and readNotchEvent, and the phases, limits and skinOf for surface
 *          implementations.
 * NOTES    A surface ignores commands and fields that it does not know.
 */
import type { NotchPhase, Pill, TapeStep } from "#bridge/types/panel.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { parseRecord } from "#main/shared/values.ts";
import type { Card } from "./card-rules.ts";

export const PHASES = [
  "idle",
  "hovering",
  "expanded",
  "listening",
  "thinking",
  "speaking",
] as const satisfies readonly NotchPhase[];
export const STEP_STATUSES = [
  "pending",
  "running",
  "done",
  "vetoed",
] as const satisfies readonly TapeStep["status"][];

export { MIC_SENTINEL } from "#page/lib/panel/view.ts";
export type { NotchPhase, Pill, TapeStep } from "#bridge/types/panel.ts";

export type NotchCommand =
  | { cmd: "show" | "hide" | "tapeClear" | "cardClear" | "chordTap" | "quit" }
  | { cmd: "setActivity"; phase: NotchPhase }
  | { cmd: "tape"; steps: readonly TapeStep[] }
  | { cmd: "card"; card: Card }
  | { cmd: "model"; text: string }
  /** `selected`: the next word that the user types replaces it. Only the panel can do that. */
  | { cmd: "draft"; text: string; selected?: true }
  | { cmd: "pills"; pills: readonly Pill[] }
  | { cmd: "skin"; skin: string }
  | { cmd: "micWatch"; token: "on" | "off" }
  | { cmd: "dictating"; on: boolean }
  | { cmd: "tray"; kind: "open" | "settings" };

/** A surface drops a longer line, as it drops one that does not parse. */
export const LINE_MAX = 256 * 1024;
/** The cap on the typing box's draft, in both directions: a whole question, since a refused one goes back into the box. */
export const DRAFT_MAX = 2_000;
export const DEFAULT_SKIN = "turquoise";
const SKIN_MAX = 32;

/** Always returns a valid skin id: without one, a surface falls back to a retired colour. */
export function skinOf(skin: unknown): string {
  return (typeof skin === "string" && cutText(skin.trim(), SKIN_MAX)) || DEFAULT_SKIN;
}

export type NotchEvent =
  /** The user has closed its notice, or its time was up. */
  | { event: "cardDismiss" }
  | { event: "ready" | "click" | "hoverEnter" | "hoverLeave" | "caret" }
  /** `micUse`: a JSON list of the other apps on the microphone. */
  | { event: "composeSubmit" | "draftChanged" | "fileDrop" | "micUse"; text: string }
  | { event: "quickAction"; id: string }
  | { event: "error"; message: string };

/** Returns null for a line that is not a known event. */
export function readNotchEvent(line: string): NotchEvent | null {
  const { event, text, id, message } = parseRecord(line) ?? {};
  switch (event) {
    case "ready":
    case "click":
    case "hoverEnter":
    case "hoverLeave":
    case "caret":
    case "cardDismiss":
      return { event };
    case "composeSubmit":
    case "draftChanged":
    case "fileDrop":
    case "micUse":
      return typeof text === "string" ? { event, text } : null;
    case "quickAction":
      return typeof id === "string" ? { event, id } : null;
    case "error":
      return { event, message: typeof message === "string" ? message : "" };
    default:
      return null;
  }
}

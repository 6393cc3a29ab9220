/**
 * NAME     page-event: validates a message from the panel's page
 * PURPOSE  Even a faulty page can send only what its buttons send, and only for what it currently shows.
 * SCOPE    Exports pageEvent. Pure.
 */
import { isRecord } from "#main/shared/values.ts";
import { COMPOSE_MAX, ID_FORM, PATH_MAX, QUICK_ACTIONS, SIZE_MAX } from "../limits.ts";

export type Forward =
  | { event: "composeSubmit" | "draftChanged" | "fileDrop"; text: string }
  | { event: "quickAction"; id: string }
  | { event: "cardDismiss" | "hoverEnter" | "hoverLeave" | "caret" };
export type Local =
  | { type: "size"; height: number; width?: number }
  | { type: "dismiss" }
  | { type: "loaded" };

/** What the page shows. */
export interface PageContext {
  pills: readonly { id: string }[];
  card: object | null;
}

/** Returns null to drop the message. `forward` goes to the app as a surface event; `local` is handled by the panel. */
export function pageEvent(
  message: unknown,
  { pills, card }: PageContext,
): { forward: Forward } | { local: Local } | null {
  if (!isRecord(message)) return null;
  const { event, id } = message;
  const text = typeof message["text"] === "string" ? message["text"] : null;
  switch (event) {
    case "composeSubmit": {
      const words = text !== null && text.length <= COMPOSE_MAX ? text.trim() : "";
      return words ? { forward: { event, text: words } } : null;
    }
    case "draftChanged":
      if (text === null || text.length > COMPOSE_MAX) return null;
      return { forward: { event, text } };
    case "fileDrop":
      return text !== null && isOnDrive(text) ? { forward: { event, text } } : null;
    case "quickAction": {
      if (typeof id !== "string" || !ID_FORM.test(id)) return null;
      const isThere = QUICK_ACTIONS.has(id) || pills.some((pill) => pill.id === id);
      return isThere ? { forward: { event, id } } : null;
    }
    case "cardDismiss":
      return card ? { forward: { event } } : null;
    case "hoverEnter":
    case "hoverLeave":
    case "caret":
      return { forward: { event } };
    case "size": {
      const height = length(message["height"]);
      const width = length(message["width"]);
      return height ? { local: { type: event, height, ...(width && { width }) } } : null;
    }
    case "dismiss":
    case "loaded":
      return { local: { type: event } };
    default:
      return null;
  }
}

/** Reading any other path could contact another computer and leak the user's sign-in hash. */
function isOnDrive(path: string): boolean {
  return path.length <= PATH_MAX && /^[a-z]:\\(?![\\/])[^\0\r\n]*$/i.test(path);
}

/** Returns whole points, or 0 for an invalid value. */
function length(value: unknown): number {
  return typeof value === "number" && value > 0 && value <= SIZE_MAX ? Math.ceil(value) : 0;
}

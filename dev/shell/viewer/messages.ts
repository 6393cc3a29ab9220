/**
 * NAME     messages: what goes between a run of the app and the page that shows it
 * PURPOSE  one list for both ends
 * SCOPE    types only
 */
import type { Bounds, Point } from "#main/shell/contract.ts";

/** From the app's process, one at a time; pictures are PNG files in base64. */
export type Seen =
  | { is: "displays"; displays: { id: number; bounds: Bounds }[] }
  | { is: "desktop"; id: number; png: string }
  | { is: "windows"; windows: { id: number; bounds: Bounds; opacity: number }[] }
  | { is: "window"; id: number; png: string }
  | { is: "system"; tray: string | null; menu: string[]; panels: ShownPanel[]; opened: string[] };
export interface ShownPanel {
  kind: "message" | "files";
  title: string;
  message: string;
  detail: string;
  buttons: string[];
}

/** What the person at the page does. */
export type Done =
  | { is: "move"; at: Point }
  | { is: "down" | "up"; at: Point; button: number; clicks: number }
  | { is: "scroll"; at: Point; dx: number; dy: number }
  | { is: "key"; phase: "down" | "up"; key: string; modifiers: string[] }
  | { is: "tray" }
  | { is: "tray-item"; label: string }
  | { is: "answer"; choice: number | string[] | null };

/**
 * NAME     scene: what stands on a simulated desktop, as plain data
 * PURPOSE  a test or a journey says in a page what the screen shows, and the picture and every read agree with it
 * SCOPE    types and small makers; scenes/ holds the ready ones, apps/ the apps they are put together from
 * NOTES    every length is in device-independent points; a display's `at` is its place among the others
 */
import type { IconName } from "./icons.ts";
import type { TextStyleName } from "./text-metrics.ts";

export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}
export interface Point {
  x: number;
  y: number;
}
export type System = "mac" | "windows";

export interface DisplayData {
  id: number;
  label: string;
  at: Rect;
  scale: number;
}

export interface Scene {
  name: string;
  clock: string;
  displays: DisplayData[];
  /** The first is in front; each app's windows too are listed front to back. */
  apps: AppData[];
  clipboard?: string;
}

export interface AppData {
  name: string;
  /** How each system names the app: a bundle identifier, and an AppUserModelID or a program's file name. */
  ids: { mac: string; windows: string };
  pid: number;
  /** Built on Chromium: its page is a document of the web's kind, and macOS wakes its tree first. */
  chromium?: boolean;
  /** Windows drops the input of others to it. */
  elevated?: boolean;
  menus: MenuData[];
  windows: WindowData[];
}

export interface MenuData {
  name: string;
  items: MenuItemData[];
}
export interface MenuItemData {
  name: string;
  /** As "cmd+s"; on Windows cmd stands for Ctrl. */
  keys?: string;
  disabled?: boolean;
  ticked?: boolean;
  does?: Effect[];
  items?: MenuItemData[];
}

export interface WindowData {
  id: string;
  title: string;
  at: Rect;
  dark?: boolean;
  /** The document's path, where the app tells it. */
  file?: string;
  /** Waits to be opened. */
  closed?: boolean;
  /** Blocks its app's other windows until it closes. */
  modal?: boolean;
  content: Node;
}

/** What a press does to the desktop. Names are the `id`s of nodes and windows. */
export type Effect =
  | { show: string }
  | { hide: string }
  | { set: string; to: string }
  | { open: string }
  | { close: string }
  /** Shows the page of this address in the browser's front window. */
  | { go: string }
  | { run: Command };
export type Command =
  | "copy"
  | "cut"
  | "paste"
  | "select-all"
  | "undo"
  | "close-window"
  | "minimise"
  | "quit";

/** A colour of the window's theme, or one of its own as "#rrggbb". */
export type Tone = ToneName | `#${string}`;
export type ToneName =
  | "ground"
  | "side"
  | "control"
  | "button"
  | "line"
  | "edge"
  | "words"
  | "quiet"
  | "faint"
  | "accent"
  | "on-accent"
  | "select";

interface Common {
  id?: string;
  width?: number;
  height?: number;
  /** Takes this share of the room that is left. */
  grow?: number;
  hidden?: boolean;
  help?: string;
}

export type BoxRole =
  | "group"
  | "toolbar"
  | "list"
  | "row"
  | "table"
  | "table-row"
  | "cell"
  | "page"
  | "tabs";
export interface Box extends Common {
  is: "column" | "row";
  children: Node[];
  gap?: number;
  /** All sides, or above and below, then left and right. */
  pad?: number | readonly [number, number];
  /** Across the direction it runs in. */
  align?: "start" | "center" | "end" | "stretch";
  /** Along it; "apart" pushes the first and last to the edges. */
  pack?: "start" | "center" | "end" | "apart";
  fill?: Tone;
  edge?: Tone;
  radius?: number;
  /** A list's row, a tab: pressed, it is the one selected. */
  selected?: boolean;
  does?: Effect[];
  /** How readers know it; a box without one is layout alone. */
  as?: BoxRole;
  name?: string;
  /** Its content may be taller than it is. */
  scroll?: boolean;
  /** A page's, in a browser. */
  address?: string;
  /** Light, whatever the window is. */
  paper?: boolean;
}

export interface Text extends Common {
  is: "text";
  text: string;
  type?: TextStyleName;
  ink?: Tone;
  as?: "text" | "heading" | "link" | "caption";
  align?: "start" | "center" | "end";
  does?: Effect[];
}

export interface Button extends Common {
  is: "button";
  name: string;
  look?: "plain" | "main" | "quiet" | "tab";
  icon?: IconName;
  /** Return presses it, Escape the one that cancels. */
  key?: "return" | "escape";
  selected?: boolean;
  disabled?: boolean;
  does?: Effect[];
}

export interface Tick extends Common {
  is: "check" | "radio" | "switch";
  name: string;
  on: boolean;
  disabled?: boolean;
}

export interface Pick extends Common {
  is: "pick";
  name: string;
  value: string;
  options: string[];
}

export interface Field extends Common {
  is: "field";
  /** Without one, readers name the field by its value, as browsers do with the address. */
  name: string;
  value: string;
  hint?: string;
  look?: "boxed" | "bare";
  secure?: boolean;
  search?: boolean;
  /** Several paragraphs; Return breaks the line. */
  long?: boolean;
  type?: TextStyleName;
  /** The first paragraph is the document's title. */
  titled?: boolean;
  disabled?: boolean;
  /** The field the keyboard starts in. */
  focused?: boolean;
  /** Return goes to the address that was typed. */
  address?: boolean;
}

export interface Chart extends Common {
  is: "chart";
  name: string;
  bars: { name: string; value: number; strong?: boolean }[];
}

export interface Drawing extends Common {
  is: "drawing";
  name: string;
  width: number;
  height: number;
  /** Inner markup of an SVG as large as the drawing. */
  svg: string;
  radius?: number;
}

export interface Line extends Common {
  is: "line";
}

export type Node = Box | Text | Button | Tick | Pick | Field | Chart | Drawing | Line;

// ---- makers: a scene reads like the screen it describes -------------------------------------------------------------

export const column = (more: Omit<Box, "is" | "children">, ...children: Node[]): Box => ({
  is: "column",
  children,
  ...more,
});
export const row = (more: Omit<Box, "is" | "children">, ...children: Node[]): Box => ({
  is: "row",
  children,
  ...more,
});
export const text = (words: string, more: Omit<Text, "is" | "text"> = {}): Text => ({
  is: "text",
  text: words,
  ...more,
});
export const button = (name: string, more: Omit<Button, "is" | "name"> = {}): Button => ({
  is: "button",
  name,
  ...more,
});
export const field = (
  name: string,
  value: string,
  more: Omit<Field, "is" | "name" | "value"> = {},
): Field => ({ is: "field", name, value, ...more });

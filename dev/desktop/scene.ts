/**
 * NAME     scene: describes a simulated desktop's contents as plain data
 * PURPOSE  A test declares what is on screen, and the picture and every read agree with it.
 * SCOPE    Types and node builders. scenes.ts has the ready-made scenes, apps/ their apps.
 * NOTES    Lengths are device-independent points. A display's `at` is in global coordinates.
 */
import type { IconName } from "./drawing/icons.ts";
import type { TextStyleName } from "./drawing/text-metrics.ts";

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
  /** Front to back, as are each app's windows. */
  apps: AppData[];
  clipboard?: string;
}

export interface AppData {
  name: string;
  /** How each system names the app: a bundle identifier, and an AppUserModelID or a program's file name. */
  ids: { mac: string; windows: string };
  /** Above all ids of real processes: the app compares it with its own, and looks whether that process still runs. */
  pid: number;
  /** Built on Chromium: its content is a web area, and on macOS its tree must be switched on first. */
  chromium?: boolean;
  /** Runs as administrator, so Windows discards input that other processes send to it. */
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
  /** The document's path, if the app reports one. */
  file?: string;
  /** Not open yet. */
  closed?: boolean;
  /** Its own shortcuts, which come before its app's. */
  keys?: MenuItemData[];
  /** On Windows its title is a tab. */
  hasTabs?: boolean;
  /** Blocks its app's other windows until it closes. */
  modal?: boolean;
  /** Lies over Ottervale's windows, as a picture-in-picture film or the Dock's open folder may. */
  floats?: boolean;
  content: Node;
}

/** What a click does. Targets are the `id`s of nodes and windows. */
export type Effect =
  | { show: string }
  | { hide: string }
  | { set: string; to: string }
  | { open: string }
  | { close: string }
  /** Navigates the browser's front window to this address. */
  | { go: string }
  /** The app begins or stops using the microphone. */
  | { microphone: boolean }
  /** Runs the app's own code. See `Desktop.on`. */
  | { call: string }
  /** Chooses the menu item that the field with this id names. */
  | { choose: string }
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

/** A theme colour, or "#rrggbb". */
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
  /** Its share of the remaining space. */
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
  /** One value for all sides, or vertical then horizontal. */
  pad?: number | readonly [number, number];
  /** Alignment on the cross axis. */
  align?: "start" | "center" | "end" | "stretch";
  /** Alignment on the main axis. "apart" pushes the first and last child to the edges. */
  pack?: "start" | "center" | "end" | "apart";
  fill?: Tone;
  edge?: Tone;
  radius?: number;
  /** For list rows and tabs. A click selects it. */
  selected?: boolean;
  does?: Effect[];
  /** Its accessibility role. A box without one is only for layout. */
  as?: BoxRole;
  name?: string;
  /** Its content can scroll vertically. */
  scroll?: boolean;
  /** The address of a browser page. */
  address?: string;
  /** Always light, even in a dark window. */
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
  /** The key that presses this button. */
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
  /** If empty, readers name the field by its value, as with a browser's address bar. */
  name: string;
  value: string;
  hint?: string;
  look?: "boxed" | "bare";
  secure?: boolean;
  search?: boolean;
  /** Multi-line. Return inserts a line break. */
  long?: boolean;
  type?: TextStyleName;
  /** The first paragraph is the document's title. */
  titled?: boolean;
  disabled?: boolean;
  /** Has the focus at first. */
  focused?: boolean;
  /** Return navigates to the typed address. */
  address?: boolean;
  /** Makes it a terminal. Its value is then everything on the terminal's screen. */
  shell?: ShellData;
  /** A terminal's text cursor, which a click doesn't move. */
  cursor?: number;
  inks?: Ink[];
}

export interface ShellData {
  /** Texts by their path in the home folder. Null is an empty folder. */
  files: Readonly<Record<string, string | null>>;
  /** What has been run in it. */
  ran: readonly string[];
}

/** A coloured part of a text. */
export interface Ink {
  start: number;
  end: number;
  ink: Tone;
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

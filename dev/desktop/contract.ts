/**
 * NAME     contract: what can be done with a simulated desktop, and what it tells
 * PURPOSE  helpers, the shell and people act on the same one through the same few words
 * SCOPE    types only; createDesktop makes one
 */
import type { Editing } from "./edit-text.ts";
import type { DesktopState, LaidDesktop } from "./frame.ts";
import type { AppData, DisplayData, Field, Node, Point, WindowData } from "./scene.ts";
import type { Element, Word } from "./layout-result.ts";

/** Who moved the pointer or pressed the key: what the helpers post must not look like the user's own hand. */
export type By = "person" | "helper";
export type PointerButton = "left" | "right" | "middle";
export interface MicUser {
  pid: number;
  app: string;
  name: string;
  /** ms since 1970 */
  since: number;
}
export interface SystemFacts {
  /** Accessibility, as the user granted it to the app. */
  granted: boolean;
  /** The lock screen or a prompt of the system's own is in front. */
  locked: boolean;
  volume: number;
  muted: boolean;
  micUsers: MicUser[];
  screenReader: boolean;
  /** What the system's own voice said last. */
  spoken: string;
  /** The person types to Moxel without taking the keyboard from the app in front. */
  composing: boolean;
}
export type PowerEvent =
  | "lock-screen"
  | "unlock-screen"
  | "suspend"
  | "resume"
  | "user-did-become-active"
  | "user-did-resign-active";
export type DesktopEvent =
  | { is: "key"; key: string; down: boolean; by: By }
  | { is: "press"; at: Point; button: PointerButton; by: By }
  | { is: "moved"; at: Point; by: By }
  | { is: "front"; pid: number }
  | { is: "facts" }
  | { is: "displays" }
  | { is: "clipboard" }
  | { is: "power"; what: PowerEvent }
  | { is: "notch"; what: NotchDeed; id: string; text: string }
  | { is: "drawn" };

/** The pointer came or went; a part was pressed; the field changed or was sent; a file was let fall. */
/** "away": the person pressed Escape in it, or somewhere else on the screen. */
export type NotchDeed = "enter" | "leave" | "press" | "typed" | "sent" | "dropped" | "away";

/** The clipboard by media type. */
export type Clip = Map<string, Uint8Array>;

export interface PressOptions {
  button?: PointerButton | undefined;
  clicks?: number | undefined;
  by?: By | undefined;
  /** Goes to this process alone, without the real pointer and without bringing it to the front. */
  pid?: number | undefined;
  /** A window of our own app lies there and takes it; who watches the input hears of it all the same. */
  taken?: boolean | undefined;
}

export interface Desktop {
  readonly state: DesktopState;
  readonly facts: Readonly<SystemFacts>;
  setFacts(change: Partial<SystemFacts>): void;
  on(listener: (event: DesktopEvent) => void): () => void;

  lay(): LaidDesktop;
  /** The words a person can see now, the ones behind other windows left out. */
  words(): Word[];
  /** The first element of that name that can be seen, wherever it stands. */
  find(name: string): Element | undefined;

  pointer(): Point;
  movePointer(to: Point, by?: By): void;
  press(at: Point, options?: PressOptions): void;
  release(at: Point, options?: PressOptions): void;
  click(at: Point, options?: PressOptions): void;
  scroll(at: Point, by: { x: number; y: number }): void;
  keyDown(key: string, by?: By, pid?: number): void;
  keyUp(key: string, by?: By): void;
  /** Held keys, each by our own name. */
  held(): ReadonlySet<string>;
  type(text: string, pid?: number): void;
  /** Keys that a helper takes away from the apps; it hears of them through `on`. */
  takeKeys(test: (key: string, held: ReadonlySet<string>) => boolean): () => void;

  bringToFront(pid: number): boolean;
  /** One of our own app's windows took the keyboard, or gave it back. */
  ownWindowInFront(pid: number | null): void;
  open(address: string): boolean;
  /** The field with the keyboard in that app, or in the front one. */
  focusedField(pid?: number): FocusedField | null;
  edit(change: (text: Editing) => Editing, pid?: number): void;

  readClipboard(): Clip;
  writeClipboard(content: Clip): void;
  clipboardCount(): number;

  setDisplays(displays: DisplayData[]): void;
  power(what: PowerEvent): void;
  /** Lets a file fall; only the notch takes one. */
  dropFile(path: string, at: Point): boolean;
  /** What the notch shows, at the middle of the main display's top; null takes it away. */
  showNotch(pid: number, shown: { width: number; height: number; content: Node } | null): void;
}

export interface FocusedField {
  app: AppData;
  window: WindowData;
  field: Field;
  text: Editing;
}

/**
 * NAME     desktop-port: the interface between the development shell and the desktop under its windows
 * PURPOSE  Displays, captures, the pointer and the clipboard all come from the one simulated desktop.
 * SCOPE    Exports DesktopPort, and createPlainDesktop, a blank grey desktop for tests.
 * NOTES    Positions are global device-independent points. Pictures are in the display's physical pixels.
 */
import type { Browser } from "./browser.ts";
import type { Bounds, Display, Point } from "#main/shell/contract.ts";

/** RGBA, four bytes per pixel, rows from the top, not premultiplied. */
export interface Picture {
  readonly width: number;
  readonly height: number;
  readonly data: Uint8Array;
}

export type PointerButton = "left" | "right" | "middle";

/** A pointer or keyboard event from the user. */
export type DesktopInput =
  /** `taken`: one of this app's windows got the click. Other apps do not, but input hooks still see it. */
  | { kind: "down" | "up"; at: Point; button: PointerButton; clicks: number; taken: boolean }
  | { kind: "scroll"; at: Point; dx: number; dy: number }
  /** Key events are also sent while this app has the focus, for input hooks. */
  | { kind: "key"; phase: "down" | "up"; key: string; modifiers: readonly string[] }
  | { kind: "text"; text: string };

/** The app's own windows, as other processes meet them. */
export interface OwnWindows {
  /** Front to back. `layer` is the system's window level. */
  list(): { number: number; pid: number; at: Bounds; layer: number }[];
  /** Sends a native helper's click to the window there. Returns false if the desktop gets it. */
  press(kind: "down" | "up", at: Point, button?: PointerButton, clicks?: number): boolean;
  /** The focused text field, with its selection. Null if there is none. */
  field(): Promise<{ value: string; start: number; end: number } | null>;
  /**
   * Types a native helper's text into the focused text field, after erasing that many UTF-16 units before the caret.
   * Returns false if there is no field.
   */
  type(text: string, erase?: number): Promise<boolean>;
  /** Presses a native helper's keys together, the modifiers first. */
  pressKeys(keys: readonly string[]): Promise<void>;
}

export interface DesktopPort {
  /** Makes the app's windows known to the native helpers. */
  useOwnWindows?(own: OwnWindows): void;
  /** Offers the shell's browser for drawing pictures. A second one would add a quarter to the cost of a launch. */
  useBrowser?(browser: Browser): void;
  /** The primary display first. */
  displays(): Display[];
  onDisplaysChanged(listener: () => void): () => void;
  pointer(): Point;
  movePointer(to: Point): void;
  /** Returns the display without this app's windows, or null if there is no such display. */
  picture(displayId: number): Promise<Picture | null>;
  /** The windows of other apps, front to back. */
  otherWindows?(): { title: string; at: Bounds }[];
  /** True if an open menu or another app's window lies there over all windows of this app. */
  covers?(at: Point): boolean;
  /** The windows of other apps that lie over this app's ordinary windows. */
  overOwnWindows?(): Bounds[];
  /** An ordinary window of this app comes forward, over those of other apps. */
  ownWindowRaised?(): void;
  /** Calls the listener whenever the desktop is redrawn. */
  onDrawn(listener: () => void): () => void;
  /** By media type: text/plain, text/html, text/rtf, image/png. */
  clipboard: { read(): Map<string, Uint8Array>; write(content: Map<string, Uint8Array>): void };
  input(event: DesktopInput): void | Promise<void>;
  /**
   * Reports that this app is in front, with the title of its focused window, which is empty if there is none. Null: another
   * app comes forward.
   */
  ownWindowFocused(title: string | null): void;
  /** Calls the listener when another app comes to the front. */
  onOtherAppInFront(listener: (app: { id: string; pid: number }) => void): () => void;
}

export function createPlainDesktop(
  displays: Display[] = [plainDisplay(1, { x: 0, y: 0, width: 1440, height: 900 })],
): DesktopPort {
  let pointer: Point = { x: 720, y: 450 };
  let clipboard = new Map<string, Uint8Array>();
  const never = () => () => undefined;
  return {
    displays: () => displays,
    onDisplaysChanged: never,
    pointer: () => pointer,
    movePointer: (to) => void (pointer = to),
    picture: async (id) => {
      const display = displays.find((one) => one.id === id);
      if (!display) return null;
      const width = Math.round(display.size.width * display.scaleFactor);
      const height = Math.round(display.size.height * display.scaleFactor);
      const data = new Uint8Array(width * height * 4).fill(0xff);
      for (let i = 0; i < data.length; i += 4) data.fill(0x8a, i, i + 3);
      return { width, height, data };
    },
    onDrawn: never,
    clipboard: { read: () => clipboard, write: (content) => void (clipboard = content) },
    input: () => undefined,
    ownWindowFocused: () => undefined,
    onOtherAppInFront: never,
  };
}

export function plainDisplay(
  id: number,
  bounds: { x: number; y: number; width: number; height: number },
  scaleFactor = 1,
): Display {
  const bar = 25;
  return {
    id,
    label: `Display ${id}`,
    bounds,
    workArea: { ...bounds, y: bounds.y + bar, height: bounds.height - bar },
    size: { width: bounds.width, height: bounds.height },
    scaleFactor,
  };
}

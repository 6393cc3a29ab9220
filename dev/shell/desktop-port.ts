/**
 * NAME     desktop-port: what the development shell asks of the desktop beneath its windows
 * PURPOSE  the simulated desktop plugs in here, so that displays, captures, the pointer and the clipboard agree with it
 * SCOPE    DesktopPort, implemented by the simulated desktop; createPlainDesktop, a grey one for tests of the shell
 * NOTES    places are global points (device-independent); pictures are in the display's own pixels
 */
import type { Display, Point } from "#main/shell/contract.ts";

/** Red, green, blue, alpha: four bytes a pixel, rows from the top, alpha not multiplied in. */
export interface Picture {
  readonly width: number;
  readonly height: number;
  readonly data: Uint8Array;
}

export type PointerButton = "left" | "right" | "middle";

/** What a person does with the pointer or the keys. */
export type DesktopInput =
  /** `taken`: a window of this app lies there; the desktop's apps get nothing, who watches the input still hears it. */
  | { kind: "down" | "up"; at: Point; button: PointerButton; clicks: number; taken: boolean }
  | { kind: "scroll"; at: Point; dx: number; dy: number }
  /** Keys come also while a window of this app has the keyboard, for those who watch it. */
  | { kind: "key"; phase: "down" | "up"; key: string; modifiers: readonly string[] }
  | { kind: "text"; text: string };

export interface DesktopPort {
  /** The primary display first. */
  displays(): Display[];
  onDisplaysChanged(listener: () => void): () => void;
  pointer(): Point;
  movePointer(to: Point): void;
  /** The display as it looks without the windows of this app; null when it is gone. */
  picture(displayId: number): Promise<Picture | null>;
  /** Something on it looks different now. */
  onDrawn(listener: () => void): () => void;
  /** By media type: text/plain, text/html, text/rtf, image/png. */
  clipboard: { read(): Map<string, Uint8Array>; write(content: Map<string, Uint8Array>): void };
  input(event: DesktopInput): void | Promise<void>;
  /** A window of this app took the keyboard (its title), or none has it any more. */
  ownWindowFocused(title: string | null): void;
  /** Another app came to the front, so this app's window loses the keyboard. */
  onOtherAppInFront(listener: () => void): () => void;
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

/**
 * NAME     press-origin: how a button was pressed
 * PURPOSE  The main process has different conditions for a pointer, a key and a screen reader.
 * SCOPE    watchPresses, sayVia
 */
import type { SayVia } from "#bridge/types/say.ts";

/** The longest time from a press to its click event. */
const SAY_PRESS_MS = 1200;
const SAY_KEY_MS = 400;

const presses = new WeakMap<Element, { pointer: number; key: number }>();

export function watchPresses(card: HTMLElement): void {
  for (const button of card.querySelectorAll("button")) {
    const at = { pointer: -Infinity, key: -Infinity };
    presses.set(button, at);
    const notePointer = ({ isTrusted }: PointerEvent) => {
      if (isTrusted) at.pointer = performance.now();
    };
    const noteKey = ({ isTrusted, key }: KeyboardEvent) => {
      if (isTrusted && (key === "Enter" || key === " ")) at.key = performance.now();
    };
    // Releases and repeats click too. Unnoted, a long press would pass for a screen reader's.
    button.addEventListener("pointerdown", notePointer);
    button.addEventListener("pointerup", notePointer);
    button.addEventListener("keydown", noteKey);
    button.addEventListener("keyup", noteKey);
  }
}

/** A click with neither pointer nor key comes from a screen reader or other assistive tool. */
export function sayVia(button?: Element): SayVia {
  if (!button) return "keyboard";
  const at = presses.get(button);
  const now = performance.now();
  if (at && now - at.pointer <= SAY_PRESS_MS) return "pointer";
  return at && now - at.key <= SAY_KEY_MS ? "keyboard" : "assistive";
}

/**
 * NAME     press-origin: how a button was pressed
 * PURPOSE  the main process answers by key or screen reader only, and has to know which it was
 * SCOPE    watchPresses, sayVia, relaying
 */
import type { SayVia } from "#bridge/types/say.ts";

/** From the press itself to the click it makes. */
const SAY_PRESS_MS = 1200;
const SAY_KEY_MS = 400;

const presses = new WeakMap<Element, { pointer: number; key: number }>();
let isRelayed = false;

export function watchPresses(card: HTMLElement): void {
  for (const button of card.querySelectorAll("button")) {
    const at = { pointer: -Infinity, key: -Infinity };
    presses.set(button, at);
    button.addEventListener("pointerdown", (event) => {
      if (event.isTrusted) at.pointer = performance.now();
    });
    button.addEventListener("keydown", (event) => {
      const isPress = event.key === "Enter" || event.key === " ";
      if (event.isTrusted && isPress && !event.repeat) at.key = performance.now();
    });
  }
}

/** A press that comes with neither pointer nor key is a screen reader's, or another helper's. */
export function sayVia(button?: Element): SayVia {
  if (isRelayed) return "relay";
  if (!button) return "keyboard";
  const at = presses.get(button);
  const now = performance.now();
  if (at && now - at.pointer <= SAY_PRESS_MS) return "pointer";
  return at && now - at.key <= SAY_KEY_MS ? "keyboard" : "assistive";
}

/** Presses a control for the main process, whose click it is. */
export function relaying(press: () => void): void {
  isRelayed = true;
  try {
    press();
  } finally {
    isRelayed = false;
  }
}

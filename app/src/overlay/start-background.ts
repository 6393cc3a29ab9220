/**
 * NAME     start-background: manages the almost transparent colour that a new overlay starts with
 * PURPOSE  Over a full-screen app, macOS takes seconds to display a fully transparent window.
 * SCOPE    Exports createStartBackground, armed for each new overlay and released once Moxel has been painted.
 * NOTES    If the tint stayed while an overlay takes the mouse, it would swallow every click on the display.
 */
import { CLEAR } from "#main/app/page-window.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { ShellWindow } from "#main/shell/contract.ts";

const AFTER_PAINT_MS = 1_000;
const FALLBACK_MS = 8_000;

type Tinted = Pick<ShellWindow, "isDestroyed" | "setBackgroundColor">;

export interface StartBackground {
  /** For the window's options. */
  startBackground(): string;
  arm(win: Tinted): boolean;
  /** Called with the page's painted areas. The first paint starts the timer. */
  notePainted(win: Tinted, areas: readonly unknown[]): boolean;
  /** Clears the tint. Must also be called before the overlay takes the mouse. */
  release(win: Tinted): boolean;
  isArmed(win: Tinted): boolean;
}

interface Arming {
  endFallback: () => void;
  endPainted: (() => void) | null;
}

interface Deps {
  clock: Pick<Clock, "after">;
  /** The platform's tint, or null where a transparent window appears at once. */
  platformColor: () => string | null;
}

export function createStartBackground({ clock, platformColor }: Deps): StartBackground {
  const armed = new WeakMap<Tinted, Arming>();

  const startBackground = () => startColor(platformColor());

  function forget(win: Tinted): boolean {
    const arming = armed.get(win);
    arming?.endFallback();
    arming?.endPainted?.();
    return armed.delete(win);
  }

  function release(win: Tinted): boolean {
    if (!forget(win)) return false;
    attempt(() => win.isDestroyed() || win.setBackgroundColor(CLEAR));
    return true;
  }

  return {
    startBackground,
    release,
    isArmed: (win) => armed.has(win),
    arm(win) {
      if (startBackground() === CLEAR) return false;
      forget(win);
      const endFallback = clock.after(FALLBACK_MS, () => void release(win));
      armed.set(win, { endFallback, endPainted: null });
      return true;
    },
    notePainted(win, areas) {
      const arming = armed.get(win);
      if (!arming || arming.endPainted || areas.length === 0) return false;
      arming.endPainted = clock.after(AFTER_PAINT_MS, () => void release(win));
      return true;
    },
  };
}

export function startColor(platformColor: string | null): string {
  return platformColor && /^#[0-9a-f]{8}$/i.test(platformColor) ? platformColor : CLEAR;
}

/**
 * NAME     first-run-window: shows setup's window once, and not before there is something to see in it
 * PURPOSE  no blank window flashes up, and a new user always gets one, whatever the page does
 * SCOPE    firstRunWindowOptions, createFirstRunPresenter
 */
import { attempt } from "#main/shared/errors.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import type { ShellWindow } from "#main/shell/contract.ts";

/** After the page has loaded, how long setup may take to paint. */
export const FIRST_RUN_SHOW_FALLBACK_MS = 2_000;
/** For a page that never loads. */
export const FIRST_RUN_SHOW_BACKSTOP_MS = 8_000;

export type ShownBecause = "painted" | "timeout" | "backstop";

export interface FirstRunPresenter {
  /** The page has loaded. */
  loaded(): void;
  /** Setup is on the page. Answers whether that showed the window. */
  painted(): boolean;
  /** It has shown the window, or has decided not to. */
  shown(): boolean;
}

interface Options {
  onShown?: (why: ShownBecause) => void;
  /** Setup painted after all, in a window that was shown empty. */
  onLatePaint?: () => void;
  /** Exactly false: setup found nothing to do, so no empty window comes up. */
  stillNeeded?: () => boolean;
  onNotNeeded?: (why: ShownBecause) => void;
  fallbackMs?: number;
  backstopMs?: number;
  clock?: Pick<Clock, "after">;
}

/** Setup stands among ordinary windows and waits for its presenter. */
export function firstRunWindowOptions<Base extends object>(
  base: Base,
  pending: boolean,
): Base & { alwaysOnTop?: boolean; show?: boolean } {
  return pending ? { ...base, alwaysOnTop: false, show: false } : { ...base };
}

export function createFirstRunPresenter(
  win: Pick<ShellWindow, "isDestroyed" | "show"> | null,
  options: Options = {},
): FirstRunPresenter {
  const {
    clock = systemClock,
    fallbackMs = FIRST_RUN_SHOW_FALLBACK_MS,
    backstopMs = FIRST_RUN_SHOW_BACKSTOP_MS,
  } = options;
  let done = false;
  let shownUnpainted = false;
  let stopFallback: (() => void) | null = null;
  const stopBackstop = clock.after(backstopMs, () => void present("backstop"));

  function present(why: ShownBecause): boolean {
    if (done) return false;
    done = true;
    stopFallback?.();
    stopBackstop();
    if (!win || win.isDestroyed()) return false;
    if (why !== "painted" && attempt(() => options.stillNeeded?.()) === false) {
      attempt(() => options.onNotNeeded?.(why));
      return false;
    }
    // With activation: macOS keeps a window off screen that was only ever ordered to the front.
    const isShown = attempt(() => {
      win.show();
      return true;
    });
    if (!isShown) return false;
    shownUnpainted = why !== "painted";
    attempt(() => options.onShown?.(why));
    return true;
  }

  return {
    loaded() {
      if (!done) stopFallback ??= clock.after(fallbackMs, () => void present("timeout"));
    },
    painted() {
      if (!done || !shownUnpainted) return present("painted");
      shownUnpainted = false;
      attempt(() => options.onLatePaint?.());
      return false;
    },
    shown: () => done,
  };
}

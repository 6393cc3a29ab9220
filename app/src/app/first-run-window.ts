/**
 * NAME     first-run-window: shows the setup window once, when it has content
 * PURPOSE  Avoids a blank flash, and still shows the window if the page never paints or loads.
 * SCOPE    firstRunWindowOptions, createFirstRunPresenter
 */
import { attempt } from "#main/shared/errors.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import type { ShellWindow } from "#main/shell/contract.ts";

/** After the page has loaded, how long setup may take to paint. */
export const FIRST_RUN_SHOW_FALLBACK_MS = 2_000;
/** For a page that never loads. */
export const FIRST_RUN_SHOW_BACKSTOP_MS = 8_000;

export type ShowReason = "painted" | "timeout" | "backstop";

export interface FirstRunPresenter {
  /** Call when the page has loaded. */
  loaded(): void;
  /** Call when setup has painted. Returns whether this showed the window. */
  painted(): boolean;
  /** True once the presenter has shown the window or decided not to. */
  shown(): boolean;
}

interface Options {
  onShown?: (why: ShowReason) => void;
  /** Called when setup paints after the window was already shown empty. */
  onLatePaint?: () => void;
  /** Returning exactly false means that setup has nothing to do, and the window is not shown. */
  stillNeeded?: () => boolean;
  onNotNeeded?: (why: ShowReason) => void;
  fallbackMs?: number;
  backstopMs?: number;
  clock?: Pick<Clock, "after">;
}

/** Setup is an ordinary window that stays hidden until the presenter shows it. */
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

  function present(why: ShowReason): boolean {
    if (done) return false;
    done = true;
    stopFallback?.();
    stopBackstop();
    if (!win || win.isDestroyed()) return false;
    if (why !== "painted" && attempt(() => options.stillNeeded?.()) === false) {
      attempt(() => options.onNotNeeded?.(why));
      return false;
    }
    // Activate as well: macOS keeps a window off screen if it was only ordered to the front.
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

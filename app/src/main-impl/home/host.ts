/**
 * NAME     host: keeps him at home in the notch of a Mac or in the panel by the clock of Windows
 * PURPOSE  there is always a place to reach him at; when that place fails it comes back, and when it can't, Settings is home
 * SCOPE    createHomeHost; main-impl says what each event of the surface means
 */
import type { NotchHelper } from "#main/notch/notch-helper/index.ts";
import type { NotchEvent } from "#main/notch/notch-helper/protocol.ts";
import type { Clock } from "#main/shared/clock.ts";

/** Failures in a row, after which nobody tries again. */
const MAX_RESTARTS = 5;
const RESTART_MS = 500;
/** A surface that stood so long had no part in the failures before it. */
const STEADY_MS = 60_000;
/** Until then the user is not left without any surface. */
const READY_MS = 15_000;

export interface HomeHost {
  /** True once the surface is there. */
  enter: () => Promise<boolean>;
  /** Another surface takes its place for now. */
  leave: () => void;
  /** It is there, or about to be. */
  isHome: () => boolean;
  gaveUp: () => boolean;
}

interface Deps {
  notch: Pick<NotchHelper, "ensureHelper" | "show" | "hide" | "stop">;
  clock: Pick<Clock, "after" | "monotonic">;
  quitting: () => boolean;
  /** A new surface is up, and knows nothing yet. */
  started: () => void;
  /** It will not come back. */
  lost: () => void;
  onEvent: (event: NotchEvent) => void;
}

export function createHomeHost(deps: Deps): HomeHost {
  const { notch, clock } = deps;
  let isWanted = false;
  let isReady = false;
  let readyAt = 0;
  let failures = 0;
  let waiting: ((ready: boolean) => void)[] = [];

  const answer = (ready: boolean) => {
    const all = waiting;
    waiting = [];
    for (const tell of all) tell(ready);
  };
  const start = () => notch.ensureHelper(take) && notch.show();

  function leave(): void {
    isWanted = false;
    notch.hide();
  }

  function take(event: NotchEvent): void {
    if (event.event === "ready") {
      isReady = true;
      readyAt = clock.monotonic();
      deps.started();
      answer(true);
    }
    deps.onEvent(event);
    if (event.event === "error") failed();
  }

  function failed(): void {
    notch.stop(); // one that told of its own failure still runs, and would never be ready again
    if (isReady && clock.monotonic() - readyAt >= STEADY_MS) failures = 0;
    isReady = false;
    failures++;
    if (!isWanted || deps.quitting()) return;
    if (failures <= MAX_RESTARTS) {
      clock.after(RESTART_MS * failures, () => {
        if (isWanted && !deps.quitting() && !start()) failed();
      });
      return;
    }
    isWanted = false;
    answer(false);
    deps.lost();
  }

  return {
    async enter() {
      isWanted = true;
      failures = Math.min(failures, MAX_RESTARTS); // who asks again gets one more try
      if (!start()) {
        isWanted = false;
        return false;
      }
      if (isReady) return true;
      const ready = new Promise<boolean>((tell) => waiting.push(tell));
      const endWait = clock.after(READY_MS, () => answer(false));
      const came = await ready;
      endWait();
      if (!came) leave();
      return came;
    },
    leave,
    isHome: () => isWanted,
    gaveUp: () => failures > MAX_RESTARTS,
  };
}

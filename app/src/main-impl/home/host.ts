/**
 * NAME     host: keeps the home surface running, which is the notch on macOS and the taskbar panel on Windows
 * PURPOSE  Restarts the surface when it fails. If it keeps failing, Settings becomes home.
 * SCOPE    createHomeHost, for home/wire.ts.
 */
import type { NotchHelper } from "#main/notch/notch-helper/index.ts";
import type { NotchEvent } from "#main/notch/notch-helper/protocol.ts";
import { helperDeadline } from "#main/platform/io.ts";
import type { Clock } from "#main/shared/clock.ts";

/** The number of consecutive failures that are retried. */
const MAX_RESTARTS = 5;
const RESTART_MS = 500;
/** A surface that ran this long resets the failure count. */
const STEADY_MS = 60_000;
/** How long `enter` waits for the surface. */
const READY_MS = 15_000;

export interface HomeHost {
  /** Starts the surface. Resolves to true once it is ready. */
  enter: () => Promise<boolean>;
  /** Hides the surface. */
  leave: () => void;
  /** True while the surface is shown or starting. */
  isHome: () => boolean;
  gaveUp: () => boolean;
}

interface Deps {
  notch: Pick<NotchHelper, "ensureHelper" | "setSkin" | "show" | "hide" | "stop">;
  /** Moxel's colour, which the surface knows before it shows the character. */
  skin: () => string;
  clock: Pick<Clock, "after" | "monotonic">;
  quitting: () => boolean;
  /** A new surface is ready and needs its state sent. */
  started: () => void;
  /** The surface will not be restarted. */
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
  const start = () => notch.ensureHelper(take) && notch.setSkin(deps.skin()) && notch.show();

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
    if (event.event !== "error") return;
    deps.onEvent({ event: "micUse", text: "" }); // no longer known
    failed();
  }

  function failed(): void {
    notch.stop(); // a surface that reported an error is still running, and would never become ready again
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
      failures = Math.min(failures, MAX_RESTARTS); // an explicit request gets one more try
      if (!start()) {
        isWanted = false;
        return false;
      }
      if (isReady) return true;
      const ready = new Promise<boolean>((tell) => waiting.push(tell));
      const endWait = clock.after(helperDeadline(READY_MS), () => answer(false));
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
